import { isDeepStrictEqual } from 'node:util';
import { isMap, isScalar, type Node, type Pair, parse, parseDocument, stringify, type YAMLMap } from 'yaml';

/**
 * The text of a configuration file with one value set, `block` → `key`, and every other byte kept: comments, line
 * ends, quotes. Fails on a text that doesn't parse.
 */
export function setConfigValue(text: string, block: string, key: string, value: string | string[] | object): string {
  const before = parse(text, { logLevel: 'error' }) as Record<string, Record<string, unknown>> | null;
  const edited = editInPlace(text, block, key, value);
  const expected = { ...before, [block]: { ...before?.[block], [key]: value } };
  if (isDeepStrictEqual(readBack(edited), expected)) return edited;
  // Forms that few people write, such as a whole file in braces, lose their layout instead of their meaning.
  const document = parseDocument(text);
  document.setIn([block, key], document.createNode(value));
  return document.toString({ lineWidth: 0 });
}

/** The text without `block` → `key`, and without a block that held nothing else. Every other byte is kept. */
export function removeConfigValue(text: string, block: string, key: string): string {
  const document = parseDocument(text);
  if (!document.hasIn([block, key])) return text;
  const body = document.get(block);
  const isLast = isMap(body) && body.items.length === 1;
  document.deleteIn(isLast ? [block] : [block, key]);
  const owner = findPair(parseDocument(text).contents, block);
  const pair = isLast ? owner : findPair(owner?.value, key);
  const from = text.lastIndexOf('\n', startOf(pair?.key as Node)) + 1;
  const rest = lineEnd(text, ((pair?.value as Node | null)?.range?.[1] ?? startOf(pair?.key as Node)) - 1);
  const edited = text.slice(0, from) + text.slice(rest).replace(/^\r?\n/, '');
  return isDeepStrictEqual(readBack(edited), document.toJS()) ? edited : document.toString({ lineWidth: 0 });
}

function editInPlace(text: string, block: string, key: string, value: string | string[] | object): string {
  const eol = text.includes('\r\n') ? '\r\n' : '\n';
  const written = flow(value);
  const owner = findPair(parseDocument(text).contents, block);
  if (!owner) return `${text}${gapBefore(text, eol)}${block}:${eol}  ${key}: ${written}${eol}`;

  const body = owner.value as Node | null;
  const isBlock = isMap(body) && !body.flow;
  const [start, end] = body?.range ?? [0, 0];
  if (!isBlock && start < end) {
    const merged = { ...(isMap(body) ? body.toJSON() : {}), [key]: value };
    return text.slice(0, start) + flow(merged) + text.slice(end);
  }

  const entry = isBlock ? findPair(body, key) : undefined;
  if (!entry) {
    const firstKey = isBlock ? startOf(body.items[0]?.key as Node) : null;
    const indent = firstKey === null ? '  ' : text.slice(text.lastIndexOf('\n', firstKey) + 1, firstKey);
    const rest = lineEnd(text, startOf(owner.key as Node));
    return `${text.slice(0, rest)}${eol}${indent}${key}: ${written}${text.slice(rest)}`;
  }
  const colon = text.indexOf(':', (entry.key as Node).range?.[1]);
  const old = text.slice(colon + 1, Math.max(colon + 1, (entry.value as Node | null)?.range?.[1] ?? 0)).trimEnd();
  const rest = lineEnd(text, colon + 1 + old.length);
  // Whole lines of comment between the items of a list are someone's notes.
  const notes = text
    .slice(colon + 1, rest)
    .split(/\r?\n/)
    .slice(1)
    .filter((line) => /^\s*#/.test(line));
  return text.slice(0, colon + 1) + [` ${written}`, ...notes].join(eol) + text.slice(rest);
}

function flow(value: unknown): string {
  return stringify(value, { collectionStyle: 'flow', flowCollectionPadding: false, lineWidth: 0 }).trimEnd();
}

function findPair(node: unknown, key: string): Pair | undefined {
  return isMap(node) ? (node as YAMLMap).items.find((pair) => isScalar(pair.key) && pair.key.value === key) : undefined;
}

function startOf(node: Node): number {
  return node.range?.[0] ?? 0;
}

/** Where the line ends, its line break left out. */
function lineEnd(text: string, from: number): number {
  const end = text.indexOf('\n', from);
  if (end === -1) return text.length;
  return text[end - 1] === '\r' ? end - 1 : end;
}

/** One empty line between the new block and what stands before it. */
function gapBefore(text: string, eol: string): string {
  if (text === '' || /\n\r?\n$/.test(text)) return '';
  return text.endsWith('\n') ? eol : eol + eol;
}

function readBack(text: string): unknown {
  try {
    return parse(text, { logLevel: 'error' });
  } catch {
    return undefined;
  }
}
