import { join } from 'node:path';
import { ALLOWED_CHANNELS } from '../common/contract/contract.ts';
import type { BridgeEndpoint, DesktopShell, ShellWindow } from '../common/desktop/desktop-shell.ts';
import { failureText } from '../common/text/failure-text.ts';
import { filledText } from '../common/text/filled-text.ts';
import { askAboutCloudProjects } from '../ipc-handlers/cloud-project-question.ts';
import { askOverWindow } from '../ipc-handlers/permission-question.ts';
import type { Desktop } from '../ipc-handlers/serve.ts';
import { mayStopAgent } from '../ipc-handlers/stop-question.ts';
import { startStorybookForActiveProject } from '../lib/canvas/active-storybook.ts';
import { askAboutCloudProjectsWith } from '../lib/cloud/folder-project.ts';
import { captureRendererCrash } from '../lib/diagnostics/crash-reporting.ts';
import { setUpDiagnostics, trackProductEvent } from '../lib/diagnostics/product-metrics.ts';
import { askAboutProject } from '../lib/permissions/approved-commands.ts';
import { askUserWith } from '../lib/permissions/permission.ts';
import { initializePlugins } from '../lib/plugins/installed-plugins.ts';
import { initializeSkills } from '../lib/plugins/installed-skills.ts';
import { followProxyOf } from '../lib/process/network.ts';
import { getBundledEnv, setResourcesFolder, setUseSystemNode } from '../lib/process/node-paths.ts';
import { closeAtQuit, closeEverything } from '../lib/process/quitting.ts';
import { readSettings, setAsideBrokenSettings } from '../lib/settings/settings-store.ts';
import { checkForUpdatesOnStartup, setUpUpdater, updateSource } from '../lib/updates/application-updater.ts';
import { buildAppMenu } from './app-menu.ts';
import { bridgeEndpoint } from './bridge-endpoint.ts';
import { APPLICATION_ROOT } from './folders.ts';
import { writeMenuEntry } from './menu-entry.ts';
import { serviceFamilies } from './service-families.ts';
import { createMainWindow, createSplashWindow, MIN_SPLASH_MS, revealAfterSplash } from './windows.ts';

export interface Application {
  window: ShellWindow;
  /** Ends everything that the application started. Safe to call twice. */
  quit(): Promise<void>;
}

export async function startApplication(
  shell: DesktopShell,
  { minimumSplash = MIN_SPLASH_MS } = {},
): Promise<Application> {
  closeAtQuit(() => shell.close());
  // Before all else, so that the first failure is already treated as the user chose.
  await setUpDiagnostics(shell.folders.userData, shell);
  setResourcesFolder(shell.folders.resources);
  await setUpUpdater(shell, APPLICATION_ROOT);
  const { promise: revealed, resolve: reveal } = Promise.withResolvers<ShellWindow>();
  await setAsideBrokenSettings(async (copy) => tellOfBrokenSettings(shell, await revealed, copy)).catch(() => {});
  const settings = await readSettings();
  buildAppMenu(shell);
  const splash = await createSplashWindow(shell);
  // After the splash, since it may capture the login shell's environment, which can take seconds.
  if (settings.useSystemNode === true) setUseSystemNode(true);

  // The services need the window that they report to, and the window needs the services' endpoint.
  let services: BridgeEndpoint | null = null;
  const window = await createMainWindow(shell, {
    allowed: ALLOWED_CHANNELS,
    invoke: async (name, argumentList) => services?.invoke(name, argumentList),
  });
  void revealAfterSplash(window, splash, minimumSplash).then(() => reveal(window));
  services = bridgeEndpoint(
    ALLOWED_CHANNELS,
    serviceFamilies.flatMap((register) => register({ shell, window })),
  );
  window.onPageProcessGone((reason) => {
    void captureRendererCrash(reason);
    trackProductEvent('app_crashed');
  });
  askBeforeClosing({ shell, window });
  void window.load(`${shell.origin}/index.html`);
  // Before that a question would have a window of its own, which the main window then covers.
  const onceRevealed =
    <Question extends unknown[]>(ask: (...question: Question) => Promise<boolean>) =>
    async (...question: Question) => {
      await revealed;
      return ask(...question);
    };
  askUserWith(onceRevealed(askOverWindow({ shell, window })));
  askAboutCloudProjectsWith(onceRevealed(askAboutCloudProjects({ shell, window })));
  const openProject = filledText(settings.projectRoot);
  if (openProject) void askAboutProject(openProject);
  void startStorybookForActiveProject();
  initializePlugins().catch((error) => console.error('[plugins] initialization failed:', error));
  initializeSkills().catch((error) => console.error('[skills] initialization failed:', error));
  // A desktop starts its applications without what the login shell knows, the company's proxy too. It may take a while
  // to say, which the splash covers.
  if (shell.isPackaged) followProxyOf(getBundledEnv());
  checkForUpdatesOnStartup();
  if (process.platform === 'linux') void keepMenuEntry(shell);

  let quitting: Promise<void> | null = null;
  const quit = () => {
    quitting ??= closeEverything();
    return quitting;
  };
  return { window, quit };
}

function askBeforeClosing(desktop: Desktop): void {
  const { window } = desktop;
  let isAsking = false;
  window.onObjection(async () => {
    if (isAsking) return;
    isAsking = true;
    const mayClose = await mayStopAgent(desktop);
    isAsking = false;
    if (mayClose) await window.close();
  });
}

async function keepMenuEntry({ folders }: DesktopShell): Promise<void> {
  const installation = updateSource()?.folder;
  if (!installation) return;
  const icons = [join(installation, 'corvalen.png'), join(APPLICATION_ROOT, 'build-assets', 'icon.png')];
  await writeMenuEntry(folders.home, join(installation, 'corvalen'), icons).catch((error) =>
    console.error('[menu entry]', failureText(error)),
  );
}

function tellOfBrokenSettings(shell: DesktopShell, window: ShellWindow, copy: string): void {
  if (window.isClosed) return;
  const message = `The settings file could not be read, so Corvalen goes on with new settings and keeps the old file as ${copy}.`;
  void shell.showMessageBox({ kind: 'warning', title: 'New settings', message }, window);
}
