import type {
  ComponentDetail,
  ComponentSyncResult,
  ComponentVersionDetail,
  Manifest,
  RemotePlatforms,
  RevertOutcome,
} from '../sync/components.ts';
import type { TokenSyncReply } from '../sync/token-operations.ts';
import { family, operation, outside } from './operation.ts';
import { filled, mapOf, nullable, number, oneOf, optional, platformId, record, text } from './shapes.ts';

/** What the user decides about a unit that both sides have changed. */
export interface ConflictResolution {
  name: string;
  /** The version in the cloud that the conflict names, and its files. */
  version: number;
  manifest: Manifest;
  resolution: 'theirs' | 'mine';
  platform: string;
  specSha?: string | null;
}

interface UnitQuestion {
  name: string;
  /** Whose library; the one that a project without named platforms has, when left out. */
  platform?: string;
}

const components = outside.fails('Component sync is only available in the desktop app.');
const history = outside.fails('Version history is only available in the desktop app.');
const unit = { name: filled, platform: optional(platformId) };

export const sync = family({
  /** `corvalen.yml` and the system guidance with it. */
  syncTokens: operation<void, TokenSyncReply>(outside.fails('Token sync is only available in the desktop app.')),
  syncComponents: operation<void, ComponentSyncResult>(components),
  /** `replacedIn` is the folder, in the project, of what was replaced though the cloud didn't have it. */
  resolveComponentConflict: operation<ConflictResolution, { ok: true; replacedIn: string | null }>(
    components,
    record({
      name: filled,
      version: number,
      manifest: mapOf(text),
      resolution: oneOf('theirs', 'mine'),
      platform: platformId,
      specSha: optional(nullable(text)),
    }),
  ),
  /** The texts of a version, for a look at it. */
  fetchComponentFiles: operation<{ manifest: Manifest }, Record<string, string>>(
    components,
    record({ manifest: mapOf(text) }),
  ),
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
