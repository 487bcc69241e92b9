/**
 * The control plane reads YAML 1.1, this system 1.2. A text that passes here means the same to both.
 */
import { type Document, isMap, isScalar, parseAllDocuments, Scalar, visit } from 'yaml';
import { lexemesOf, mistakesIn } from './yaml-mistake.ts';

export interface YamlProblem {
  message: string;
  /** Both from 1; absent when the problem has no place in the text. */
  line?: number;
  column?: number;
}

export interface YamlOptions {
  /** The text must hold a mapping of keys to values. */
  requireMapping?: boolean;
}

/**
 * Compared with the tag as it is written, so "!!int" or "!custom" is refused wherever it stands.
 */
const COMPATIBLE_TAGS = ['!', '!!str'];
/**
 * A date alone is enough, but a time needs its seconds: "2024-1-5" and "2024-01-05 10:30:00"
 * match, "2024-01-05 10:30" doesn't.
 */
const TIMESTAMP =
  /^\d{4}-\d{1,2}-\d{1,2}(?:(?:[Tt]|[ \t]+)\d{1,2}:\d{2}:\d{2}(?:\.\d*)?(?:[ \t]*(?:Z|[-+]\d{1,2}(?::?\d{2})?))?)?$/;
const LEADING_ZERO_INT = /^[-+]?0\d+$/;
/**
 * The lookahead wants an underscore before any dot: "1_000.5" matches, "1.0_0" doesn't.
 */
const UNDERSCORE_NUMBER = /^(?=[^.]*_)[-+]?\d[\d_]*(?:\.[\d_]*)?$/;

/**
 * The lookahead at the end keeps longer words out: "#abcdefg" doesn't match by its first three,
 * four or six digits.
 */
const COLOR = /^#(?:[\da-f]{3,4}|[\da-f]{6}|[\da-f]{8})(?![\w-])/i;

interface Finding {
  message: string;
  offset?: number;
}

/**
 * An empty list means that the text passes. Without `requireMapping` that includes a text that
 * holds no document at all.
 */
export function validateYaml(text: string, { requireMapping = false }: YamlOptions = {}): YamlProblem[] {
  return findProblems(text, requireMapping).map(({ message, offset }) => ({
    message,
    ...(offset !== undefined && placeOf(text, offset)),
  }));
}

/** `label` names the text: 'The spec for "Button"'. */
export function formatYamlProblems(label: string, problems: readonly YamlProblem[]): string {
  const lines = problems.map(({ message, line, column }) =>
    line === undefined ? `- ${message}` : `- line ${line}, column ${column}: ${message}`,
  );
  return [`${label} is not valid YAML:`, ...lines].join('\n');
}

export function assertValidYaml(label: string, text: string, options?: YamlOptions): void {
  const problems = validateYaml(text, options);
  if (problems.length > 0) throw new Error(formatYamlProblems(label, problems));
}

function findProblems(text: string, requireMapping: boolean): Finding[] {
  // Reported alone, before anything is parsed.
  if (text.startsWith('\uFEFF')) {
    return [{ message: 'The file starts with a byte-order mark; save it as UTF-8 without a BOM.', offset: 0 }];
  }
  const documents: Document.Parsed[] = [...parseAllDocuments(text, { prettyErrors: false })];
  const [document] = documents;
  if (!document) {
    return requireMapping ? [{ message: 'The document is empty; expected a mapping of keys to values.' }] : [];
  }
  // What can't be read is reported by itself. The checks below walk the first document only, which
  // is enough because a second one has already ended the function here.
  const unreadable = [...severalDocuments(documents), ...mistakesIn(text, documents.flatMap(readerProblems))];
  if (unreadable.length > 0) return unreadable;
  return [
    ...foreignSyntax(text),
    ...foreignValues(document, text),
    ...(requireMapping && !isMap(document.contents)
      ? [
          {
            message: 'The document must be a mapping of keys to values (e.g. "name: Button").',
            offset: document.contents?.range[0],
          },
        ]
      : []),
  ];
}

/**
 * However many documents follow the first, there is one finding, placed at the second.
 */
function severalDocuments([, second]: Document.Parsed[]): Finding[] {
  const message = 'Only one YAML document is allowed per file; remove the extra "---" separator.';
  return second ? [{ message, offset: second.range[0] }] : [];
}

function readerProblems({ errors, warnings }: Document.Parsed) {
  // An unknown tag is reported among the foreign syntax, with what to do about it.
  return [...errors, ...warnings.filter(({ code }) => code !== 'TAG_RESOLVE_FAILED')];
}

function foreignSyntax(text: string): Finding[] {
  return [...lexemesOf(text)].flatMap(({ lexeme, type, offset }): Finding[] => {
    if (type === 'tag' && !COMPATIBLE_TAGS.includes(lexeme)) {
      return [{ message: `The tag "${lexeme}" is not supported; remove it or quote the value.`, offset }];
    }
    const isComplex = type === 'explicit-key-ind';
    return isComplex ? [{ message: 'Complex keys ("? key") are not supported; write "key: value".', offset }] : [];
  });
}

function foreignValues(document: Document.Parsed, text: string): Finding[] {
  const found: Finding[] = [];
  visit(document, {
    Pair(_, { key }) {
      // Only the plain key counts; a quoted "<<" is an ordinary string and passes.
      if (isScalar(key) && key.type === Scalar.PLAIN && key.value === '<<') {
        const message = 'Merge keys ("<<") are not supported; write the keys out in full.';
        found.push({ message, offset: key.range?.[0] });
      }
    },
    Scalar(_, { type, tag, source = '', range }) {
      // Quotes or a tag of its own settle what a scalar is: neither "007" in quotes nor `!!str
      // 007` is reported.
      if (type !== Scalar.PLAIN || tag !== undefined) return;
      // In "color: #fff" the parser sees an empty value and a comment. The range of that empty
      // scalar starts where the value would, so the text from there begins with "#fff". A comment
      // such as "# main color" doesn't match and the value stays validly empty.
      const color = source === '' && range && COLOR.exec(text.slice(range[0]))?.[0];
      if (color) {
        const message = `The unquoted value "${color}" reads as a comment and is lost; wrap it in quotes.`;
        found.push({ message, offset: range[0] });
      }
      // Takes the source and not the parsed value: "007" has become the number 7 by then, and its
      // zeros are gone.
      const meaning = readsElsewhereAs(source);
      if (!meaning) return;
      const message = `The unquoted value "${source}" reads as ${meaning} on the server; wrap it in quotes.`;
      found.push({ message, offset: range?.[0] });
    },
    Alias(_, alias) {
      // The reader takes it, and fails when the value is asked for.
      if (alias.resolve(document)) return;
      found.push({ message: `The alias "*${alias.source}" has no anchor before it.`, offset: alias.range?.[0] });
    },
  });
  return found;
}

/**
 * The result completes the phrase "reads as …" in the message. "012" is ten in YAML 1.1, where a
 * leading zero means octal, and twelve here; "1_000" is a number there and a string here.
 */
function readsElsewhereAs(source: string): string | null {
  if (TIMESTAMP.test(source)) return 'a date';
  return LEADING_ZERO_INT.test(source) || UNDERSCORE_NUMBER.test(source) ? 'a different number' : null;
}

function placeOf(text: string, offset: number): { line: number; column: number } {
  const before = text.slice(0, offset);
  return { line: before.split('\n').length, column: offset - before.lastIndexOf('\n') };
}
