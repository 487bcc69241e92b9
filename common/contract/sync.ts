import type {
  BothVersions,
  ComparedFile,
  ComponentDetail,
  ComponentSyncResult,
  ComponentVersionDetail,
  FileChoice,
  FileContent,
  Manifest,
  RemotePlatforms,
  RevertOutcome,
  UnitContents,
} from '../sync/components.ts';
import type { Background } from '../sync/snapshots.ts';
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
  text,
} from './shapes.ts';

/** The version in the cloud that a conflict names, and its files. */
export interface ConflictVersion {
  name: string;
  version: number;
  manifest: Manifest;
  platform: string;
  specSha?: string | null;
  /** It is main's, with which this copy's branch is to be merged. */
  isMerge?: boolean;
}

/** `chosen` says whose file stays where both have changed one that nobody can combine. It is this copy's otherwise. */
export interface OpenedConflict extends ConflictVersion {
  chosen?: FileChoice;
}

/** What the user decides about a unit that both sides have changed. */
export interface ConflictResolution extends ConflictVersion {
  resolution: 'theirs' | 'mine';
}

interface UnitQuestion {
  name: string;
  /** Names the library; left out, it is the one that a project without named platforms has. */
  platform?: string;
}

const components = outside.fails('Component sync is only available in the desktop app.');
const history = outside.fails('Version history is only available in the desktop app.');
const conflictVersion = {
  name: filled,
  version: number,
  manifest: mapOf(text),
  platform: platformId,
  specSha: optional(nullable(text)),
  isMerge: optional(flag),
};
const address = record<{ address: string }>({ address: text });
const fileContent: Shape<FileContent> = (value, name) => (typeof value === 'string' ? undefined : address(value, name));
const unit = { name: filled, platform: optional(platformId) };

export const sync = family({
  /**
   * `corvalen.yml` and the system guidance with it. A failure's code is a `SyncObstacle`, as that of `syncComponents`.
   */
  syncTokens: operation<void, TokenSyncReply>(outside.fails('Token sync is only available in the desktop app.')),
  syncComponents: operation<Background | undefined, ComponentSyncResult>(
    components,
    optional(record({ isBackground: optional(flag) })),
  ),
  /**
   * Before a sync that the user asks for: what stood in its way is tried again, and files that git has put back give
   * way.
   */
  resumeSync: operation<void, { ok: true }>(outside.answers({ ok: true })),
  /** The other way on from files that git has put back: they are the designer's changes, and the next pass sends them. */
  claimFiles: operation<void, { ok: true }>(outside.answers({ ok: true })),
  /** `replacedIn` is the folder, in the project, of what was replaced though the cloud didn't have it. */
  resolveComponentConflict: operation<ConflictResolution, { ok: true; replacedIn: string | null }>(
    components,
    record({ ...conflictVersion, resolution: oneOf('theirs', 'mine') }),
  ),
  /** Both versions of a unit, file by file. Writes nothing. */
  compareVersions: operation<ConflictVersion, ComparedFile[]>(components, record(conflictVersion)),
  /**
   * Before both are combined in the files here: what only the other version has changed is in them by then. It copies what
   * the cloud doesn't have.
   */
  openBothVersions: operation<OpenedConflict, BothVersions>(
    components,
    record({ ...conflictVersion, chosen: optional(mapOf(oneOf('theirs', 'mine'))) }),
  ),
  /** What a unit holds, as it would be sent from here, with its spec. */
  readUnitFiles: operation<{ name: string; platform: string }, UnitContents>(
    components,
    record({ name: filled, platform: platformId }),
  ),
  /** Takes back what was written since the files were read. */
  restoreUnitFiles: operation<{ name: string; platform: string; files: UnitContents }, { ok: true }>(
    components,
    record({ name: filled, platform: platformId, files: mapOf(fileContent) }),
  ),
  /** What the files of a version hold, for a look at it. */
  fetchComponentFiles: operation<{ manifest: Manifest }, UnitContents>(components, record({ manifest: mapOf(text) })),
  listRemotePlatforms: operation<void, RemotePlatforms>(
    outside.answers({ platforms: [], multiPlatform: false, defaultPlatform: null }),
  ),
  retirePlatform: operation<{ id: string }, { removed: number }>(
    outside.fails('Cloud sync is only available in the desktop app.'),
    record({ id: platformId }),
  ),
  /** Version 0 and no history for a unit that the cloud has never seen. */
  fetchComponentHistory: operation<UnitQuestion, ComponentDetail>(history, record<UnitQuestion>(unit)),
  fetchComponentVersionFiles: operation<
    UnitQuestion & { version: number },
    ComponentVersionDetail & { files: Record<string, string> }
  >(history, record<UnitQuestion & { version: number }>({ ...unit, version: number })),
  /** Fails to restore over a head that has moved since the history was read, and answers with that one. */
  revertComponentVersion: operation<UnitQuestion & { version: number; expectedHead: number }, RevertOutcome>(
    history,
    record<UnitQuestion & { version: number; expectedHead: number }>({
      ...unit,
      version: number,
      expectedHead: number,
    }),
  ),
});
