import { mergedVersion } from '../../../common/sync/branches.ts';
import type { ComponentHistoryEntry, Manifest } from '../../../common/sync/components.ts';
import { isSameValue } from '../../../common/values/records.ts';
import { isMissing } from '../../account/control-plane.ts';
import type { ComponentTransport } from '../../cloud/components.ts';

/**
 * The files of a unit's newest version that both branches know: it stands in the history of both, or one of ours was made from
 * it. None where there is none.
 */
export async function commonFiles(name: string, own: ComponentTransport, other: ComponentTransport): Promise<Manifest> {
  const [ours, theirs] = await Promise.all([historyOf(name, own), historyOf(name, other)]);
  for (const entry of ours) {
    const same = theirs.find((candidate) => isSameVersion(candidate, entry));
    const merged = theirs.find(({ version }) => version === mergedVersion(entry.summary));
    if (!same && merged) return (await other.version(name, merged.version)).manifest;
    if (!same) continue;
    const [here, there] = await Promise.all([own.version(name, entry.version), other.version(name, same.version)]);
    if (isSameValue(here.manifest, there.manifest)) return here.manifest;
  }
  return {};
}

/** Each branch counts by itself, and a version keeps its author and time wherever it is taken over. */
function isSameVersion(one: ComponentHistoryEntry, other: ComponentHistoryEntry): boolean {
  return one.createdAt === other.createdAt && one.author === other.author && one.specSha === other.specSha;
}

/** Nothing for a unit that the branch lacks. */
export async function historyOf(name: string, transport: ComponentTransport): Promise<ComponentHistoryEntry[]> {
  try {
    return (await transport.detail(name)).history;
  } catch (error) {
    if (isMissing(error)) return [];
    throw error;
  }
}
