import type { ErrorCode, YAMLError } from 'yaml';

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

/** What to do about text that isn't YAML, in place of the parser's own words, which speak of its grammar. Rare ones stay. */
export function yamlHint({ code, message }: Pick<YAMLError, 'code' | 'message'>): string {
  // The parser quotes the line.
  if (/^<{7} /m.test(message)) return 'Git has left two versions of these lines here. Keep one of them.';
  if (code === 'BAD_INDENT' && message.startsWith('Flow')) return 'A bracket is opened here and never closed.';
  return HINTS[code] ?? `${message.split(/ at line \d|:?\n/, 1)}.`;
}

/** For a caught failure of the parser: "a mistake in line 3. A closing quote is missing." */
export function yamlMistake(error: unknown): string {
  const { linePos } = error as Partial<YAMLError>;
  const place = linePos ? ` in line ${linePos[0].line}` : '';
  return `a mistake${place}. ${yamlHint(error as YAMLError)}`;
}
