/**
 * The list of a project's files in the cloud belongs to all of its copies. Each adds what was changed in its own folder, and
 * that shows by what lay there when it last published: a file that never came here was neither deleted nor is it older.
 */
import type { SnapshotEntry, SnapshotManifest } from '../../../common/sync/snapshots.ts';
import { mergeChange } from '../../../common/values/merge-change.ts';
import { filterMembers, isSameValue, mapMembers, ownMember } from '../../../common/values/records.ts';
import { isMissing } from '../../account/control-plane.ts';
import type { TransportConfig } from '../../cloud/project-requests.ts';
import { fetchProjectSnapshot } from '../../cloud/snapshots.ts';
import { MAX_FILE_BYTES } from '../../library/unit-content.ts';

/** What a copy remembers of its last publication. */
export interface LastPublished {
  /** Null where a text studio has noted none. */
  files: SnapshotManifest | null;
  /**
   * What was changed then, by what the list said before; null for nothing. A copy that publishes at the same moment writes
   * over it, and then the list says so again.
   */
  changes: Record<string, { from: SnapshotEntry | null; at: number }>;
  /** The digests that the team's files had here before, which text studios may publish again. */
  older: Record<string, string[]>;
}

const MOST_OLDER = 20;

/** Null for a project of which no files were published. */
export async function fetchPublishedList(config: TransportConfig): Promise<SnapshotManifest | null> {
  try {
    return (await fetchProjectSnapshot(config)).manifest;
  } catch (error) {
    if (isMissing(error)) return null;
    throw error;
  }
}

export interface Folder {
  files: SnapshotManifest;
  /** Here, but nothing that could be published. */
  leftOut: readonly string[];
  /** What the sync brings to everybody, also files that were deleted in this folder alone. */
  isTeams(path: string): boolean;
  /** What lay in a component's folder, and has moved or was deleted for everybody. */
  isDropped?(path: string): boolean;
  /** What text studios make of the files here, by their paths. */
  remainders?: ReadonlyMap<string, string>;
}

export function joinLists(list: SnapshotManifest, last: LastPublished, folder: Folder): SnapshotManifest {
  const paths = new Set([
    ...Object.keys(last.files ?? list),
    ...Object.keys(last.changes),
    ...Object.keys(folder.files),
  ]);
  const known = Object.fromEntries(
    [...paths].flatMap((path) => {
      const entry = startOf(path, list, last, folder);
      return entry ? [[path, entry] as const] : [];
    }),
  );
  const clashes: string[] = [];
  const joined = mergeChange(whole(known), whole(folder.files), whole(list), (path) => clashes.push(path));
  // What was deleted here, and changed by somebody else, stays.
  const kept = clashes.filter((path) => !Object.hasOwn(folder.files, path));
  const theirs = filterMembers(list, (_, path) => kept.includes(path));
  return { ...mapMembers(joined as ReturnType<typeof whole>, ([entry]) => entry), ...theirs };
}

/** What a file's change here has to be told by: the entry that it began from, or nothing where there was none. */
function startOf(path: string, list: SnapshotManifest, last: LastPublished, folder: Folder): SnapshotEntry | undefined {
  const [here, listed] = [ownMember(folder.files, path), ownMember(list, path)];
  if (listed && folder.remainders?.get(path) === listed.sha) return listed;
  const change = ownMember(last.changes, path);
  if (change && isSameValue(change.from, listed ?? null)) return listed;
  if (!last.files && !here) {
    // The sync carries no larger file, so that one may be there all the same.
    return listed && listed.size <= MAX_FILE_BYTES && folder.isDropped?.(path) ? listed : undefined;
  }
  if (!last.files) return listed && (folder.isTeams(path) ? listed : here);
  if (here && listed && folder.isTeams(path) && ownMember(last.older, path)?.includes(listed.sha)) return listed;
  const known = ownMember(last.files, path);
  // Deleted here alone, too large by now, or dropped from the list by a studio that publishes its own folder as it is.
  const isNoDeletion = !here && (folder.isTeams(path) || folder.leftOut.includes(path));
  const isLost = !listed && folder.isTeams(path) && isSameValue(here, known);
  return isNoDeletion || isLost ? undefined : known;
}

/** What the next publication knows as older. */
export function olderContents({ files: before, older }: LastPublished, { files, isTeams }: Folder) {
  const replaced = Object.entries(files).map(([path, { sha }]) => {
    const known = [...(ownMember(older, path) ?? []), ownMember(before ?? {}, path)?.sha];
    return [path, [...new Set(known)].filter((one) => one !== undefined && one !== sha).slice(-MOST_OLDER)] as const;
  });
  return Object.fromEntries(replaced.filter(([path, shas]) => shas.length > 0 && isTeams(path))) as typeof older;
}

/** In lists of one, since no part of an entry goes with the rest of another. */
const whole = (manifest: SnapshotManifest) => mapMembers(manifest, (entry): [SnapshotEntry] => [entry]);
