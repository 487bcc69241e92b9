/** The record beside each rendering: which spec it follows, as which component, and with which differences. */
import { createHash } from 'node:crypto';
import { isDeepStrictEqual } from 'node:util';
import type {
  ConformanceStatus,
  ConformanceSummary,
  ImplementationMetadata,
} from '../../common/components/components.ts';
import { detectImplementationLibraries } from '../../common/components/outside-packages.ts';
import { filledText } from '../../common/text/filled-text.ts';
import { isRecord } from '../../common/values/records.ts';
import { readTextFile, updateFile } from '../files/atomic-file.ts';
import { formatJson } from '../files/json-file.ts';
import { componentIdOf, isConflict, nextComponentId, parseRecord, recordsOf } from '../layout/conformance-record.ts';

export function hashContent(text: string): string {
  return `sha256:${createHash('sha256').update(text).digest('hex')}`;
}

/** Git gives the same spec other line ends on Windows. */
function hashSpec(text: string): string {
  return hashContent(text.replaceAll('\r\n', '\n'));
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
): Omit<ConformanceSummary, 'specFile' | 'folder'> {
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

/** Without those of the named members that hold something other than a list. */
function withLists(record: Record<string, unknown>, keys: readonly string[]): Record<string, unknown> {
  return Object.fromEntries(
    Object.entries(record).filter(([key, value]) => !keys.includes(key) || Array.isArray(value)),
  );
}
