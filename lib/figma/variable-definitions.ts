/*
 * Turns an answer's text into a map of variables with their values and types. JSON goes through
 * `entriesOf` and other text through `linesOf`; both reach `ofValue`, which makes the value text
 * and infers its type. Each step returns a list, empty for what it can't use, so odd items drop
 * out without an error. Where a name comes twice, the later entry wins.
 */
import type { FigmaVariable, FigmaVariableMap } from '../../common/extensions/figma.ts';
import { parsedJson } from '../../common/text/json-text.ts';
import { isRecord } from '../../common/values/records.ts';

type Entry = [name: string, variable: FigmaVariable];

/** The variables in an answer, which is JSON in one of several forms, or lines of names and values. */
export function parseVariableDefsResponse(text: string): FigmaVariableMap {
  const json = parsedJson(text);
  // JSON without variables means that there are none, and is never read as lines.
  return Object.fromEntries(typeof json === 'object' && json ? entriesOf(json) : linesOf(text));
}

/**
 * A list under either key goes before a map under either. With neither, the object itself is the
 * map.
 */
function entriesOf(json: object): Entry[] {
  if (Array.isArray(json)) return json.flatMap(ofRecord);
  const { variables, data } = json as Record<string, unknown>;
  const list = [variables, data].find(Array.isArray);
  return list ? list.flatMap(ofRecord) : ofMap([variables, data].find(isRecord) ?? json);
}

/** A value by each name, or a record of it. */
function ofMap(map: object): Entry[] {
  // The record is spread last, so a `name` of its own replaces the key.
  return Object.entries(map).flatMap(([name, value]) =>
    isRecord(value) ? ofRecord({ name, ...value }) : ofValue(name, value),
  );
}

function ofRecord(record: unknown): Entry[] {
  if (!isRecord(record) || typeof record.name !== 'string') return [];
  const [entry] = ofValue(record.name, record.resolvedValue ?? record.value);
  if (!entry) return [];
  const [name, { value, resolvedType }] = entry;
  const collection = record.collection ?? record.collectionName;
  // A stated type goes before the one inferred from the text.
  const type = record.resolvedType ?? record.type ?? resolvedType;
  return [[name, { value, resolvedType: String(type), ...(collection ? { collection: String(collection) } : {}) }]];
}

function ofValue(name: string, given: unknown): Entry[] {
  if (given === undefined || given === null || Array.isArray(given)) return [];
  const value = isRecord(given) ? JSON.stringify(given) : String(given);
  return [[name, { value, resolvedType: inferType(value) }]];
}

function linesOf(text: string): Entry[] {
  return text.split('\n').flatMap((line) => {
    // The first group is lazy, so the first separator splits: `body: Font(family: "Inter")` gives
    // `body` and keeps the second colon in the value.
    const [, name = '', value = ''] = /^(.*?)[:→](.*)$/.exec(line) ?? [];
    return name.trim() && value.trim() ? ofValue(name.trim(), value.trim()) : [];
  });
}

const TYPES: [RegExp, string][] = [
  [/^#[\da-f]{6,8}$|^rgba?\(/i, 'COLOR'],
  [/^Font\(/, 'TYPOGRAPHY'],
  [/^Effect\(/, 'EFFECT'],
  [/^-?\d+(\.\d+)?\s*(px|rem|em|%)$/, 'FLOAT'],
];

function inferType(value: string): string {
  return TYPES.find(([pattern]) => pattern.test(value))?.[1] ?? 'STRING';
}
