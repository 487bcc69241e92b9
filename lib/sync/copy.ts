/**
 * A project's folder, opened once for an undertaking and handed to all that takes part in it. Nothing else in here opens
 * the folder's state, or knows by itself which branch is meant and how the cloud is asked.
 */
import type { CopyProgress } from '../../common/sync/branches.ts';
import type { HttpClient } from '../account/control-plane.ts';
import type { TransportConfig } from '../cloud/project-requests.ts';
import { ReplacedFiles } from '../library/replaced-files.ts';
import type { WrittenFolder } from '../library/unit-landing.ts';
import { makeProjectGuard } from './state/project-guard.ts';
import { sparingVisited } from './state/visited-branches.ts';
import { openSyncIndex, type SyncIndex } from './sync-state.ts';

/** A copy for what can be done without the cloud. */
export interface LocalCopy extends WrittenFolder {
  /** The state of the copy's branch. */
  index: SyncIndex;
  stylesheets: { areOld: boolean };
  /** Files that a power cut had emptied, and that were taken from the cloud again. */
  refilled: Set<string>;
  now(): number;
}

export interface Copy extends LocalCopy {
  /** Names the copy's branch. What would change one that is only looked at is refused. */
  config: TransportConfig & { branch: string };
  /** Refuses nothing. In place of the one of `config` for what the designer has asked for by name. */
  openHttp?: HttpClient | undefined;
  /** Hears which project has answered, and ends the pass by failing when it is another one than before. */
  onProject(projectId?: string): void;
  /** For undertakings that take their time. */
  onProgress?: ((progress: CopyProgress) => void) | undefined;
}

/** Where the project is in the cloud. Without a branch, the one is meant that the files on disk belong to. */
export interface Connection extends TransportConfig {
  now?: (() => number) | undefined;
}

export async function openCopy(projectRoot: string): Promise<LocalCopy>;
export async function openCopy(projectRoot: string, connection: Connection): Promise<Copy>;
export async function openCopy(projectRoot: string, connection?: Connection): Promise<LocalCopy | Copy> {
  const opened = await openSyncIndex(projectRoot);
  const branch = connection?.branch ?? opened.currentBranch();
  const index = opened.scopedTo({ branch });
  const now = connection?.now ?? Date.now;
  const replaced = new ReplacedFiles(projectRoot, now);
  const local = { projectRoot, index, replaced, stylesheets: { areOld: false }, refilled: new Set<string>(), now };
  if (!connection) return local;
  return {
    ...local,
    config: { ...connection, branch, http: sparingVisited(opened, connection.http) },
    openHttp: connection.http,
    onProject: makeProjectGuard(index),
  };
}

/** The same undertaking, about another branch. */
export function onBranch(copy: Copy, branch: string): Copy {
  return { ...copy, config: { ...copy.config, branch }, index: copy.index.scopedTo({ branch }) };
}
