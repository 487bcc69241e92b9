/** The record beside each rendering: which spec it follows, as which component, and with which differences. */
import { createHash } from 'node:crypto';
import { isDeepStrictEqual } from 'node:util';
import type {
  ConformanceStatus,
  ConformanceSummary,
  Deviation,
  ImplementationMetadata,
} from '../../common/components/components.ts';
import { detectImplementationLibraries } from '../../common/components/outside-packages.ts';
import { contractOf, type SpecContract, withoutDescriptions } from '../../common/specs/spec-contract.ts';
import { filledText } from '../../common/text/filled-text.ts';
import { isRecord, isSameValue, recordsOf } from '../../common/values/records.ts';
import { readTextFile, updateFile } from '../files/atomic-file.ts';
import { formatForProject } from '../files/json-file.ts';
import { componentIdOf, isConflict, nextComponentId, parseRecord } from '../layout/conformance-record.ts';

/** Git gives the same spec other line ends on Windows. */
export function hashSpec(text: string): string {
  return `sha256:${createHash('sha256').update(text.replaceAll('\r\n', '\n')).digest('hex')}`;
}

/** Null when there is no record, or a broken one. */
export async function readImplementationMetadata(path: string): Promise<ImplementationMetadata | null> {
  return parseRecord(await readTextFile(path).catch(() => null));
}

export interface RecordedComparison {
  /** Somebody has compared it with the spec, or made it by the spec. Otherwise it stands to the spec as before. */
  isCompared: boolean;
  /** The spec as they knew it, where others may have changed it since. Empty when they never saw it. */
  knownSpec?: string | undefined;
  /** What the designer has seen of its deviations, and allows. */
  approved?: readonly Deviation[] | undefined;
}

interface WrittenRendering extends RecordedComparison {
  name: string;
  /** Empty when there is none. */
  spec: string;
  source: string;
  componentId?: string | null | undefined;
}

/** Leaves the file alone when only its time would change. */
export async function writeImplementationMetadata(
  path: string,
  { name, spec, source, componentId, isCompared, knownSpec = spec, approved = [] }: WrittenRendering,
): Promise<void> {
  await updateFile(path, (text) => {
    const stored = parseRecord(text);
    const { followedSpec: before, ...kept } = stored ?? {};
    const hasLooked = isCompared && (knownSpec !== '' || spec === '');
    const followed = hasLooked ? knownSpec : followsSpec(stored, spec) === true ? spec : '';
    const followedSpec = followed ? asFollowed(followed) : before;
    const deviations = recordsOf(stored?.deviations).map((deviation) =>
      approved.some((seen) => isSameValue(seen, deviation)) ? { ...deviation, approved: true } : deviation,
    );
    const isFailing = stored?.status === 'failing' && !hasLooked;
    const next = {
      // A stored record keeps its own order of keys.
      ...kept,
      component: name,
      componentId: nextComponentId(stored, name, componentId),
      // Of the whole spec, which text studios compare.
      specHash: followed ? hashSpec(followed) : (stored?.specHash ?? null),
      status: deviations.some(isApproved) ? 'deviated' : isFailing ? 'failing' : 'conformant',
      implementation: {
        ...(isRecord(stored?.implementation) ? stored.implementation : {}),
        libraries: detectImplementationLibraries(source),
      },
      deviations: approved.length > 0 ? deviations : (stored?.deviations ?? []),
      updatedAt: stored?.updatedAt,
      ...(followedSpec !== undefined && { followedSpec }),
    };
    const unchanged = !isConflict(text) && isDeepStrictEqual(next, { ...stored, updatedAt: stored?.updatedAt });
    return unchanged ? null : formatForProject({ ...next, updatedAt: new Date().toISOString() });
  });
}

/**
 * For a record that has only the hash of the spec that its component follows, as long as the spec still has that text:
 * after an edit nobody could tell what has changed. The time stays, so that two machines write the same.
 */
export async function keepFollowedSpec(path: string, spec: string): Promise<void> {
  await updateFile(path, (text) => {
    const stored = parseRecord(text);
    const isKnown = !stored || isConflict(text) || stored.followedSpec !== undefined;
    const followedSpec = asFollowed(spec);
    if (isKnown || !followedSpec || followsSpec(stored, spec) !== true) return null;
    return formatForProject({ ...stored, followedSpec });
  });
}

/** Undefined for a spec that can't be read: its hash is all that is known of it. */
function asFollowed(spec: string) {
  const contract = contractOf(spec);
  return contract ? { specHash: hashSpec(spec), contract } : undefined;
}

/** Null where nobody has ever compared the two. */
function followsSpec(
  metadata: ImplementationMetadata | null,
  spec: string,
  readContract = () => contractOf(spec),
): boolean | null {
  // Text studios renew the record's own hash with whatever they write.
  const followed = metadata?.followedSpec;
  const hash = filledText((isRecord(followed) ? followed : metadata)?.specHash);
  if (hash === null) return null;
  if (hash === hashSpec(spec)) return true;
  return isRecord(followed) && isSameValue(withoutDescriptions(followed.contract), withoutDescriptions(readContract()));
}

export function summarizeConformance(
  name: string,
  metadata: ImplementationMetadata | null,
  specText: string,
  readContract?: () => SpecContract | null,
): Omit<ConformanceSummary, 'specFile' | 'folder'> {
  const specHash = specText ? hashSpec(specText) : null;
  const implementedSpecHash = filledText(metadata?.specHash);
  const implementation = metadata?.implementation;
  return {
    name,
    componentId: componentIdOf(metadata, name),
    status: statusOf(metadata, specText ? followsSpec(metadata, specText, readContract) : null),
    specHash,
    implementedSpecHash,
    ...(isRecord(implementation) && { implementation: withLists(implementation, ['libraries', 'adaptations']) }),
    deviations: recordsOf(metadata?.deviations),
  };
}

function statusOf(metadata: ImplementationMetadata | null, follows: boolean | null): ConformanceStatus {
  if (follows === false) return 'stale';
  if (metadata?.status === 'failing') return 'failing';
  const deviations = recordsOf(metadata?.deviations);
  // The designer has yet to say whether it may differ.
  if (deviations.some(({ approved }) => approved === false)) return 'unknown';
  if (metadata?.status === 'deviated' || deviations.some(isApproved)) return 'deviated';
  return follows ? 'synced' : 'unknown';
}

const isApproved = ({ approved }: Record<string, unknown>) => approved === true;

/** Without those of the named members that hold something other than a list. */
function withLists(record: Record<string, unknown>, keys: readonly string[]): Record<string, unknown> {
  return Object.fromEntries(
    Object.entries(record).filter(([key, value]) => !keys.includes(key) || Array.isArray(value)),
  );
}
