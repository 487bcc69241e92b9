/*
 * Binds the platform operations of the contract to the functions that carry them out. Every
 * handler is wrapped in `inProject` or `changingProject`, which hand it the project root. Creating
 * a platform only starts a job and answers with its id, while the slow work goes on behind the
 * reply. Switching, creating and adopting each lead to a Storybook start for the active project.
 */
import { platforms } from '../common/contract/platforms.ts';
import { startStorybookForActiveProject } from '../lib/canvas/active-storybook.ts';
import { storybookServer } from '../lib/canvas/storybook-server.ts';
import { refreshConsumerGuidanceIfEnabled } from '../lib/guidance/consumer-guidance.ts';
import { isInCloud } from '../lib/layout/corvalen-config.ts';
import { getActivePlatformContext } from '../lib/layout/platform-context.ts';
import { forgetRefusals, requirePrograms } from '../lib/permissions/approved-commands.ts';
import { startPlatformJob } from '../lib/platforms/platform-job.ts';
import { listPlatforms, setEnabledPlatforms, switchPlatform } from '../lib/platforms/platform-operations.ts';
import { scaffoldPlatform } from '../lib/platforms/scaffold-platform.ts';
import { adoptLibrary, findLibrary } from '../lib/projects/found-library.ts';
import { changingProject, type Desktop, inProject, ok, serve } from './serve.ts';

export const registerPlatformHandlers = ({ window }: Desktop) =>
  serve(platforms, {
    listPlatforms: inProject(listPlatforms),
    setEnabledPlatforms: inProject((projectRoot, { ids }) => setEnabledPlatforms(projectRoot, ids)),
    switchPlatform: changingProject((projectRoot, { id }) =>
      ok(switchPlatform(projectRoot, id, startStorybookForActiveProject)),
    ),
    createPlatform: inProject((projectRoot, { id, customElementPrefix }) => {
      // Nothing here waits for the callback, so the caller holds the job id while the scaffold
      // still runs.
      const job = startPlatformJob(id, window, async (job) => {
        // Comes before `requirePrograms`, so that a refusal given earlier no longer counts there.
        // If that call rejects, nothing is scaffolded.
        await forgetRefusals(projectRoot);
        await requirePrograms(projectRoot);
        await scaffoldPlatform(job, id, projectRoot, customElementPrefix);
        await refreshConsumerGuidanceIfEnabled(projectRoot);
        // Not awaited: the job ends without waiting for Storybook.
        void startStorybookForActiveProject();
        return `Platform ${id} created`;
      });
      return { ok: true, jobId: job.id };
    }),
    findLibrary: inProject((projectRoot, { id, componentsFolder }) => findLibrary(projectRoot, id, componentsFolder)),
    adoptLibrary: changingProject((projectRoot, { id, componentsFolder }) => {
      // Kept as a promise because it is used twice, for the restart and for the reply.
      const adopted = adoptLibrary(projectRoot, id, componentsFolder);
      // A Storybook that runs already would go on showing the former library.
      void adopted.then(
        () => storybookServer.stop().then(startStorybookForActiveProject),
        () => {},
      );
      // The reply doesn't wait for the restart.
      return ok(adopted);
    }),
    getPlatformConventions: inProject(async (projectRoot) => {
      const { id, conventionsRaw, conventionsProblem } = await getActivePlatformContext(projectRoot);
      return {
        id,
        yaml: conventionsRaw,
        ...(conventionsProblem !== null && { problem: conventionsProblem }),
        ...(isInCloud(projectRoot) && { isInCloud: true as const }),
      };
    }),
  });
