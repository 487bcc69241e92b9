/*
 * Serves releases: listing them, suggesting the next one, cutting it, and building its packages
 * here or in the cloud. `inCloudProject` gives each handler the project root and the cloud config,
 * and takes the text for users who are signed out. Cutting sends the library to the cloud first
 * and then makes the version. Extras such as counts, targets and hints are caught one by one, so
 * that a failure there doesn't cost the user the main answer.
 */
import { releases } from '../common/contract/releases.ts';
import { DEFAULT_BRANCH } from '../common/sync/branches.ts';
import {
  cutRelease,
  deployRelease,
  getReleaseSuggestion,
  listDeployments,
  listDistributionTargets,
  listReleases,
} from '../lib/cloud/releases.ts';
import { missingImports } from '../lib/components/missing-imports.ts';
import { refreshConsumerGuidanceIfEnabled } from '../lib/guidance/consumer-guidance.ts';
import { distributeRelease } from '../lib/releases/desktop-distribution.ts';
import { packagingProblem } from '../lib/releases/distribution-steps.ts';
import { suggestFirstVersion } from '../lib/releases/first-version.ts';
import { countComponents, countNewest, suggestByComponent } from '../lib/releases/released-components.ts';
import { builtPackages, findReleasedPackages, versionsFor } from '../lib/releases/released-packages.ts';
import { sharedNames } from '../lib/releases/shared-names.ts';
import { sendWholeAgain } from '../lib/sync/before-release.ts';
import { openCopy } from '../lib/sync/copy.ts';
import { releaseBrand, UnsharedBrandError } from '../lib/sync/released-brand.ts';
import { inSyncTurn } from '../lib/sync/sync-turn.ts';
import { inCloudProject } from './in-cloud-project.ts';
import { serve } from './serve.ts';

const SIGNED_OUT = 'Sign in to Corvalen to use releases.';

export const registerReleaseHandlers = () =>
  serve(releases, {
    listReleases: inCloudProject(SIGNED_OUT, async ({ projectRoot, config }) => {
      const releases = await countNewest(projectRoot, config, await listReleases(config));
      // Older servers have no targets.
      const targets = await listDistributionTargets(config).catch(() => []);
      // Without targets there is nothing to match the packages to, so the request is spared.
      const built = targets.length > 0 ? await builtPackages(config).catch(() => []) : [];
      const look = async (target: (typeof targets)[number]) => {
        const installable = versionsFor(target.id, built, releases);
        return { ...target, problem: await packagingProblem(projectRoot, target), installable };
      };
      // Whoever looks at the releases has just made one, or hears of a teammate's.
      void refreshConsumerGuidanceIfEnabled(projectRoot, findReleasedPackages);
      // With targets, each one carries its own problem; the one at the top is only for a project
      // that has none.
      const problem = targets.length > 0 ? null : await packagingProblem(projectRoot, { platform: '' });
      return { releases, targets: await Promise.all(targets.map(look)), problem };
    }),
    getReleaseSuggestion: inCloudProject(SIGNED_OUT, async ({ projectRoot, config }) => {
      const offered = await getReleaseSuggestion(config);
      // Each step falls back to the one before: a failure here leaves the cloud's offer, and a
      // failure in `suggestByComponent` leaves this suggestion.
      const suggestion = await suggestFirstVersion(projectRoot, offered).catch(() => offered);
      // Missing imports are looked for only on the default branch, the one that a release is cut
      // from.
      const isShared = (await openCopy(projectRoot, config)).index.branch === DEFAULT_BRANCH;
      const [named, missing, alike] = await Promise.all([
        suggestByComponent(projectRoot, config, suggestion).catch(() => suggestion),
        isShared ? missingImports(projectRoot).catch(() => []) : [],
        sharedNames(projectRoot, config).catch(() => []),
      ]);
      return {
        ...named,
        ...(missing.length > 0 && { missingImports: missing }),
        ...(alike.length > 0 && { sharedNames: alike }),
      };
    }),
    cutRelease: inCloudProject(SIGNED_OUT, async ({ projectRoot, config }, { version, name, changelog, brand }) => {
      // Any error other than an unshared brand stops the cut before anything is sent.
      if (brand !== undefined) await releaseBrand(projectRoot, config, brand).catch(unlessBuiltHere);
      const shared = () => openCopy(projectRoot, { ...config, branch: DEFAULT_BRANCH });
      // The copy is opened inside the turn, so it shows the state after earlier syncs. It must be
      // done before `cutRelease`, or the version would lack what was sent.
      await inSyncTurn(async () => sendWholeAgain(await shared()))();
      const cut = await cutRelease(config, { version, name, changelog });
      // The version exists by now, so a failed count gives null rather than an error that would
      // invite a second cut.
      const components = await countComponents(projectRoot, cut).catch(() => null);
      // Split off only after the count, which needs the whole release.
      const { manifest: _, ...release } = cut;
      return { release: { ...release, components } };
    }),
    distributeRelease: inCloudProject(SIGNED_OUT, ({ projectRoot, config }, request) =>
      distributeRelease(projectRoot, config, request),
    ),
    deployRelease: inCloudProject(SIGNED_OUT, async ({ projectRoot, config }, request) => {
      const { version, targetIds, storybook, brand } = request;
      // Not softened as in `cutRelease`: an unshared brand ends the deployment here.
      if (brand !== undefined) await releaseBrand(projectRoot, config, brand);
      return deployRelease(config, version, targetIds, storybook);
    }),
    listDeployments: inCloudProject(SIGNED_OUT, ({ config }) => listDeployments(config)),
  });

/** A version holds all brands, and can't be built here before it is published. */
function unlessBuiltHere(error: unknown): void {
  if (!(error instanceof UnsharedBrandError)) throw error;
}
