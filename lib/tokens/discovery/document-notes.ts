import { isRecord } from '../../../common/records.ts';
import { type FlatToken, flattenTokens } from '../../../common/token-tree.ts';
import { toDtcg } from '../older-form.ts';

/** Kinds of design tools among them. */
const SIZE_TYPE = /^(dimension|spacing|sizing|fontSizes?|borderRadius|borderWidth)$/;
/** Outside a `calc()`, and not the "/" between a type size and its line height. */
const CALCULATION = /^[^(]*(\}\s*[*+]|[*+]\s*\{|\}\s+[-/]\s|\s[-/]\s+\{)/;

/** What Corvalen reads in a document that others wrote, but its own build can't put right. */
export function notesOnDocument(document: unknown, file: string): string[] {
  if (!isRecord(document)) return [];
  const tokens = flattenTokens(toDtcg(document));
  const sizes = tokens.filter(isBareSize);
  const calculations = tokens.filter(({ token: { $value } }) => typeof $value === 'string' && CALCULATION.test($value));
  return [
    ...noteOnTokenSets(document, file),
    ...noteOn(sizes, `${file} has sizes without a unit`, 'adds none'),
    ...noteOn(calculations, `${file} has calculations`, "doesn't work them out"),
  ];
}

function noteOn([first]: FlatToken[], what: string, consequence: string): string[] {
  return first
    ? [`${what}, such as ${first.path} = ${first.token.$value}. Corvalen's own token build ${consequence}.`]
    : [];
}

function isBareSize({ path, token: { $type, $value } }: FlatToken): boolean {
  // Style Dictionary's usual names tell the kind by their first part.
  const isSize = typeof $type === 'string' ? SIZE_TYPE.test($type) : path.startsWith('size.');
  return isSize && /^-?(\d*\.)?\d+$/.test(String($value)) && Number($value) !== 0;
}

/** A design tool's export of all its sets: their names begin the paths, but no reference. */
function noteOnTokenSets({ $metadata }: Record<string, unknown>, file: string): string[] {
  const sets = isRecord($metadata) && Array.isArray($metadata.tokenSetOrder) ? $metadata.tokenSetOrder.length : 0;
  if (sets < 2) return [];
  return [
    `${file} holds ${sets} token sets of a design tool. Export each set to a document of its own, or their references lead nowhere.`,
  ];
}
