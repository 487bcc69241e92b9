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
import { heedFolders } from '../lib/permissions/known-folders.ts';
import { askUserWith } from '../lib/permissions/permission.ts';
import { initializePlugins } from '../lib/plugins/installed-plugins.ts';
import { initializeSkills } from '../lib/plugins/installed-skills.ts';
import { followProxyOf } from '../lib/process/network.ts';
import { getBundledEnv, setResourcesFolder, setUseSystemNode } from '../lib/process/node-paths.ts';
import { closeAtQuit, closeEverything } from '../lib/process/quitting.ts';
import { readSettings, setAsideBrokenSettings } from '../lib/settings/settings-store.ts';
import { checkForUpdatesOnStartup, setUpUpdater, updateSource } from '../lib/updates/application-updater.ts';
import { Installation } from '../lib/updates/installation.ts';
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

/** The files of the interface are missing or damaged, or this browser can't run them. */
export class BrokenInterface extends Error {}

/** Fails with `BrokenInterface` only where an update can still give way to the version before. */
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
  await heedFolders();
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
  const loaded = window.load(`${shell.origin}/index.html`);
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
  await keepUpdate(shell, window, loaded);

  let quitting: Promise<void> | null = null;
  const quit = () => {
    quitting ??= closeEverything();
    return quitting;
  };
  return { window, quit };
}

/** The promise comes from the page's first script. Where that is missing or fails itself, there is none. */
const SCREENS_LOADED = `new Promise((resolve) => {
  if (document.readyState === 'complete') resolve();
  else addEventListener('load', resolve);
}).then(() => screensLoaded).then(() => true, () => false)`;

/** An update stays once its interface is loaded, however long that takes. Only what its own page says counts against it. */
async function keepUpdate(
  { origin, version }: DesktopShell,
  window: ShellWindow,
  loaded: Promise<void>,
): Promise<void> {
  const installation = Installation.around(APPLICATION_ROOT);
  if (!installation?.isOnTrial(version)) return;
  await loaded;
  const page = window.frames().find(({ url }) => url.startsWith(origin));
  // No answer comes from a page that was never reached, or was closed or reloaded meanwhile.
  const isUp = await page?.evaluate<boolean>(SCREENS_LOADED).catch(() => null);
  if (isUp === false) throw new BrokenInterface('The interface could not be loaded.');
  // Who may not write there leaves it to the administrator.
  if (isUp) await installation.keep(version).catch(() => {});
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
