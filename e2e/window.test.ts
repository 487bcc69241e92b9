/*
 * Runs the real application, or its shell alone, on a virtual X desktop and judges it from
 * outside: by its windows and their pixels, its exit code, its output and the processes it leaves.
 * The tests get a VirtualDesktop first and are skipped where there is none. start launches
 * main.mjs as a child process and follows its descendants, and endsCleanly waits for all of them
 * to go. shellOn opens the shell inside the test process instead, for tests that call its methods
 * directly.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { cpSync, existsSync, globSync, mkdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { setImmediate } from 'node:timers/promises';
import { PNG } from 'pngjs';
import { expect, onTestFinished, test, vi } from 'vitest';
import { browserOrExplain } from '../desktop/find-browser.ts';
import { pageOf } from '../desktop/shell.ts';
import { Installation } from '../lib/updates/installation.ts';
import { APPLICATION_ROOT } from '../main/folders.ts';
import { homeWith, openShell } from './harness/application.ts';
import { Descendants, nameOf } from './harness/processes.ts';
import { VirtualDesktop } from './harness/virtual-desktop.ts';

const NO_DESKTOP = 'Real windows need Xvfb, openbox and xwininfo.';

/** As a terminal starts it: in a process group of its own, which Ctrl+C reaches as a whole. */
function start(home: string, desktop: VirtualDesktop, settings: NodeJS.ProcessEnv, root = APPLICATION_ROOT) {
  // Left in place, this variable could lead programs to settings outside of the home that the test
  // has prepared. Without it they fall back to a folder below HOME.
  const { XDG_CONFIG_HOME: _, ...env } = process.env;
  const application = spawn(process.execPath, [join(root, 'main', 'main.mjs')], {
    env: { ...env, HOME: home, DISPLAY: desktop.display, ...settings },
    detached: true,
  });
  const first = [nameOf(application)];
  const started = new Descendants(() => first);
  // For a test that fails halfway; an application that has already ended is not affected.
  onTestFinished(() => {
    started.forget();
    application.kill('SIGKILL');
  });
  // Both streams end up in one text, so an empty output means that neither errors nor messages
  // were written.
  let output = '';
  for (const stream of [application.stdout, application.stderr]) stream.on('data', (text) => (output += text));
  // On a busy machine the browser takes long enough for a word about it.
  return { application, started, output: () => output.replace(/^Waiting for .+\n/m, '') };
}

/**
 * To be called right after the signal, since an exit that happened earlier would be waited for in
 * vain. The pair [0, null] means that the process ended by itself with code 0 and was not killed
 * by the signal. Its descendants may take a moment longer.
 */
async function endsCleanly(application: ChildProcess, started: Descendants): Promise<void> {
  expect(await once(application, 'exit')).toEqual([0, null]);
  await vi.waitFor(() => expect(started.running()).toEqual([]));
}

/** The shell alone, in this process. */
async function shellOn(desktop: VirtualDesktop) {
  // Has to come before openShell: the shell shares the environment of this process, so DISPLAY
  // can't be given to it alone.
  vi.stubEnv('DISPLAY', desktop.display);
  onTestFinished(() => void vi.unstubAllEnvs());
  await homeWith();
  return openShell();
}

/** Answers what is asked of a proxy, by whichever program. */
async function watchedNetwork(): Promise<{ settings: NodeJS.ProcessEnv; asked: Set<string> }> {
  const asked = new Set<string>();
  // Plain HTTP reaches a proxy with the full address in the request, so the host can be read from
  // it. The 502 keeps anything from being passed on.
  const proxy = createServer((request, response) => {
    asked.add(new URL(request.url as string).hostname);
    response.writeHead(502).end();
  });
  // HTTPS announces itself with CONNECT and "host:443" instead; the port is cut off so that both
  // ways note the bare host.
  proxy.on('connect', ({ url }, socket) => {
    asked.add(String(url).replace(/:443$/, ''));
    // A client may hang up first, and a socket error without a listener would bring down the test
    // process.
    socket.on('error', () => {}).end('HTTP/1.1 502 Bad Gateway\r\n\r\n');
  });
  // Port 0 lets the system pick a free one, which is known only once the server listens.
  await once(proxy.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => void proxy.close());
  const address = `http://127.0.0.1:${(proxy.address() as AddressInfo).port}`;
  return { asked, settings: { http_proxy: address, https_proxy: address } };
}

test('the application shows the splash, then its window, and leaves nothing running when it is ended', async ({
  skip,
}) => {
  const desktop = await VirtualDesktop.start();
  if (!desktop) return skip(NO_DESKTOP);
  // The system's Node.js is looked for with the PATH of the login shell, which can take long to answer.
  const home = await homeWith({ useSystemNode: true });
  const [loginShell, asked] = [join(home, 'shell'), join(home, 'asked')];
  // Stands in for a slow login shell: it answers after three seconds, and leaves a file that tells
  // when it did.
  writeFileSync(loginShell, `#!/bin/sh\nsleep 3; touch '${asked}'; env -0\n`, { mode: 0o755 });
  const network = await watchedNetwork();
  const { application, started, output } = start(home, desktop, { SHELL: loginShell, ...network.settings });

  const splash = { size: '420x300', isShown: true };
  const main = { size: '1400x900', isShown: true };
  const look = () => [desktop.window('Corvalen — Design System'), desktop.window('Corvalen')];
  await vi.waitFor(() => expect(look()[1]).toEqual(splash), 20_000);
  // The splash is there although the shell has not answered yet, so it doesn't wait for the
  // search.
  expect(existsSync(asked)).toBe(false);
  const seen: string[] = [];
  // Every attempt records what both windows look like. At the usual 50 ms between attempts, fewer
  // than eight common sightings mean that the splash outlasts the main window's arrival by roughly
  // 400 ms, plus the time the looks take.
  await vi.waitFor(() => {
    seen.push(JSON.stringify(look()));
    expect(look()).toEqual([main, null]);
  }, 20_000);
  // The system takes a moment to take a closed window away.
  const together = seen.filter((one) => one === JSON.stringify([main, splash]));
  expect(together.length).toBeLessThan(8);
  expect(existsSync(asked)).toBe(true);
  // The page's own ground, where a window that its page never reached is white.
  await vi.waitFor(() => expect(Math.max(...desktop.colour(300, 500))).toBeLessThan(100));

  // Its browser would ask its own maker within the first seconds.
  expect([...network.asked]).toEqual([]);

  application.kill('SIGTERM');
  await endsCleanly(application, started);
  expect(output()).toBe('');
});

test('Ctrl+C ends a start whose main window never comes', async ({ skip }) => {
  const desktop = await VirtualDesktop.start();
  if (!desktop) return skip(NO_DESKTOP);
  const home = await homeWith();
  const [browser, asked] = [join(home, 'browser'), join(home, 'asked')];
  // Passes everything on to the real browser, except the start that asks for blank.html with a
  // query: that one leaves a file and sleeps, so its window never comes. With exec, the sleep
  // takes the place of the script instead of becoming a child of it.
  const script = `case "$*" in *blank.html\\?*) touch '${asked}'; exec sleep 300;; esac; exec '${browserOrExplain()}' "$@"`;
  writeFileSync(browser, `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  const { application, started, output } = start(home, desktop, { CORVALEN_BROWSER: browser });
  await vi.waitFor(() => expect(existsSync(asked)).toBe(true), 40_000);
  // A negative number addresses the whole process group, which exists because start detaches the
  // application.
  process.kill(-(application.pid as number), 'SIGINT');
  await endsCleanly(application, started);
  expect(output()).toBe('');
});

test('an update stays once its interface is up, and gives way to the version before if that is damaged', async ({
  skip,
}) => {
  const desktop = await VirtualDesktop.start();
  if (!desktop) return skip(NO_DESKTOP);
  const home = await homeWith();
  const installation = new Installation(join(home, 'Corvalen'));
  const [before, update] = [join(installation.root, 'versions/1.3.0'), join(installation.root, 'versions/1.4.0')];
  mkdirSync(join(before, 'main'), { recursive: true });
  writeFileSync(join(before, 'main', 'main.mjs'), '');
  // The code is copied and not linked, because Node.js loads a linked module under its real path,
  // and it would then count as part of the original folder.
  const copy = (room: string) => cpSync(join(APPLICATION_ROOT, room), join(update, room), { recursive: true });
  for (const room of ['common', 'desktop', 'ipc-handlers', 'lib', 'main']) copy(room);
  for (const room of ['build-assets', 'node_modules', 'resources', 'templates'])
    symlinkSync(join(APPLICATION_ROOT, room), join(update, room));
  writeFileSync(join(update, 'package.json'), '{ "type": "module", "version": "1.4.0" }');
  for (const name of ['release.json', '.archive']) writeFileSync(join(update, name), '{}');
  // Activates the update anew for every start, since each damaged one has switched back to 1.3.0.
  const startUpdate = () => {
    installation.activate('1.4.0', '1.3.0');
    return start(home, desktop, {}, update);
  };

  // Each round first restores the whole interface and then takes away one part: everything, the
  // index script or the screens script. The exit code is 1 each time, and the version before is
  // current again.
  for (const missing of ['dist', 'dist/assets/index-*.js', 'dist/assets/screens-*.js']) {
    copy('dist');
    for (const part of globSync(missing, { cwd: update })) rmSync(join(update, part), { recursive: true });
    const { application } = startUpdate();
    expect(await once(application, 'exit'), missing).toEqual([1, null]);
    expect(installation.current(), missing).toBe('1.3.0');
  }

  // Last, since the browser keeps what it has once read.
  copy('dist');
  const { application, started } = startUpdate();
  // The trial ends only when the interface has come up, so the application must not be stopped
  // earlier.
  await vi.waitFor(() => expect(installation.isOnTrial('1.4.0')).toBe(false), 40_000);
  expect(installation.current()).toBe('1.4.0');
  application.kill('SIGTERM');
  await endsCleanly(application, started);
});

test('a start that goes on while the application quits opens no window any more', async ({ skip }) => {
  const desktop = await VirtualDesktop.start();
  if (!desktop) return skip(NO_DESKTOP);
  const shell = await shellOn(desktop);
  await shell.close();
  // The browser would start anew for it, and stay with a page that nobody serves.
  await expect(shell.createWindow({ title: 'Late', width: 800, height: 600 })).rejects.toThrow('was closed');
});

test('a picture of a part of the page is taken without moving what the user sees', async ({ skip }) => {
  const desktop = await VirtualDesktop.start();
  if (!desktop) return skip(NO_DESKTOP);
  const shell = await shellOn(desktop);
  onTestFinished(() => shell.close());
  const window = await shell.createWindow({ title: 'Page', width: 1000, height: 800 });
  const page = `<body style="margin: 0; height: 100vh; background: linear-gradient(red 50%, blue 50%)">`;
  await pageOf(window).setContent(page);
  // A point in the upper, red half. If taking a picture scrolled or resized the page, another
  // colour could show up here.
  const seen = () => desktop.colour(300, 200).join();
  await vi.waitFor(() => expect(seen()).toBe('255,0,0'));

  // Lies across the border of the two colours, ten pixels on either side: in a page 800 high it
  // reaches from 390 to 410.
  const area = { x: 500, y: (await pageOf(window).evaluate(() => innerHeight)) / 2 - 10, width: 40, height: 20 };
  const colours = new Set<string>();
  let picture = PNG.sync.read(Buffer.from(await window.capture(area)));
  for (let taken = 1; taken < 10; taken += 1) {
    const next = window.capture(area).then((image) => PNG.sync.read(Buffer.from(image)));
    // As long as the picture isn't ready, setImmediate wins the race with null, and the desktop is
    // looked at once more. This way the colours are gathered while the picture is being taken, not
    // just before and after.
    while ((await Promise.race([next, setImmediate(null)])) === null) colours.add(seen());
    picture = await next;
  }
  expect([...colours]).toEqual(['255,0,0']);
  expect([picture.width, picture.height]).toEqual([40, 20]);
  // The first and the last pixel. Each has four bytes, and the slices leave out the alpha.
  expect([picture.data.subarray(0, 3), picture.data.subarray(-4, -1)].map((colour) => [...colour])).toEqual([
    [255, 0, 0],
    [0, 0, 255],
  ]);
});
