import { scripts } from '../common/contract/scripts.ts';
import { getActivePlatformContext } from '../lib/layout/platform-context.ts';
import { declaredScripts, runScript, type ScriptContext } from '../lib/process/run-script.ts';
import { getProjectRoot } from '../lib/settings/settings-store.ts';
import { serve } from './serve.ts';

export const registerScriptHandlers = () =>
  serve(scripts, {
    listScripts: async () => ({ scripts: (await activeScripts()).scripts }),
    runScript: async (request) => {
      if (typeof request?.id !== 'string' && typeof request?.command !== 'string') {
        throw new Error('run-script requires `id` or `command`');
      }
      return runScript(request, await activeScripts());
    },
  });

async function activeScripts(): Promise<ScriptContext> {
  const projectRoot = await getProjectRoot();
  const { conventions } = await getActivePlatformContext(projectRoot);
  return { projectRoot, scripts: declaredScripts(conventions) };
}
