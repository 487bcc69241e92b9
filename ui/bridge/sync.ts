/*
 * Syncs tokens and components, compares and settles conflicting versions, and reads, restores and
 * reverts the files of units. A unit is told by its name and platform. The calls built on `ofUnit`
 * can do without the platform and then leave it out of the request.
 */
import {
  type ConflictResolution,
  type ConflictVersion,
  type OpenedConflict,
  sync,
} from '../../common/contract/sync.ts';
import type { Manifest, UnitContents } from '../../common/sync/components.ts';
import { client } from './client.ts';

/**
 * `ofUnit('Button', undefined)` gives `{ name: 'Button' }` with no platform key at all. An empty
 * string would still be sent.
 */
const ofUnit = (name: string, platform: string | undefined) => ({ name, ...(platform !== undefined && { platform }) });

export const syncTokens = client(sync.syncTokens);
/**
 * `isBackground` goes out as false unless the caller says otherwise.
 */
export const syncComponents = client(sync.syncComponents, (isBackground: boolean = false) => ({ isBackground }));
export const resumeSync = client(sync.resumeSync);
export const claimFiles = client(sync.claimFiles);
/** Answers where the copies lie of what was replaced, if anything was. */
export const resolveComponentConflict = client(
  sync.resolveComponentConflict,
  (resolution: ConflictResolution) => resolution,
  (reply) => reply.replacedIn,
);
export const compareVersions = client(sync.compareVersions, (conflict: ConflictVersion) => conflict);
export const openBothVersions = client(sync.openBothVersions, (conflict: OpenedConflict) => conflict);
export const readUnitFiles = client(sync.readUnitFiles, (name: string, platform: string) => ({ name, platform }));
/**
 * Sends the contents that the caller holds, where `revertComponentVersion` names a version by its
 * number.
 */
export const restoreUnitFiles = client(
  sync.restoreUnitFiles,
  (name: string, platform: string, files: UnitContents) => ({
    name,
    platform,
    files,
  }),
);
export const fetchComponentFiles = client(sync.fetchComponentFiles, (manifest: Manifest) => ({ manifest }));
export const listRemotePlatforms = client(sync.listRemotePlatforms);
export const retirePlatform = client(sync.retirePlatform, (id: string) => ({ id }));
/**
 * `ofUnit` shapes the request directly, so its parameters are the call's own: the platform has to
 * be passed, if only as undefined.
 */
export const fetchComponentHistory = client(sync.fetchComponentHistory, ofUnit);
/**
 * The optional platform comes last here, after the version: `('Button', 3)` sends `{ name:
 * 'Button', version: 3 }`.
 */
export const fetchComponentVersionFiles = client(
  sync.fetchComponentVersionFiles,
  (name: string, version: number, platform?: string) => ({ ...ofUnit(name, platform), version }),
);
/**
 * `version` and `expectedHead` are both numbers, so the compiler won't notice if they are swapped.
 */
export const revertComponentVersion = client(
  sync.revertComponentVersion,
  (name: string, version: number, expectedHead: number, platform?: string) => ({
    ...ofUnit(name, platform),
    version,
    expectedHead,
  }),
);
