/** What the record beside a rendering says, also where git or the cloud has two versions of it. */
import { isDeepStrictEqual } from 'node:util';
import { componentNameKey } from '../../common/components/component-names.ts';
import type { ImplementationMetadata } from '../../common/components/components.ts';
import { filledText } from '../../common/text/filled-text.ts';
import { isRecord, recordsOf } from '../../common/values/records.ts';
import { formatForProject, parseJson } from '../files/json-file.ts';

export const RECORD_FILE = '.corvalen.json';

/** By itself made from the name alone, so that two machines that record the same component write the same. */
export function componentIdOf(metadata: ImplementationMetadata | null, name: string): string {
  return filledText(metadata?.componentId) ?? componentNameKey(name);
}

/** The id that a record will bear: one that the name doesn't give was decided, by hand or by a port, and stays. */
export function nextComponentId(stored: ImplementationMetadata | null, name: string, supplied?: string | null): string {
  const current = componentIdOf(stored, name);
  return current === componentNameKey(name) ? (filledText(supplied) ?? current) : current;
}

export function parseRecord(text: string | null): ImplementationMetadata | null {
  if (text === null) return null;
  if (!isConflict(text)) return parseWhole(text);
  const [ours, theirs] = ['$<ours>', '$<theirs>'].map((side) => parseWhole(text.replace(CONFLICT, side)));
  return ours && theirs ? joined(ours, theirs) : (ours ?? theirs ?? null);
}

/** Whether a file of the repository is a record. Components that share a folder have theirs beside other files. */
export function isComponentRecord(path: string, text: string): boolean {
  return /(^|\/)\.corvalen(\/[^/]+)?\.json$/.test(path) && filledText(parseRecord(text)?.component) !== null;
}

/** Whether a new text of a record approves a deviation that the old one doesn't: only the designer may. */
export function approvesMore(before: string, after: string): boolean {
  const approved = (text: string) => recordsOf(parseRecord(text)?.deviations).filter((one) => one.approved === true);
  const known = approved(before);
  return approved(after).some((deviation) => !known.some((other) => isDeepStrictEqual(other, deviation)));
}

/** Two versions of one record in one, with the decisions of both. Null when one can't be read. */
export function mergeRecords(ours: string, theirs: string): string | null {
  const [own, other] = [parseRecord(ours), parseRecord(theirs)];
  if (!own || !other) return null;
  // The same whoever of the two merges, or the one's result would be the other's next change.
  const isOtherNewer = String(other.updatedAt) >= String(own.updatedAt);
  const [newer, older] = isOtherNewer ? [other, own] : [own, other];
  const both = joined(newer, older);
  const text = isOtherNewer ? theirs : ours;
  return isDeepStrictEqual(both, newer) ? text : formatForProject(both);
}

/** The decisions of both; of what can't be joined, the first one's. */
function joined(ours: ImplementationMetadata, theirs: ImplementationMetadata): ImplementationMetadata {
  const added = recordsOf(theirs.deviations).filter(
    (deviation) => !recordsOf(ours.deviations).some((other) => isDeepStrictEqual(other, deviation)),
  );
  const name = filledText(ours.component) ?? '';
  // Which spec is followed is one statement in two parts.
  const { followedSpec: _, ...others } = theirs;
  return {
    ...(filledText(ours.specHash) ? others : theirs),
    ...ours,
    componentId: nextComponentId(ours, name, componentIdOf(theirs, name)),
    deviations: [...recordsOf(ours.deviations), ...added],
  };
}

/** Every write changes the time, so two branches that touch one component always meet in its record. */
const CONFLICT = /^<{7} [^\n]*\n(?<ours>.*?)(?:^\|{7}[^\n]*\n.*?)?^={7}\r?\n(?<theirs>.*?)^>{7} [^\n]*\n?/gms;

export function isConflict(text: string | null): boolean {
  return text?.includes('\n<<<<<<< ') ?? false;
}

function parseWhole(text: string): ImplementationMetadata | null {
  try {
    const stored = parseJson(text);
    return isRecord(stored) ? stored : null;
  } catch {
    return null;
  }
}
