import { scripts } from '../common/contract/scripts.ts';
import { getActivePlatformContext } from '../lib/layout/platform-context.ts';
import { declaredScripts, runScript, type ScriptContext } from '../lib/process/run-script.ts';
import { inProject, serve } from './serve.ts';

export const registerScriptHandlers = () =>
  serve(scripts, {
    listScripts: inProject(async (projectRoot) => ({ scripts: (await activeScripts(projectRoot)).scripts })),
    runScript: inProject(async (projectRoot, request) => runScript(request, await activeScripts(projectRoot))),
  });

async function activeScripts(projectRoot: string): Promise<ScriptContext> {
  const { conventions } = await getActivePlatformContext(projectRoot);
  return { projectRoot, scripts: declaredScripts(conventions) };
}
