import type {
  BothVersions,
  ComparedFile,
  ComponentDetail,
  ComponentSyncResult,
  ComponentVersionDetail,
  FileContent,
  RemotePlatforms,
  RevertOutcome,
  UnitContents,
} from '../sync/components.ts';
import type { TokenSyncReply } from '../sync/token-operations.ts';
import { family, operation, outside } from './operation.ts';
import {
  filled,
  flag,
  mapOf,
  nullable,
  number,
  oneOf,
  optional,
  platformId,
  record,
  type Shape,
  type Shaped,
  text,
} from './shapes.ts';

const components = outside.fails('Component sync is only available in the desktop app.');
const history = outside.fails('Version history is only available in the desktop app.');
const manifest = mapOf(text);

const conflict = {
  name: filled,
  version: number,
  manifest,
  platform: platformId,
  specSha: optional(nullable(text)),
  /** It is main's, with which this copy's branch is to be merged. */
  isMerge: optional(flag),
};
/** The version in the cloud that a conflict names, and its files. */
const conflictVersion = record(conflict);
export type ConflictVersion = Shaped<typeof conflictVersion>;
/** `chosen` says whose file stays where both have changed one that nobody can combine. It is this copy's otherwise. */
const openedConflict = record({ ...conflict, chosen: optional(mapOf(oneOf('theirs', 'mine'))) });
export type OpenedConflict = Shaped<typeof openedConflict>;
/** What the user decides about a unit that both sides have changed. */
const conflictResolution = record({ ...conflict, resolution: oneOf('theirs', 'mine') });
export type ConflictResolution = Shaped<typeof conflictResolution>;

const address = record({ address: text });
const fileContent: Shape<FileContent> = (value, name) => (typeof value === 'string' ? undefined : address(value, name));
/** The platform names the library; left out, it is the one that a project without named platforms has. */
const unit = { name: filled, platform: optional(platformId) };

export const sync = family({
  /**
   * `corvalen.yml` and the system guidance with it. A failure's code is a `SyncObstacle`, as that of `syncComponents`.
   */
  syncTokens: operation<TokenSyncReply>(outside.fails('Token sync is only available in the desktop app.')),
  syncComponents: operation<ComponentSyncResult>(components).taking(optional(record({ isBackground: optional(flag) }))),
  /**
   * Before a sync that the user asks for: what stood in its way is tried again, and files that git has put back give
   * way.
   */
  resumeSync: operation<{ ok: true }>(outside.answers({ ok: true })),
  /** The other way on from files that git has put back: they are the designer's changes, and the next pass sends them. */
  claimFiles: operation<{ ok: true }>(outside.answers({ ok: true })),
  /** `replacedIn` is the folder, in the project, of what was replaced though the cloud didn't have it. */
  resolveComponentConflict: operation<{ ok: true; replacedIn: string | null }>(components).taking(conflictResolution),
  /** Both versions of a unit, file by file. Writes nothing. */
  compareVersions: operation<ComparedFile[]>(components).taking(conflictVersion),
  /**
   * Before both are combined in the files here: what only the other version has changed is in them by then. It copies what
   * the cloud doesn't have.
   */
  openBothVersions: operation<BothVersions>(components).taking(openedConflict),
  /** What a unit holds, as it would be sent from here, with its spec. */
  readUnitFiles: operation<UnitContents>(components).taking(record({ name: filled, platform: platformId })),
  /** Takes back what was written since the files were read. */
  restoreUnitFiles: operation<{ ok: true }>(components).taking(
    record({ name: filled, platform: platformId, files: mapOf(fileContent) }),
  ),
  /** What the files of a version hold, for a look at it. */
  fetchComponentFiles: operation<UnitContents>(components).taking(record({ manifest })),
  listRemotePlatforms: operation<RemotePlatforms>(
    outside.answers({ platforms: [], multiPlatform: false, defaultPlatform: null }),
  ),
  retirePlatform: operation<{ removed: number }>(
    outside.fails('Cloud sync is only available in the desktop app.'),
  ).taking(record({ id: platformId })),
  /** Version 0 and no history for a unit that the cloud has never seen. */
  fetchComponentHistory: operation<ComponentDetail>(history).taking(record(unit)),
  fetchComponentVersionFiles: operation<ComponentVersionDetail & { files: Record<string, string> }>(history).taking(
    record({ ...unit, version: number }),
  ),
  /** Fails to restore over a head that has moved since the history was read, and answers with that one. */
  revertComponentVersion: operation<RevertOutcome>(history).taking(
    record({
      ...unit,
      version: number,
      expectedHead: number,
    }),
  ),
});
