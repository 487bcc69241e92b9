/** Puts an edit of a spec onto what the file holds by now: people, git and other programs change it too. */
import { type Document, isSeq, parseDocument } from 'yaml';
import { setValue, takeComments } from '../text/yaml-nodes.ts';
import { isRecord, isSameValue } from '../values/records.ts';
import { editSpec, parseSpecForEdit, type SpecPath, setDecisionField, setSpecText } from './spec-source.ts';
import { toDisplayText } from './value-text.ts';

export interface MergedSpec {
  /** The newer text with the edit. Where both changed the same, it has what the edit says. */
  text: string;
  /** A sentence for each such place, with what the newer text has there. */
  clashes: string[];
}

/** `edited` was made from `base`; meanwhile others have made `newer` from it. */
export function mergeSpec(base: string, edited: string, newer: string): MergedSpec {
  if (newer === base || newer === edited) return { text: edited, clashes: [] };
  const [before, after, now] = [base, edited, newer].map(readSpec);
  const clashes: string[] = [];
  const text = editSpec(newer, (document) => {
    merge({ document, clashes }, [], { before, after, now });
    takeComments({ before: parseSpecForEdit(base), after: parseSpecForEdit(edited), now: document }, (comment) =>
      clashes.push(`A comment was changed in the file too. There it says: "${comment.trim()}"`),
    );
  });
  return { text, clashes };
}

/** What stands in one place of the three texts; undefined where there is nothing. */
interface Versions {
  before: unknown;
  after: unknown;
  now: unknown;
}

interface Target {
  document: Document;
  clashes: string[];
}

function merge(target: Target, path: SpecPath, { before, after, now }: Versions): void {
  if (isSameValue(before, after) || isSameValue(after, now)) return;
  if ([before, after, now].every(isRecord)) {
    const versions = { before, after, now } as Record<keyof Versions, Record<string, unknown>>;
    for (const key of new Set([...Object.keys(versions.before), ...Object.keys(versions.after)])) {
      merge(target, [...path, key], {
        before: versions.before[key],
        after: versions.after[key],
        now: versions.now[key],
      });
    }
    return;
  }
  if (path[0] === 'decisions' && path.length === 1 && isEditOfEntries(before, after)) {
    mergeDecisions(target, { before, after: after as unknown[], now: Array.isArray(now) ? now : [] });
    return;
  }
  if (!isSameValue(before, now)) target.clashes.push(clashAt(path, now));
  put(target.document, path, after);
}

function isEditOfEntries(before: unknown, after: unknown): before is unknown[] {
  return Array.isArray(before) && Array.isArray(after) && before.length === after.length;
}

/** Entries are known by what they said, since others may have moved them. */
function mergeDecisions(
  target: Target,
  { before, after, now }: { before: unknown[]; after: unknown[]; now: unknown[] },
): void {
  before.forEach((entry, position) => {
    if (isSameValue(entry, after[position])) return;
    const place = placeOf(entry, position, now);
    if (place !== null) {
      const versions = { before: asFields(entry), after: asFields(after[position]), now: asFields(now[place]) };
      merge(target, ['decisions', place], versions);
      return;
    }
    target.clashes.push(`The file no longer has the decision "${toDisplayText(asFields(entry).decision)}".`);
    const { document } = target;
    if (isSeq(document.getIn(['decisions']))) document.addIn(['decisions'], document.createNode(after[position]));
    else document.setIn(['decisions'], document.createNode([after[position]]));
  });
}

/** Where an entry of one list stands in the other; of several alike the nearest counts. */
function placeOf(entry: unknown, position: number, list: readonly unknown[]): number | null {
  const { decision, rationale } = asFields(entry);
  const places = [...list.keys()].sort((one, other) => Math.abs(one - position) - Math.abs(other - position));
  const find = (fits: (fields: Record<string, unknown>) => boolean) =>
    places.find((place) => fits(asFields(list[place])));
  return (
    find((fields) => fields.decision === decision && fields.rationale === rationale) ??
    find((fields) => fields.decision === decision) ??
    (rationale ? find((fields) => fields.rationale === rationale) : undefined) ??
    null
  );
}

function asFields(decision: unknown): Record<string, unknown> {
  return isRecord(decision) ? decision : { decision };
}

function put(document: Document, path: SpecPath, value: unknown): void {
  const [list, position, field] = path;
  if (value === undefined) document.deleteIn(path);
  else if (typeof value !== 'string') setValue(document, path, value);
  else if (list === 'decisions' && path.length === 3 && (field === 'decision' || field === 'rationale')) {
    setDecisionField(document, position as number, field, value);
  } else setSpecText(document, path, value);
}

function clashAt(path: SpecPath, now: unknown): string {
  const name = path.findLast((key) => typeof key === 'string');
  const text = toDisplayText(now).trim();
  return text
    ? `The ${name} was changed in the file too. There it says: "${text}"`
    : `The ${name} is gone from the file.`;
}

/** As far as it can be read. */
function readSpec(text: string): unknown {
  return parseDocument(text, { logLevel: 'error' }).toJS() ?? {};
}
