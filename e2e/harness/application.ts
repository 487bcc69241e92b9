import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, inject, onTestFinished, vi } from 'vitest';
import type { Settings } from '../../common/account/settings.ts';
import type { DesktopShell } from '../../common/desktop/desktop-shell.ts';
import { openDesktopShell, pageOf } from '../../desktop/shell.ts';
import { APPLICATION_ROOT, applicationFolders } from '../../main/folders.ts';
import { type Application, startApplication } from '../../main/start.ts';
import type {} from '../../ui/bridge/shell.ts';
import { TOUR_SEEN_KEY, TOUR_SEEN_VERSION } from '../../ui/workspace/tour.ts';
import { freshHome } from './project.ts';

export interface RunningApplication extends Application {
  page: Page;
  home: string;
}

/** A home folder of the test's own, with the settings of an earlier start or the text of their file. Answers its path. */
export async function homeWith(settings?: Settings | string): Promise<string> {
  return (await freshHome(settings ? { '.loom-desk/settings.json': settings } : {})).root;
}

/** On the browser at an endpoint, or with one of its own. */
export function openShell(browser?: string): Promise<DesktopShell> {
  return openDesktopShell({
    name: 'Corvalen',
    version: '0.0.0-test',
    isPackaged: false,
    interfaceFolder: join(APPLICATION_ROOT, 'dist'),
    folders: applicationFolders(),
    browser,
  });
}

/**
 * The whole application on the run's shared browser, ended with the test. A failed test keeps a screenshot. The tour,
 * which would lie over the studio, starts only if it is asked for.
 */
export async function startForTest(
  settings?: Settings | string,
  { withTour = false } = {},
): Promise<RunningApplication> {
  const home = await homeWith(settings);
  const portsBefore = openPorts();
  const shell = await openShell(inject('browserEndpoint'));
  const createWindow: DesktopShell['createWindow'] = async (options) => {
    const window = await shell.createWindow(options);
    if (!withTour) await pageOf(window).addInitScript(rememberTour, [TOUR_SEEN_KEY, TOUR_SEEN_VERSION] as const);
    return window;
  };
  const application = await startApplication({ ...shell, createWindow }, { minimumSplash: 0 });
  const page = pageOf(application.window);
  // Several applications, with their servers and builds, share the machine.
  page.setDefaultTimeout(90_000);
  onTestFinished(async ({ task }) => {
    if (task.result?.state === 'fail') {
      const file = join(APPLICATION_ROOT, 'test-results', `${task.name.replace(/[^\w-]+/g, '-').slice(0, 80)}.png`);
      await page.screenshot({ path: file }).catch(() => {});
    }
    await application.quit();
    await vi.waitFor(() => expect(openPorts(), 'ports open after quitting').toBeLessThanOrEqual(portsBefore));
  });
  await page.waitForURL('**/index.html*');
  return { ...application, page, home };
}

function openPorts(): number {
  return process.getActiveResourcesInfo().filter((kind) => kind === 'TCPServerWrap').length;
}

function rememberTour([key, version]: readonly [string, number]): void {
  if (window.location.pathname.endsWith('/index.html')) window.localStorage.setItem(key, String(version));
}
