import { sync } from '../common/contract/sync.ts';
import { PLATFORM_FILE_UNIT } from '../common/sync/unit-names.ts';
import { TransportError } from '../lib/account/control-plane.ts';
import {
  fetchComponentDetail,
  fetchComponentVersion,
  makeComponentTransport,
  revertComponentVersion,
} from '../lib/cloud/components.ts';
import { describeRemotePlatforms, retireRemotePlatform } from '../lib/cloud/platforms.ts';
import { CORVALEN_CONFIG_FILENAME } from '../lib/layout/corvalen-config.ts';
import { askAboutProject } from '../lib/permissions/approved-commands.ts';
import { finishCheckout } from '../lib/sync/checkout.ts';
import {
  fetchComponentFiles,
  openBothVersions,
  readUnitFiles,
  resolveComponentConflict,
  restoreUnitFiles,
} from '../lib/sync/conflicts.ts';
import { sparingClient } from '../lib/sync/sparing-client.ts';
import { syncComponents } from '../lib/sync/sync-pass.ts';
import { openSyncIndex } from '../lib/sync/sync-state.ts';
import { inSyncTurn } from '../lib/sync/sync-turn.ts';
import { syncTokens } from '../lib/sync/token-sync.ts';
import { type CloudContext, inCloudProject } from './in-cloud-project.ts';
import { inProject, ok, serve } from './serve.ts';
import { clearObstacles, tellingObstacles } from './sync-obstacles.ts';

const SIGNED_OUT = 'Sign in to Corvalen to sync your design system.';

export const registerComponentSyncHandlers = () =>
  serve(sync, {
    syncTokens: syncing(async ({ projectRoot, config }) => {
      const finished = await finishCheckout(projectRoot, config);
      const pass = await syncTokens(projectRoot, config, { http: sparingClient });
      // A branch that was half on the disk is a change of everything.
      const result = finished
        ? { ...pass, ...finished, texts: [...new Set([CORVALEN_CONFIG_FILENAME, ...pass.texts])] }
        : pass;
      // A question to the user, for which nobody else has to wait.
      if (result.texts.includes(CORVALEN_CONFIG_FILENAME)) void askAboutProject(projectRoot);
      return result;
    }),
    syncComponents: syncing(async ({ projectRoot, config }) => {
      await finishCheckout(projectRoot, config);
      const result = await syncComponents(projectRoot, config, { http: sparingClient });
      // A question to the user, for which nobody else has to wait.
      if (result.pulled.some(({ name }) => name === PLATFORM_FILE_UNIT)) void askAboutProject(projectRoot);
      return result;
    }),
    resumeSync: inProject(inSyncTurn((projectRoot) => ok(clearObstacles(projectRoot)))),
    resolveComponentConflict: inCloudProject(
      SIGNED_OUT,
      inSyncTurn(async ({ projectRoot, config }, resolution) => {
        await finishCheckout(projectRoot, config);
        return ok(resolveComponentConflict(projectRoot, config, resolution));
      }),
    ),
    openBothVersions: inCloudProject(
      SIGNED_OUT,
      inSyncTurn(async ({ projectRoot, config }, version) => {
        await finishCheckout(projectRoot, config);
        return openBothVersions(projectRoot, config, version);
      }),
    ),
    readUnitFiles: inProject((projectRoot, { name, platform }) => readUnitFiles(projectRoot, name, platform)),
    restoreUnitFiles: inProject(
      inSyncTurn(async (projectRoot, unit) => {
        await restoreUnitFiles(projectRoot, unit);
        return { ok: true };
      }),
    ),
    fetchComponentFiles: inCloudProject(SIGNED_OUT, ({ config }, { manifest }) =>
      fetchComponentFiles(manifest, makeComponentTransport(config)),
    ),
    listRemotePlatforms: inCloudProject(SIGNED_OUT, async (cloud) => describeRemotePlatforms(await onBranch(cloud))),
    retirePlatform: inCloudProject(
      SIGNED_OUT,
      inSyncTurn(async ({ projectRoot, config }, { id }) => {
        const retired = await retireRemotePlatform(config, id);
        (await openSyncIndex(projectRoot)).dropRendering(id);
        return retired;
      }),
    ),
    fetchComponentHistory: inCloudProject(SIGNED_OUT, async (cloud, { name, platform }) => {
      try {
        return await fetchComponentDetail(await onBranch(cloud, platform), name);
      } catch (error) {
        // Only the sentence of a failure crosses the bridge.
        if (!(error instanceof TransportError && error.status === 404)) throw error;
        return { name, version: 0, manifest: {}, specSha: null, history: [] };
      }
    }),
    fetchComponentVersionFiles: inCloudProject(SIGNED_OUT, async (cloud, { name, version, platform }) => {
      const config = await onBranch(cloud, platform);
      const detail = await fetchComponentVersion(config, name, version);
      return { ...detail, files: await fetchComponentFiles(detail.manifest, makeComponentTransport(config)) };
    }),
    revertComponentVersion: inCloudProject(SIGNED_OUT, async (cloud, { name, version, expectedHead, platform }) =>
      revertComponentVersion(await onBranch(cloud, platform), name, version, expectedHead),
    ),
  });

/** What the background pass does. */
function syncing<Reply>(work: (cloud: CloudContext) => Promise<Reply>) {
  return tellingObstacles(inCloudProject(SIGNED_OUT, inSyncTurn(work)));
}

async function onBranch({ projectRoot, config }: CloudContext, platform?: string) {
  const branch = (await openSyncIndex(projectRoot)).currentBranch();
  return { ...config, branch, ...(platform !== undefined && { platform }) };
}
