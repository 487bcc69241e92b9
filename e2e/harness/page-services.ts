/*
 * Connects the interface's client functions to the real service handlers inside one Node process.
 * A call goes by its operation's name through `invoke`, which looks the handler up in a map and
 * copies what passes in both directions. `openInPage` prepares a home folder and a project first,
 * while `serveInPage` expects both to exist.
 */
import { registerBranchHandlers } from '../../ipc-handlers/branches.ts';
import { registerBrandHandlers } from '../../ipc-handlers/brands.ts';
import { registerChangeRequestHandlers } from '../../ipc-handlers/change-requests.ts';
import { registerComponentHandlers } from '../../ipc-handlers/components.ts';
import { registerGitHandlers } from '../../ipc-handlers/git.ts';
import { registerGuidanceHandlers } from '../../ipc-handlers/guidance.ts';
import { registerPlatformHandlers } from '../../ipc-handlers/platforms.ts';
import { registerPluginHandlers } from '../../ipc-handlers/plugins.ts';
import { registerFileHandlers } from '../../ipc-handlers/project-files.ts';
import { registerScriptHandlers } from '../../ipc-handlers/scripts.ts';
import type { Desktop } from '../../ipc-handlers/serve.ts';
import { registerComponentSyncHandlers } from '../../ipc-handlers/sync.ts';
import { registerTokenHandlers } from '../../ipc-handlers/tokens.ts';
import { askUserWith } from '../../lib/permissions/permission.ts';
import { writeSettings } from '../../lib/settings/settings-store.ts';
import { standInDesktop } from '../../ui/bridge/stand-in-desktop.ts';
import { freshHome, freshProject, type Project } from './project.ts';

/**
 * Opens a project for the interface's code in a plain Node test: its client functions reach the real services, with no
 * window in between, until the test ends. The user allows the project's commands.
 */
export async function openInPage(files: Record<string, string | object> = {}): Promise<Project> {
  // The home folder has to be fresh before `serveInPage` writes settings, so that they land in the
  // test's own.
  await freshHome();
  const project = await freshProject({
    'platforms/platforms.json': { active: 'react', platforms: ['react'] },
    'platforms/react/platform.yml': 'name: React\n',
    ...files,
  });
  await serveInPage(project.root);
  return project;
}

/** For a project that is there already, with a home folder of the test's own. */
export async function serveInPage(projectRoot: string): Promise<void> {
  await writeSettings({ projectRoot });
  // Each question for permission is answered with yes, without a dialog.
  askUserWith(async () => true);
  // Messages to the window are dropped, and the shell has no functions. A handler that calls one
  // of the shell's fails here.
  const desktop = { shell: {}, window: { send: () => {} } } as unknown as Desktop;
  // A service can be reached only if its family is registered here. Calls to others end in the
  // error below.
  const services = [
    registerComponentHandlers,
    registerTokenHandlers,
    registerBrandHandlers,
    registerFileHandlers,
    registerScriptHandlers,
    registerPlatformHandlers,
    registerGitHandlers,
    registerPluginHandlers,
    registerGuidanceHandlers,
    registerComponentSyncHandlers,
    registerBranchHandlers,
    registerChangeRequestHandlers,
  ].flatMap((register) => register(desktop));
  // Operations are found by name alone, so a later one of the same name would replace the earlier.
  const handlers = new Map(services.map(({ operation, handler }) => [operation.name, handler]));
  const invoke = async (name: string, ...call: unknown[]) => {
    const handler = handlers.get(name);
    if (!handler) throw new Error(`No service answers ${name}.`);
    // Arguments and answers are copied, as they are between real processes. Neither side can
    // change the other's objects, and something that can't be cloned, such as a function, fails
    // here too.
    return structuredClone(await handler(...structuredClone(call)));
  };
  standInDesktop({}, { invoke });
}
