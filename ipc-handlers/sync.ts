/*
 * Answers what the page asks about syncing the open project with the cloud. The wrapper of a
 * handler decides how it runs: whatever changes the local copy takes its turn behind a pass under
 * way, while reading, and a revert, which happens in the cloud, don't queue. The two passes also
 * tell what stands in their way. They and the handlers that settle or open a conflict finish an
 * interrupted checkout first, so that they work on a whole branch.
 */
import { sync } from '../common/contract/sync.ts';
import type { ComponentSyncResult } from '../common/sync/components.ts';
import type { Background } from '../common/sync/snapshots.ts';
import { PLATFORM_FILE_UNIT } from '../common/sync/unit-names.ts';
import { isMissing } from '../lib/account/control-plane.ts';
import {
  fetchComponentDetail,
  fetchComponentFiles,
  fetchComponentVersion,
  makeComponentTransport,
  revertComponentVersion,
} from '../lib/cloud/components.ts';
import { describeRemotePlatforms, retireRemotePlatform } from '../lib/cloud/platforms.ts';
import { textsOf, toAddresses } from '../lib/files/content.ts';
import { CORVALEN_CONFIG_FILENAME } from '../lib/layout/corvalen-config.ts';
import { askAboutProject } from '../lib/permissions/approved-commands.ts';
import { finishCheckout } from '../lib/sync/checkout.ts';
import {
  compareVersions,
  openBothVersions,
  readUnitFiles,
  resolveComponentConflict,
  restoreUnitFiles,
} from '../lib/sync/conflicts.ts';
import { type Copy, openCopy } from '../lib/sync/copy.ts';
import { unlessQuiet } from '../lib/sync/quiet-copy.ts';
import { claimFiles } from '../lib/sync/restored-files.ts';
import { sparingClient } from '../lib/sync/sparing-client.ts';
import { syncComponents } from '../lib/sync/sync-pass.ts';
import { inSyncTurn } from '../lib/sync/sync-turn.ts';
import { syncTokens } from '../lib/sync/token-sync.ts';
import { undertake } from '../lib/sync/undertaking.ts';
import { inCloudProject, withCopy, withCopyInTurn } from './in-cloud-project.ts';
import { inProject, ok, serve } from './serve.ts';
import { clearObstacles, tellingObstacles } from './sync-obstacles.ts';

const SIGNED_OUT = 'Sign in to Corvalen to sync your design system.';

export const registerComponentSyncHandlers = () =>
  serve(sync, {
    syncTokens: syncing(async (copy) => {
      const finished = await finishCheckout(copy);
      // After a finished checkout the config is put ahead of the pass's own texts: ['a.css']
      // becomes the config and 'a.css'. The Set keeps the config from being listed twice when the
      // pass has brought it as well.
      const pass = await syncTokens(copy);
      // A branch that was half on the disk is a change of everything.
      const result = finished ? { ...pass, texts: [...new Set([CORVALEN_CONFIG_FILENAME, ...pass.texts])] } : pass;
      // A question to the user, for which nobody else has to wait.
      if (result.texts.includes(CORVALEN_CONFIG_FILENAME)) void askAboutProject(copy.projectRoot);
      return result;
    }),
    syncComponents: syncing(async (copy, options?: Background) => {
      await finishCheckout(copy);
      // Only units that moved count: one pushed and none pulled gives 1, so the copy isn't at rest
      // yet. A pass that found nothing but conflicts is settled.
      const isSettled = ({ pushed, pulled }: ComponentSyncResult) => pushed.length + pulled.length === 0;
      // A pass may bring fonts.
      const pass = (opened: Copy) => undertake(opened, () => syncComponents(opened));
      // Only a background pass can be spared. Without `isBackground` the pass is run even if
      // nothing seems to have changed.
      const result = options?.isBackground ? await unlessQuiet(copy, 'components', pass, isSettled) : await pass(copy);
      // A question to the user, for which nobody else has to wait.
      if (result.pulled.some(({ name }) => name === PLATFORM_FILE_UNIT)) void askAboutProject(copy.projectRoot);
      return result;
    }),
    resumeSync: inProject(inSyncTurn((projectRoot) => ok(clearObstacles(projectRoot)))),
    claimFiles: inProject(inSyncTurn(async (projectRoot) => ok(claimFiles(await openCopy(projectRoot))))),
    resolveComponentConflict: withCopyInTurn(SIGNED_OUT, async (copy, resolution) => {
      await finishCheckout(copy);
      return ok(resolveComponentConflict(copy, resolution));
    }),
    compareVersions: withCopy(SIGNED_OUT, compareVersions),
    openBothVersions: withCopyInTurn(SIGNED_OUT, async (copy, version) => {
      await finishCheckout(copy);
      return openBothVersions(copy, version);
    }),
    readUnitFiles: inProject(async (projectRoot, { name, platform }) =>
      readUnitFiles(await openCopy(projectRoot), name, platform),
    ),
    restoreUnitFiles: inProject(
      inSyncTurn(async (projectRoot, unit) => {
        await restoreUnitFiles(await openCopy(projectRoot), unit);
        return { ok: true };
      }),
    ),
    fetchComponentFiles: inCloudProject(SIGNED_OUT, async ({ config }, { manifest }) =>
      toAddresses(await fetchComponentFiles(manifest, makeComponentTransport(config))),
    ),
    listRemotePlatforms: withCopy(SIGNED_OUT, ({ config }) => describeRemotePlatforms(config)),
    retirePlatform: withCopyInTurn(SIGNED_OUT, async ({ config, index }, { id }) => {
      // The cloud comes first. If it fails, the error leaves the handler before the index is
      // touched, and the library stays known here.
      const retired = await retireRemotePlatform(config, id);
      index.dropRendering(id);
      return retired;
    }),
    fetchComponentHistory: withCopy(SIGNED_OUT, async (copy, { name, platform }) => {
      try {
        // The `await` is needed: a bare promise would be returned before it fails, and its
        // rejection would pass by the `catch` below.
        return await fetchComponentDetail(historyOf(copy, platform), name);
      } catch (error) {
        // Only the sentence of a failure crosses the bridge.
        if (!isMissing(error)) throw error;
        // Stands for a unit that the cloud doesn't have, such as one that was never pushed. Other
        // failures are thrown on, so that an outage isn't shown as an empty history.
        return { name, version: 0, manifest: {}, specSha: null, history: [] };
      }
    }),
    fetchComponentVersionFiles: withCopy(SIGNED_OUT, async (copy, { name, version, platform }) => {
      const config = historyOf(copy, platform);
      // The files are fetched by the manifest of the version asked for, not by that of the head:
      // version 1 of 2 brings the texts of version 1.
      const detail = await fetchComponentVersion(config, name, version);
      const files = await fetchComponentFiles(detail.manifest, makeComponentTransport(config));
      return { ...detail, files: textsOf(files) };
    }),
    revertComponentVersion: withCopy(SIGNED_OUT, (copy, { name, version, expectedHead, platform }) =>
      revertComponentVersion(historyOf(copy, platform), name, version, expectedHead),
    ),
  });

/** What the background pass does. */
function syncing<Arguments extends unknown[], Reply>(work: (copy: Copy, ...call: Arguments) => Promise<Reply>) {
  // `tellingObstacles` is outermost for two reasons: a remembered refusal is thrown before a turn
  // is taken, and a failure to open the copy gets its code as well.
  return tellingObstacles(withCopyInTurn(SIGNED_OUT, work, sparingClient));
}

/**
 * Copies the config, so the copy's own stays as it is. A missing platform is left out of the
 * spread, because { platform: undefined } would overwrite the one that the config may have.
 */
const historyOf = ({ config }: Copy, platform?: string) => ({ ...config, ...(platform !== undefined && { platform }) });
