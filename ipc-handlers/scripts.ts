import { scripts } from '../common/contract/scripts.ts';
import { getActivePlatformContext } from '../lib/layout/platform-context.ts';
import { requireApproval } from '../lib/permissions/approved-commands.ts';
import { platformCommands } from '../lib/permissions/project-commands.ts';
import { declaredScripts, runScript } from '../lib/process/run-script.ts';
import { stoppable, stopWork } from '../lib/process/stoppable.ts';
import { inProject, serve } from './serve.ts';

export const registerScriptHandlers = () =>
  serve(scripts, {
    listScripts: inProject(async (projectRoot) => {
      const { conventions } = await getActivePlatformContext(projectRoot);
      return { scripts: declaredScripts(conventions) };
    }),
    runScript: inProject(async (projectRoot, request) => {
      const { id, conventions } = await getActivePlatformContext(projectRoot);
      const context = { projectRoot, scripts: declaredScripts(conventions) };
      const commands = request.id ? platformCommands(projectRoot, id, conventions, `scripts.${request.id}`) : [];
      return stoppable(request.stopAs, async (signal) => {
        if (!request.isAllowed) await requireApproval(projectRoot, commands, signal);
        return runScript(request, context, signal);
      });
    }),
    stopCommand: ({ stopAs }) => {
      stopWork(stopAs);
      return { ok: true };
    },
  });
