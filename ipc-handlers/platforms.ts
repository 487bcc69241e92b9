import { platforms } from '../common/contract/platforms.ts';
import { isValidCustomElementPrefix } from '../common/custom-element-prefix.ts';
import { startStorybookForActiveProject } from '../lib/canvas/active-storybook.ts';
import { getActivePlatformContext } from '../lib/layout/platform-context.ts';
import { startPlatformJob } from '../lib/platforms/platform-job.ts';
import {
  listPlatforms,
  requirePlatformId,
  setEnabledPlatforms,
  switchPlatform,
} from '../lib/platforms/platform-operations.ts';
import { scaffoldPlatform } from '../lib/platforms/scaffold-platform.ts';
import { getProjectRoot } from '../lib/settings/settings-store.ts';
import { type Desktop, serve } from './serve.ts';

export const registerPlatformHandlers = ({ window }: Desktop) =>
  serve(platforms, {
    listPlatforms: async () => listPlatforms(await getProjectRoot()),
    setEnabledPlatforms: async (request) => setEnabledPlatforms(await getProjectRoot(), request?.ids),
    switchPlatform: async (request) => {
      await switchPlatform(await getProjectRoot(), request?.id, startStorybookForActiveProject);
      return { ok: true };
    },
    createPlatform: (request) => {
      const id = requirePlatformId(request?.id);
      const prefix = request.customElementPrefix;
      if (prefix && !isValidCustomElementPrefix(prefix)) {
        throw new Error(
          'Invalid custom element prefix — use lowercase letters, digits and hyphens, starting with a letter',
        );
      }
      const job = startPlatformJob(id, window, async (job) => {
        await scaffoldPlatform(job, id, await getProjectRoot(), prefix);
        void startStorybookForActiveProject();
        return `Platform ${id} created`;
      });
      return { ok: true, jobId: job.id };
    },
    getPlatformConventions: async () => {
      const { id, conventionsRaw } = await getActivePlatformContext(await getProjectRoot());
      return { id, yaml: conventionsRaw };
    },
  });
