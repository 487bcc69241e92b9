/** The source text of a spec: read for display, and edited with everything else in it left as people wrote it. */
import {
  type Document,
  isAlias,
  isMap,
  isNode,
  isScalar,
  parse,
  parseDocument,
  Scalar,
  stringify,
  type Tags,
  visit,
  YAMLMap,
} from 'yaml';
import { inLineEndsOf } from '../text/line-ends.ts';
import { isRecord } from '../values/records.ts';
import { toDisplayText } from './value-text.ts';

export type ParsedSpec = { ok: true; spec: Record<string, unknown> } | { ok: false; error: string };

export type SpecPath = readonly (string | number)[];

/** A longer text gets lines of its own. */
const LONGEST_LINE = 80;

export function parseSpecForDisplay(text: string): ParsedSpec {
  try {
    const spec: unknown = parse(text, { logLevel: 'error' });
    return isRecord(spec) ? { ok: true, spec } : { ok: false, error: 'Spec is not a YAML object.' };
  } catch (error) {
    return { ok: false, error: (error as Error).message };
  }
}

export function parseSpecForEdit(text: string): Document {
  return parseDocument(text, { customTags: withNumbersAsWritten, logLevel: 'error' });
}

export function serializeSpec(document: Document): string {
  // A quoted text over several lines would lose the blanks at their ends.
  return document.toString({ lineWidth: 0, doubleQuotedMinMultiLineLength: Infinity });
}

/** Makes a change. People review specs line by line, so the lines that it doesn't touch keep even their white space. */
export function editSpec(source: string, change: (document: Document) => void): string {
  const document = parseSpecForEdit(source);
  const lineEnd = source.includes('\r\n') ? '\r\n' : '\n';
  const written = source.split(lineEnd);
  const untouched = serializeSpec(document);
  change(document);
  const text = serializeSpec(document);
  if (text === untouched) return source;
  const before = untouched.split('\n');
  const after = text.split('\n');

  const shorter = Math.min(before.length, after.length);
  let above = 0;
  while (above < shorter && before[above] === after[above]) above++;
  let below = 0;
  while (below < shorter - above && before.at(-1 - below) === after.at(-1 - below)) below++;
  const changed = after.slice(above, after.length - below);
  const merged = [...written.slice(0, above), ...changed, ...written.slice(written.length - below)].join(lineEnd);
  // Where the source breaks its lines in another way than the writer, the two don't match line by line.
  const matches = written.length === before.length && serializeSpec(parseSpecForEdit(merged)) === text;
  return matches ? merged : inLineEndsOf(source, text);
}

/** A key that is missing joins at the end of its mapping. */
export function setSpecText(document: Document, path: SpecPath, text: string): void {
  if (path.length === 0) return;
  separateFromAliases(document, path);
  const old = document.getIn(path, true);
  const node = textNode(text);
  document.setIn(path, isScalar(old) ? Object.assign(node, surroundings(old)) : node);
}

/** `key` is one of the whole spec. */
export function setTopLevelText(document: Document, key: string, text: string): void {
  setSpecText(document, [key], text);
}

/** `position` counts from 0. A decision without a rationale may be a bare text. */
export function setDecisionField(
  document: Document,
  position: number,
  field: 'decision' | 'rationale',
  text: string,
): void {
  const path = ['decisions', position];
  separateFromAliases(document, path);
  const entry = document.getIn(path, true);
  const isBare = !isMap(entry);
  if (isBare && field === 'rationale') document.setIn(path, decisionMapping(document, entry));
  setSpecText(document, isBare && field === 'decision' ? path : [...path, field], text);
}

function decisionMapping(document: Document, entry: unknown): YAMLMap {
  const mapping = new YAMLMap<string, Scalar>();
  if (!isScalar<string>(entry) || typeof entry.value !== 'string') {
    mapping.set('decision', textNode(isNode(entry) ? toDisplayText(entry.toJS(document)) : ''));
    return mapping;
  }
  // What stands above the entry stays above the whole of it.
  const { comment, ...above } = surroundings(entry);
  const decision = Object.assign(new Scalar(entry.value), { type: entry.type, comment });
  mapping.set('decision', decision);
  return Object.assign(mapping, above);
}

function surroundings({ comment, commentBefore, spaceBefore }: Scalar) {
  return { comment, commentBefore, spaceBefore };
}

function textNode(text: string): Scalar<string> {
  const node = new Scalar(text);
  // A block would lose a text of blanks.
  if (text.trim() === '') node.type = Scalar.QUOTE_DOUBLE;
  else if (text.includes('\n') || text.length > LONGEST_LINE) node.type = Scalar.BLOCK_LITERAL;
  // Readers of YAML 1.1 take some plain texts for dates or numbers, and a spec that holds one is refused.
  else if (stringify(text, { compat: 'yaml-1.1', lineWidth: 0 }).startsWith('"')) node.type = Scalar.QUOTE_DOUBLE;
  return node;
}

/** An edit reaches neither what an alias repeats elsewhere nor, through an alias, the place that it repeats. */
function separateFromAliases(document: Document, path: SpecPath): void {
  for (let length = 1; length <= path.length; length++) {
    const part = path.slice(0, length);
    let node = document.getIn(part, true);
    if (isAlias(node)) {
      node = node.resolve(document)?.clone();
      document.setIn(part, node);
    }
    if (!isNode(node) || isAlias(node) || !node.anchor) continue;
    // The first alias takes over the old content with its anchor; all others then refer to that.
    const own = node;
    visit(document, {
      Alias: (_, alias) => (alias.resolve(document) === own ? (own.clone() as Scalar) : undefined),
    });
  }
}

/** Keeps `0x1F`, `1e3` and numbers with more digits than JavaScript holds. */
function withNumbersAsWritten(tags: Tags): Tags {
  return tags.map((tag) =>
    typeof tag === 'object' && /:(int|float)$/.test(tag.tag)
      ? Object.assign({}, tag, { stringify: ({ source }: Scalar) => source ?? '' })
      : tag,
  );
}
