/** The record beside each rendering: which spec it follows, as which component, and with which differences. */
import { createHash } from 'node:crypto';
import { isDeepStrictEqual } from 'node:util';
import { nameWords } from '../../common/components/component-names.ts';
import type {
  ConformanceStatus,
  ConformanceSummary,
  ImplementationMetadata,
} from '../../common/components/components.ts';
import { detectImplementationLibraries } from '../../common/components/outside-packages.ts';
import { filledText } from '../../common/text/filled-text.ts';
import { isRecord } from '../../common/values/records.ts';
import { readTextFile, updateFile } from '../files/atomic-file.ts';
import { formatJson, parseJson } from '../files/json-file.ts';

export function hashContent(text: string): string {
  return `sha256:${createHash('sha256').update(text).digest('hex')}`;
}

/** Git gives the same spec other line ends on Windows. */
function hashSpec(text: string): string {
  return hashContent(text.replaceAll('\r\n', '\n'));
}

/** Made from the name alone, so that two machines that record the same component write the same. */
export function defaultComponentId(name: string): string {
  return nameWords(name).join('-');
}

export function componentIdOf(metadata: ImplementationMetadata | null, name: string): string {
  return filledText(metadata?.componentId) ?? defaultComponentId(name);
}

/** The id that a record will bear: one that the name doesn't give was decided, by hand or by a port, and stays. */
export function nextComponentId(stored: ImplementationMetadata | null, name: string, supplied?: string | null): string {
  const current = componentIdOf(stored, name);
  return current === defaultComponentId(name) ? (filledText(supplied) ?? current) : current;
}

/** Null when there is no record, or a broken one. */
export async function readImplementationMetadata(path: string): Promise<ImplementationMetadata | null> {
  return parseRecord(await readTextFile(path).catch(() => null));
}

/** Leaves the file alone when only its time would change. `specText` is empty when there is no spec. */
export async function writeImplementationMetadata(
  path: string,
  name: string,
  specText: string,
  source: string,
  componentId?: string | null,
): Promise<void> {
  await updateFile(path, (text) => {
    const stored = parseRecord(text);
    const next = {
      // A stored record keeps its own order of keys.
      ...stored,
      component: name,
      componentId: nextComponentId(stored, name, componentId),
      specHash: specText ? hashSpec(specText) : (stored?.specHash ?? null),
      status: hasApprovedDeviation(stored) ? 'deviated' : 'conformant',
      implementation: {
        ...(isRecord(stored?.implementation) ? stored.implementation : {}),
        libraries: detectImplementationLibraries(source),
      },
      deviations: stored?.deviations ?? [],
      updatedAt: stored?.updatedAt,
    };
    const unchanged = !isConflict(text) && isDeepStrictEqual(next, { ...stored, updatedAt: stored?.updatedAt });
    return unchanged ? null : formatJson({ ...next, updatedAt: new Date().toISOString() });
  });
}

export function summarizeConformance(
  name: string,
  metadata: ImplementationMetadata | null,
  specText: string,
): Omit<ConformanceSummary, 'specFile'> {
  const specHash = specText ? hashSpec(specText) : null;
  const implementedSpecHash = filledText(metadata?.specHash);
  const implementation = metadata?.implementation;
  return {
    name,
    componentId: componentIdOf(metadata, name),
    status: statusOf(metadata, specHash, implementedSpecHash),
    specHash,
    implementedSpecHash,
    ...(isRecord(implementation) && { implementation: withLists(implementation, ['libraries', 'adaptations']) }),
    deviations: recordsOf(metadata?.deviations),
  };
}

function statusOf(
  metadata: ImplementationMetadata | null,
  specHash: string | null,
  implementedSpecHash: string | null,
): ConformanceStatus {
  if (implementedSpecHash && specHash && implementedSpecHash !== specHash) return 'stale';
  if (metadata?.status === 'failing') return 'failing';
  if (metadata?.status === 'deviated' || hasApprovedDeviation(metadata)) return 'deviated';
  return implementedSpecHash && specHash ? 'synced' : 'unknown';
}

function hasApprovedDeviation(metadata: ImplementationMetadata | null): boolean {
  return recordsOf(metadata?.deviations).some(({ approved }) => approved === true);
}

function recordsOf(value: unknown): Record<string, unknown>[] {
  return Array.isArray(value) ? value.filter(isRecord) : [];
}

/** Without those of the named members that hold something other than a list. */
function withLists(record: Record<string, unknown>, keys: readonly string[]): Record<string, unknown> {
  return Object.fromEntries(
    Object.entries(record).filter(([key, value]) => !keys.includes(key) || Array.isArray(value)),
  );
}

function parseRecord(text: string | null): ImplementationMetadata | null {
  if (text === null) return null;
  if (!isConflict(text)) return parseWhole(text);
  const [ours, theirs] = ['$<ours>', '$<theirs>'].map((side) => parseWhole(text.replace(CONFLICT, side)));
  return ours && theirs ? joined(ours, theirs) : (ours ?? theirs ?? null);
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
  return isDeepStrictEqual(both, newer) ? text : formatJson(both);
}

/** The decisions of both; of what can't be joined, the first one's. */
function joined(ours: ImplementationMetadata, theirs: ImplementationMetadata): ImplementationMetadata {
  const added = recordsOf(theirs.deviations).filter(
    (deviation) => !recordsOf(ours.deviations).some((other) => isDeepStrictEqual(other, deviation)),
  );
  const name = filledText(ours.component) ?? '';
  return {
    ...theirs,
    ...ours,
    componentId: nextComponentId(ours, name, componentIdOf(theirs, name)),
    deviations: [...recordsOf(ours.deviations), ...added],
  };
}

/** Every write changes the time, so two branches that touch one component always meet in its record. */
const CONFLICT = /^<{7} [^\n]*\n(?<ours>.*?)(?:^\|{7}[^\n]*\n.*?)?^={7}\r?\n(?<theirs>.*?)^>{7} [^\n]*\n?/gms;

function isConflict(text: string | null): boolean {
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
