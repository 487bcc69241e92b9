/*
 * Runs the project's scripts and commands once the user has agreed to them, and tells the window
 * whether programs still wait for that answer. `askAboutPrograms` puts the question and, after a
 * yes, starts the work that was held back. `runScript` passes the permission checks before it
 * starts anything, and `stopCommand` ends a run by the `stopAs` it was started with.
 */
import { resolve } from 'node:path';
import { type ScriptRequest, scripts } from '../common/contract/scripts.ts';
import { commandLine } from '../common/project/project-commands.ts';
import { startStorybookForActiveProject } from '../lib/canvas/active-storybook.ts';
import { isInCloud } from '../lib/layout/corvalen-config.ts';
import { getActivePlatformContext } from '../lib/layout/platform-context.ts';
import { dependencyInstaller } from '../lib/library/dependency-installer.ts';
import { noteCommandOfAgent } from '../lib/permissions/agent-files.ts';
import {
  doProgramsWait,
  forgetRefusals,
  mayRunPrograms,
  requireApproval,
  requirePrograms,
} from '../lib/permissions/approved-commands.ts';
import { agentFilesOfCommand } from '../lib/permissions/node-files.ts';
import { platformCommands } from '../lib/permissions/project-commands.ts';
import { declaredScripts, runScript } from '../lib/process/run-script.ts';
import { stoppable, stopWork } from '../lib/process/stoppable.ts';
import { rebuildTokensAllPlatforms } from '../lib/tokens/token-build.ts';
import { inProject, serve } from './serve.ts';

export const registerScriptHandlers = () =>
  serve(scripts, {
    getProgramsState: inProject(async (projectRoot) => ({ areWaiting: await doProgramsWait(projectRoot) })),
    askAboutPrograms: inProject(async (projectRoot) => {
      // An earlier refusal would otherwise answer in the user's place.
      await forgetRefusals(projectRoot);
      const mayRun = await mayRunPrograms(projectRoot);
      // Not awaited, as the reply shouldn't wait for installs and token builds.
      if (mayRun) void beginWhatWaited(projectRoot);
      return { areWaiting: !mayRun };
    }),
    listScripts: inProject(async (projectRoot) => {
      const { conventions } = await getActivePlatformContext(projectRoot);
      return { scripts: declaredScripts(conventions) };
    }),
    runScript: inProject(async (projectRoot, request) => {
      const { id, conventions } = await getActivePlatformContext(projectRoot);
      const context = { projectRoot, scripts: declaredScripts(conventions) };
      // A request with the id `build` looks up `scripts.build`. Without an id it is a free
      // command, and there are no declared ones to approve.
      const commands = request.id ? platformCommands(projectRoot, id, conventions, `scripts.${request.id}`) : [];
      // The checks run inside `stoppable` too, so a stop also reaches a run that still waits for
      // its answer.
      return stoppable(request.stopAs, async (signal) => {
        await requirePrograms(projectRoot, signal);
        if (!request.isAllowed) {
          await requireApproval(projectRoot, commands, signal);
          // Reached only after the approval, so a refused command isn't noted.
          if (!request.id) noteCommandOfAgent(projectRoot, commandOf(projectRoot, request));
        }
        return runScript(request, context, signal);
      });
    }),
    filesOfCommand: inProject(async (projectRoot, request) => ({
      files: await agentFilesOfCommand(projectRoot, commandOf(projectRoot, request)),
    })),
    stopCommand: ({ stopAs }) => {
      stopWork(stopAs);
      return { ok: true };
    },
  });

/** The canvas starts by itself where it is shown. */
async function beginWhatWaited(projectRoot: string): Promise<void> {
  if (isInCloud(projectRoot)) {
    // Teammates may have changed the packages meanwhile.
    dependencyInstaller.schedule((await getActivePlatformContext(projectRoot)).dsLibDir);
  }
  // A failed token build must not keep Storybook from starting.
  await rebuildTokensAllPlatforms(projectRoot).catch(() => {});
  await startStorybookForActiveProject();
}

/**
 * Used for both noting a command and listing its files, so the two agree on line and folder. With
 * the root `/work/ds`, a `cwd` of `apps/docs` gives `/work/ds/apps/docs`, and none gives the root.
 */
const commandOf = (projectRoot: string, { command = '', args, cwd = '' }: ScriptRequest) => ({
  line: commandLine(command, args),
  cwd: resolve(projectRoot, cwd),
});
