/*
 * Checks two services of the desktop bridge from inside the page: usage events, which wait in a
 * file until they are sent, and the observation of a Storybook preview. The first test agrees to
 * usage events, crashes the page and reads the queue from the disk. The others serve small pages
 * over HTTP, put them into an iframe where needed and compare the outcome that observePreview
 * reports.
 */
import { readFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { applicationFolders } from '../main/folders.ts';
import { takeUsageEvents, usageEvents } from '../stand-ins/diagnostics.ts';
import { StandInServer } from '../stand-ins/stand-in-server.ts';
import { type RunningApplication, startForTest } from './harness/application.ts';

/**
 * evaluate() hands over a single argument, so name and arguments travel as one array and are
 * spread again in the page.
 */
const invoke = ({ page }: RunningApplication, name: string, ...rest: unknown[]) =>
  page.evaluate(([name, ...rest]) => window.loomDesk?.invoke(name as string, ...rest), [name, ...rest] as const);

test('the first agreement sends the events of the session, and a crash of the page is recorded', async () => {
  const server = await takeUsageEvents(new StandInServer()).start();
  onTestFinished(() => server.stop());
  const application = await startForTest({ controlPlaneUrl: server.address });
  expect(await invoke(application, 'getDiagnosticsPreferences')).toMatchObject({ chosen: false, queued: 0 });

  await invoke(application, 'configureDiagnostics', { usageEnabled: true, errorsEnabled: false });
  await vi.waitFor(() => expect(usageEvents(server).map(({ name }) => name)).toEqual(['first_launch', 'app_opened']));
  await invoke(application, 'trackUsageEvent', 'project_imported', { workflow: 'import' });
  const session = await application.page.context().newCDPSession(application.page);
  // Not awaited, since the crash may take the answer with it; the empty catch keeps a rejection
  // from failing the run.
  void session.send('Page.crash').catch(() => {});
  await vi.waitFor(async () => {
    const { queue } = JSON.parse(await readFile(join(applicationFolders().userData, 'beta-metrics.json'), 'utf8'));
    // toMatchObject compares arrays at their full length. Exactly these two may be queued, so the
    // two events sent before must have left the file.
    expect(queue).toMatchObject([{ name: 'project_imported', workflow: 'import' }, { name: 'app_crashed' }]);
  });
});

/** A page as Storybook serves it: its body's class and contents change with the test. */
async function storybook(body: string): Promise<string> {
  // Every path gets the same body, so the iframe's /iframe.html?id=a needs no route of its own.
  const server = createServer((_, response) => response.setHeader('content-type', 'text/html').end(body));
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => {
    // close() alone would wait for connections that are still open.
    server.closeAllConnections();
    server.close();
  });
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

test.each([
  ['ready', '<body class="sb-show-main"><div id="storybook-root"><button></button></div>'],
  ['ready', '<body class="sb-show-main"><div class="docs-story"><div id="story--a"><i></i></div></div>'],
  ['failed', '<body class="sb-show-errordisplay"><div id="storybook-root"><button></button></div>'],
])('a preview is %s when it shows %s', async (outcome, body) => {
  const application = await startForTest();
  const address = await storybook(body);
  await application.page.evaluate((url) => {
    const frame = document.createElement('iframe');
    frame.src = `${url}/iframe.html?id=a`;
    document.body.append(frame);
  }, address);
  expect(await invoke(application, 'observePreview', address)).toBe(outcome);
});

test('only the newest observation of a local preview goes on', async () => {
  const application = await startForTest();
  // One address each for another host than this machine, for https, for text that is no URL, and
  // for no address at all.
  for (const address of ['http://192.168.1.5:6006', 'https://localhost:6006', 'storybook', null]) {
    expect(await invoke(application, 'observePreview', address)).toBe('unavailable');
  }
  // The root has no child, so the observation stays open long enough to be replaced.
  const empty = await storybook('<body class="sb-show-main"><div id="storybook-root"></div>');
  const first = invoke(application, 'observePreview', empty);
  // Gives the first call time to arrive before the second one follows.
  await application.page.waitForTimeout(50);
  // Nobody waits for this one, and it may still be open when the application closes.
  void invoke(application, 'observePreview', empty).catch(() => {});
  expect(await first).toBe('cancelled');
});
