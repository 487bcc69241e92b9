/*
 * Runs the real shell, headless, with an interface page that frames a page from another origin,
 * and checks what that page can do with and without its user's hand. A local server delivers the
 * foreign page, and a small script takes the place of the system's opener and writes down each
 * address it gets. The shell, the server and that record are shared, so every test starts with an
 * emptied record and a new window. Later tests cover handed-over addresses, injected elements,
 * replacement of the interface, and recovery after a crash.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { DesktopShell, ShellWindow } from '../common/desktop/desktop-shell.ts';
import { takeHandedAddresses } from './handed-addresses.ts';
import { openInBrowser } from './open-external.ts';
import { openDesktopShell, pageOf } from './shell.ts';
import type { DesktopWindow } from './window.ts';

const root = mkdtempSync(join(tmpdir(), 'foreign-pages-'));
const openedFile = join(root, 'opened');
/**
 * Stands behind the menu item whose shortcut the foreign page tries to press by itself, so a call
 * shows that the shortcut got through.
 */
const chosen = vi.fn();

/** Tries whatever a page can do without its user, and says so in its title. */
const FOREIGN_PAGE = `<!doctype html>
<a id="link" href="http://pressed.test/" target="_blank">link</a>
<button id="windows" onclick="for (const name of ['first', 'second']) window.open('http://' + name + '.test/')">open</button>
<button id="replace" onclick="top.location = 'about:blank'">replace</button>
<a id="save" download="wanted.txt" href="data:,a">save</a>
<input id="field">
<script>
  const add = (name, properties) => document.body.appendChild(Object.assign(document.createElement(name), properties));
  const unasked = 'http://unasked.test/';
  open(unasked);
  add('a', { href: unasked, target: '_blank' }).click();
  add('form', { action: unasked, target: '_blank' }).submit();
  add('iframe', {}).contentWindow.open(unasked);
  add('iframe', { name: 'framed', src: 'http://corvalen.localhost/' });
  const save = (turn) => add('a', { href: 'data:,' + turn, download: 'unasked.txt' }).click();
  for (let turn = 0; turn < 10; turn++) setTimeout(save, turn * 100, turn);
  field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Y', ctrlKey: true, shiftKey: true, bubbles: true }));
  dispatchEvent(new CustomEvent('corvalen:open', { detail: { address: unasked, target: '_blank' } }));
  const ways = Object.getOwnPropertyNames(window).filter((name) => /playwright|corvalen/i.test(name));
  // Whatever it tries after a click counts as asked for.
  setTimeout(() => (document.title = 'tried ' + ways), 1100);
</script>`;

let shell: DesktopShell;
let window: ShellWindow;
let page: Page;
/**
 * Gives the same page for any path, so a request's address doesn't matter to the answer.
 */
const server = createServer((_, response) => response.setHeader('Content-Type', 'text/html').end(FOREIGN_PAGE));

beforeAll(async () => {
  mkdirSync(join(root, 'pages'));
  const opener = join(root, 'open.sh');
  // Appends one line for each call, which lets the tests check the order and the number of opened
  // addresses.
  writeFileSync(opener, `#!/bin/sh\necho "$*" >> '${openedFile}'\n`, { mode: 0o755 });
  process.env.CORVALEN_OPEN_COMMAND = opener;
  // Port 0 lets the system pick a free one; the address can be read only once the server listens.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const address = `http://localhost:${(server.address() as AddressInfo).port}/`;
  // The padding leaves a bare edge around the content, which a later test clicks on purpose.
  writeFileSync(
    join(root, 'pages', 'index.html'),
    `<!doctype html><title>Interface</title><body style="padding: 80px">
    <a id="own" href="http://own.test/" target="_blank">own</a><iframe name="foreign" src="${address}"></iframe>`,
  );
  shell = await openDesktopShell({
    name: 'Corvalen',
    version: '1.2.3',
    isPackaged: true,
    interfaceFolder: join(root, 'pages'),
    headless: true,
    folders: { home: root, userData: join(root, 'data'), logs: root, resources: root },
  });
  shell.setApplicationMenu([
    { label: 'Help', items: [{ label: 'Product Tour', accelerator: 'Ctrl+Shift+Y', choose: chosen }] },
  ]);
});

afterAll(async () => {
  await shell.close();
  // Connections that are kept alive would hold up the server's closing.
  server.closeAllConnections();
  server.close();
  rmSync(root, { recursive: true, force: true });
});

// The record is emptied before the window loads, so that anything the foreign page opens while
// loading is still caught. The returned function closes the window after the test.
beforeEach(async () => {
  rmSync(openedFile, { force: true });
  chosen.mockClear();
  window = await shell.createWindow({ title: 'Page', width: 1200, height: 700 });
  page = pageOf(window);
  await window.load(`${shell.origin}/index.html?page=tokens`);
  return () => window.close();
});

/** As the browser's protocol counts them. */
const [CTRL, SHIFT] = [2, 8];
/**
 * The record doesn't exist until something has been opened, which reads as an empty list.
 */
const opened = () => (existsSync(openedFile) ? readFileSync(openedFile, 'utf8').trim().split('\n') : []);
const foreign = () => page.frameLocator('[name=foreign]');

test('a foreign page opens nothing and presses no key by itself, but its user does', async () => {
  // The title ends with the global names that match 'playwright' or 'corvalen', so a bare 'tried'
  // also proves that the page sees none. It is set after 1100 ms, when the unasked attempts have
  // been made.
  await expect.poll(() => page.frame('foreign')?.title()).toBe('tried');
  await foreign().locator('#link').click();
  await expect.poll(opened).toEqual(['http://pressed.test/']);
  await foreign().locator('#windows').click();
  // The button calls window.open twice in one click, and only the first address gets through.
  await expect.poll(opened).toEqual(['http://pressed.test/', 'http://first.test/']);
  // The page has already sent itself a made-up Ctrl+Shift+Y. The real key press below is the one
  // that counts.
  expect(chosen).not.toHaveBeenCalled();
  await foreign().locator('#field').press('Control+Shift+Y');
  await expect.poll(() => chosen.mock.calls).toHaveLength(1);
  expect(page.context().pages()).toHaveLength(1);
});

test('a foreign page can’t frame the interface', async () => {
  // The browser shows its own error page in a frame whose content was refused.
  await expect.poll(() => page.frame('framed')?.url()).toMatch(/^chrome-error:/);
});

test('a foreign page asks where to save only what its user has clicked for', async () => {
  await expect.poll(() => page.frame('foreign')?.title()).toBe('tried');
  const { desk } = window as DesktopWindow;
  // A click elsewhere in the window is none for this frame.
  await page.mouse.click(5, 5);
  // The ten unasked downloads were started by 900 ms, before the title changed. The pause gives a
  // dialog time to appear after the click, because its absence can't be polled for.
  await new Promise((resolve) => setTimeout(resolve, 1500));
  expect(desk.isBusy).toBe(false);
  await foreign().locator('#save').click();
  // The frame is null until the dialog is up, hence the optional call inside the poll.
  await expect
    .poll(() => desk.frame?.evaluate('[...document.querySelectorAll("input")].map(({ value }) => value)'))
    .toContain('wanted.txt');
});

test('an address that the system hands to our browser opens in its user’s own, and nowhere before', async () => {
  const asked = vi.fn();
  server.on('request', asked);
  const address = `http://localhost:${(server.address() as AddressInfo).port}/works-once?code=1`;
  const context = page.context();
  await takeHandedAddresses(context, (handed) => void openInBrowser(handed));
  vi.stubEnv('CORVALEN_BROWSER', process.env.CORVALEN_OPEN_COMMAND);
  onTestFinished(() => void vi.unstubAllEnvs());
  // The window's own foreign frame asks the same server, so requests counted up to here are
  // dropped.
  asked.mockClear();
  const session = await context.browser()?.newBrowserCDPSession();
  for (const url of [address, 'https://unreachable.test/']) await session?.send('Target.createTarget', { url });
  await expect.poll(opened).toEqual([address, 'https://unreachable.test/']);
  // The tabs made for the handed addresses have to be gone again, leaving the test's window alone.
  await expect.poll(() => context.pages()).toEqual([page]);
  // An address that works once would be used up if our browser had requested it even a single
  // time.
  expect(asked).not.toHaveBeenCalled();
});

test('an element that a text has brought into the interface runs no script', async () => {
  await page.evaluate(() => {
    const element = document.createElement('div');
    // Three ways in: an inline handler, an inline script element, and a script from the foreign
    // server.
    element.innerHTML = '<img src="x:" onerror="document.title = 1">';
    const script = document.createElement('script');
    script.textContent = 'document.title = 2';
    const foreign = Object.assign(document.createElement('script'), { src: document.querySelector('iframe')?.src });
    document.body.append(element, script, foreign);
  });
  await new Promise((resolve) => setTimeout(resolve, 300));
  // A handler or script that ran would have left 1 or 2 as the title.
  expect(await page.title()).toBe('Interface');
});

test('the interface comes back when a foreign page replaces it', async () => {
  const visited: string[] = [];
  // Frames inside the page navigate too, and are left out of the list.
  page.on('framenavigated', (frame) => frame === page.mainFrame() && visited.push(frame.url()));
  await foreign().locator('#replace').click();
  // The query has to survive, since it is part of what the window was loaded with.
  await expect.poll(() => visited).toEqual(['about:blank', `${shell.origin}/index.html?page=tokens`]);
  await page.locator('#own').click();
  await expect.poll(opened).toEqual(['http://own.test/']);
  // The browser keeps the way back for as long as anything in the page is still being loaded.
  const session = await page.context().newCDPSession(page);
  // With a single entry left there is nothing to go back to, so the foreign page's blank one can't
  // return.
  await expect.poll(async () => (await session.send('Page.getNavigationHistory')).entries).toHaveLength(1);
  expect(await page.goBack()).toBeNull();
});

test('after a crash and a reload the menu, the keys and the links work again', async () => {
  const gone = vi.fn();
  window.onPageProcessGone(gone);
  const session = await page.context().newCDPSession(page);
  // The page dies before it can answer, so a failure of this call is expected.
  session.send('Page.crash').catch(() => {});
  await expect.poll(() => gone.mock.calls).toEqual([['crashed']]);
  await session.send('Page.reload');
  // Playwright no longer speaks to this page, so the user's hand comes through the browser's protocol.
  const press = (key: { key: string; text?: string; modifiers?: number; windowsVirtualKeyCode: number }) =>
    session.send('Input.dispatchKeyEvent', { type: 'keyDown', ...key });
  // The foreign frame being listed again shows that the reloaded page has got as far as its
  // content.
  await expect.poll(() => window.frames().map(({ name }) => name)).toContain('foreign');
  // The link's id serves as a global name in the page. Its top left corner then replaces the zeros
  // in the mouse events.
  const place = await window.frames()[0]?.evaluate<{ x: number; y: number }>('own.getBoundingClientRect().toJSON()');
  for (const type of ['mousePressed', 'mouseReleased'] as const) {
    await session.send('Input.dispatchMouseEvent', { type, x: 0, y: 0, ...place, button: 'left', clickCount: 1 });
  }
  await expect.poll(opened).toEqual(['http://own.test/']);
  await press({ key: 'Y', modifiers: CTRL + SHIFT, windowsVirtualKeyCode: 89 });
  await expect.poll(() => chosen.mock.calls).toHaveLength(1);
  // Not awaited yet, because the promise settles only after the key press below.
  const answer = shell.showMessageBox({ title: 'Discard', message: 'Discard?', buttons: ['Discard', 'Keep'] }, window);
  const { desk } = window as DesktopWindow;
  // Waits for the focus, which starts on the default button, number 0. Enter sent earlier could
  // miss the dialog.
  await expect.poll(() => desk.frame?.evaluate('document.activeElement.textContent')).toBe('Discard');
  await press({ key: 'Enter', text: '\r', windowsVirtualKeyCode: 13 });
  // Cancelling would have given 1, the last button, so 0 proves that Enter reached 'Discard'.
  expect(await answer).toEqual({ button: 0 });
});
