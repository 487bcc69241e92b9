import { CST, type ErrorCode, Lexer, type YAMLError } from 'yaml';

const HINTS: Partial<Record<ErrorCode, string>> = {
  BAD_DQ_ESCAPE: 'Within double quotes a backslash has to be written twice; single quotes take it as it is.',
  BAD_INDENT: 'This line is indented differently from the ones that it belongs to.',
  BAD_SCALAR_START: 'A value that begins with this character needs quotes.',
  BLOCK_AS_IMPLICIT_KEY:
    'A second key stands in the same line. Give it its own, or put the value with the colon in quotes.',
  DUPLICATE_KEY: 'The same key stands here twice.',
  MISSING_CHAR: 'A closing quote, a comma or a colon is missing.',
  MULTILINE_IMPLICIT_KEY: 'There is no colon after the key.',
  MULTIPLE_DOCS: 'Only one document is allowed; remove the extra "---".',
  TAB_AS_INDENT: 'Lines are indented by blanks, not by tabs.',
  UNEXPECTED_TOKEN: 'This belongs to no key.',
};

/** The parser reads the next line as if nothing had happened. */
const HARMLESS: readonly ErrorCode[] = ['BAD_DQ_ESCAPE', 'DUPLICATE_KEY', 'BLOCK_AS_IMPLICIT_KEY', 'BAD_SCALAR_START'];

export interface YamlMistake {
  message: string;
  offset: number;
}

/**
 * What to do about text that isn't YAML, in place of the parser's own words, which speak of its grammar. After most
 * mistakes the parser stumbles over every line that follows, so that only the first one counts.
 */
export function mistakesIn(text: string, errors: readonly YAMLError[]): YamlMistake[] {
  const [first, ...others] = errors.toSorted((one, other) => one.pos[0] - other.pos[0]);
  if (!first) return [];
  const conflicts = [...text.matchAll(/^<{7}( |$)/gm)];
  if (conflicts.length > 0) {
    const message = 'Git has left two versions of these lines here. Keep one of them.';
    return conflicts.map(({ index }) => ({ message, offset: index }));
  }
  if (errors.every(({ code }) => HARMLESS.includes(code))) {
    return [first, ...others].filter(isNoRepeat).map((error) => ({ message: hint(error), offset: error.pos[0] }));
  }
  const bracket = unclosedBracket(text);
  if (bracket !== null && bracket <= first.pos[0]) {
    return [{ message: 'A bracket is opened here and never closed.', offset: bracket }];
  }
  const quote = runawayQuote(text, first.pos[0]);
  if (quote !== null) return [{ message: 'A quote is opened here and never closed.', offset: quote }];
  return [{ message: hint(first), offset: first.pos[0] }];
}

/** For a caught failure of the parser: "a mistake in line 3. A closing quote is missing." */
export function yamlMistake(text: string, error: unknown): string {
  const [mistake] = 'pos' in (error as object) ? mistakesIn(text, [error as YAMLError]) : [];
  if (!mistake) return `a mistake. ${(error as Error).message}.`;
  return `a mistake in line ${text.slice(0, mistake.offset).split('\n').length}. ${mistake.message}`;
}

/** Rare ones stay in the parser's words, without the line that it quotes. */
function hint({ code, message }: YAMLError): string {
  return HINTS[code] ?? `${message.split(/ at line \d|:?\n/, 1)}.`;
}

/** Two entries that run into one have all their keys twice. */
function isNoRepeat({ code }: YAMLError, index: number, errors: readonly YAMLError[]): boolean {
  return code !== 'DUPLICATE_KEY' || errors[index - 1]?.code !== code;
}

/** The parser notices it at the first line that can't be part of the list, or at the end of the text. */
function unclosedBracket(text: string): number | null {
  const open: number[] = [];
  for (const { type, offset } of lexemesOf(text)) {
    if (type === 'flow-seq-start' || type === 'flow-map-start') open.push(offset);
    else if (type === 'flow-seq-end' || type === 'flow-map-end') open.pop();
    else if (type === 'flow-error-end') break;
  }
  return open[0] ?? null;
}

/** It ends at the next quote in the text, be it lines below, and what follows there makes no sense. */
function runawayQuote(text: string, at: number): number | null {
  const last = [...lexemesOf(text)].findLast(({ type, offset }) => type?.endsWith('quoted-scalar') && offset < at);
  if (!last?.lexeme.includes('\n')) return null;
  return text.slice(last.offset + last.lexeme.length, at).includes('\n') ? null : last.offset;
}

/** The lexer's mark before a scalar's own text, which may look like syntax. */
const SCALAR_MARK = '\x1f';
/** Lexemes that stand for no text. */
const MARKS = ['\x02', '\x18', SCALAR_MARK];

export function* lexemesOf(text: string) {
  let offset = 0;
  let previous = '';
  for (const lexeme of new Lexer().lex(text)) {
    yield { lexeme, offset, type: previous === SCALAR_MARK ? 'scalar' : CST.tokenType(lexeme) };
    if (!MARKS.includes(lexeme)) offset += lexeme.length;
    previous = lexeme;
  }
}
