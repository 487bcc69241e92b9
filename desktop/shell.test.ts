/*
 * Runs the desktop shell with a real headless browser and checks it from the page's side and from
 * the system's. One shell, one window and one small web server are set up for the whole run, and
 * the window loads its page afresh before each test. The server plays a foreign page inside a
 * frame, and a script that writes addresses to a file plays the system's opener. The tests build
 * on each other in places: the one about a second start replaces `shell`, and those after it use
 * the new one and the window left open there. All files live below one temporary folder that is
 * removed at the end.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import type { BridgeObject } from '../common/desktop/bridge-object.ts';
import type { DesktopShell, ShellWindow } from '../common/desktop/desktop-shell.ts';
import { onPlatform } from '../e2e/harness/on-platform.ts';
import { deskOf, openDesktopShell, pageOf, type ShellOptions } from './shell.ts';

const root = mkdtempSync(join(tmpdir(), 'desktop-shell-'));
const home = join(root, 'home');
const openedFile = join(root, 'opened');
/**
 * Tests that start further shells spread these options. With the same `userData` such a start
 * meets the running shell; with a folder of its own it doesn't.
 */
const options: ShellOptions = {
  name: 'Corvalen',
  version: '1.2.3',
  isPackaged: true,
  interfaceFolder: join(root, 'pages'),
  headless: true,
  folders: { home, userData: join(root, 'data'), logs: root, resources: root },
};

/**
 * The server's answer for every path it doesn't treat specially, `/other` included. Its script
 * writes down whether the bridge reached the frame, and `typeof` makes that "undefined" instead of
 * an error when it didn't.
 */
const STORY =
  '<a id="own" href="/other">own</a><a id="top" target="_top" href="http://taken.test/">top</a><p id="bridge"></p>' +
  '<script>bridge.textContent = typeof loomDesk</script>';
/**
 * Claiming the clients puts the frame that registered the worker under its control without a
 * reload. Only `/asked` is answered by it; other requests go on to the network.
 */
const WORKER = `
  onactivate = () => clients.claim();
  onfetch = (event) => {
    if (event.request.url.endsWith('/asked')) event.respondWith(new Response('by the worker'));
  };`;

let shell: DesktopShell;
let window: ShellWindow;
let page: Page;
/** Stands for the project's Storybook: another origin in a frame of the page. */
let storybook: Server;
/**
 * Goes up with each data answer, so that a repeated number gives away a copy from a cache.
 */
let served = 0;
const chosen = vi.fn();
/**
 * What the bridge does for each name. Tests fill it in as they go and nothing resets it, so each
 * one sets the answers it depends on.
 */
const answers: Record<string, (...argumentList: never[]) => unknown> = {};

// The order matters: the server has to listen before its port can be written into `index.html`,
// and the pages, the opener and the user's folders are all in place before the shell starts.
beforeAll(async () => {
  mkdirSync(join(root, 'pages'));
  // The quotes and the tag in the name would show up as a wrong path or as bold text if a name
  // were ever treated as markup.
  for (const folder of ['Projects/north "wind" <b>', 'Downloads']) mkdirSync(join(home, folder), { recursive: true });
  writeFileSync(join(home, 'audit.json'), '{}');
  // Lies one level above the folder that the shell serves, as the target for the paths that try to
  // climb out.
  writeFileSync(join(root, 'secret.txt'), 'not for the page');
  const opener = join(root, 'open.sh');
  // Appends each address as a line of its own, so that the tests can check the number and the
  // order of the calls.
  writeFileSync(opener, `#!/bin/sh\necho "$1" >> '${openedFile}'\n`, { mode: 0o755 });
  process.env.CORVALEN_OPEN_COMMAND = opener;

  storybook = createServer(({ url = '' }, response) => {
    const isWorker = url === '/worker.js';
    const isData = ['/kept', '/asked'].includes(url);
    response.setHeader('Content-Type', isWorker ? 'text/javascript' : 'text/html');
    if (url === '/kept') response.setHeader('Cache-Control', 'max-age=10000');
    response.end(isWorker ? WORKER : isData ? `by the server ${++served}` : STORY);
  });
  await new Promise<void>((resolve) => storybook.listen(0, '127.0.0.1', resolve));
  const frame = `http://localhost:${(storybook.address() as AddressInfo).port}/`;
  // Notes at load time whether the bridge exists already, and sets up the array in which several
  // tests collect key events.
  writeFileSync(join(root, 'pages', 'page.js'), 'window.atStart = typeof loomDesk; window.early = [];');
  writeFileSync(
    join(root, 'pages', 'index.html'),
    `<!doctype html><title>Page</title><script src="page.js"></script>
    <input id="field" value="some text">
    <a id="web" href="http://web.test/">web</a> <a id="new" target="_blank" href="https://new.test/">new</a>
    <a id="mail" href="mailto:a@b.test">mail</a> <a id="file" target="_blank" href="file:///etc/passwd">file</a>
    <a id="lost" href="/nowhere">lost</a>
    <iframe name="storybook" src="${frame}"></iframe>`,
  );

  shell = await openDesktopShell(options);
  shell.setApplicationMenu([
    { label: 'File', items: [{ role: 'quit' }] },
    { label: 'Edit', items: [{ role: 'selectAll' }, { role: 'cut' }] },
    { label: 'Help', items: [{ label: 'Product Tour', accelerator: 'Ctrl+Shift+Y', choose: chosen }] },
  ]);
  window = await shell.createWindow({
    title: 'Page',
    width: 1200,
    height: 700,
    bridge: {
      allowed: ['echo', 'fail', 'slow'],
      // An unknown name answers undefined. Since the function is async, an answer that throws
      // becomes a rejection, which the test of failures relies on.
      invoke: async (name, argumentList) => answers[name]?.(...(argumentList as never[])),
    },
  });
  page = pageOf(window);
});

// The browser goes first, as its connections to the server might otherwise last. Those that remain
// are cut, because `close` alone would wait for them.
afterAll(async () => {
  await shell.close();
  storybook.closeAllConnections();
  storybook.close();
  rmSync(root, { recursive: true, force: true });
});

// Forgets the addresses opened by the test before and loads a new document, which also resets
// `early` and any listeners that were added to the page. `force` covers tests that opened nothing.
beforeEach(async () => {
  rmSync(openedFile, { force: true });
  await window.load(`${shell.origin}/index.html`);
});

/**
 * Throws until the opener has written its first line, so it is used with `expect.poll`, which
 * tries again.
 */
const opened = () => readFileSync(openedFile, 'utf8').trim().split('\n');

describe('bridge', () => {
  // Calls the bridge inside the page and turns both outcomes into plain objects, since an error's
  // `code` has to be copied out by hand to be compared here.
  const invoke = (name: string, ...argumentList: unknown[]) =>
    page.evaluate(
      ([operation, given]) =>
        (globalThis as unknown as { loomDesk: BridgeObject }).loomDesk.invoke(operation, ...given).then(
          (value) => ({ value }),
          (error: Error & { code?: string }) => ({ failure: error.message, ...(error.code && { code: error.code }) }),
        ),
      [name, argumentList] as const,
    );

  test('stands before the first script, in the interface’s own frame only', async () => {
    expect(await page.evaluate('atStart')).toBe('object');
    expect(await page.frame('storybook')?.textContent('#bridge')).toBe('undefined');
    expect(window.frames().map(({ name }) => name)).toEqual(['', 'storybook']);
  });

  test('carries calls, failures, nothing and large values', async () => {
    answers.echo = (...given: unknown[]) => given;
    answers.fail = (code) => {
      throw Object.assign(new Error('The token file is read-only.'), { code });
    };
    // Three arguments go in and two are expected back: a trailing undefined gets lost on the way,
    // while the null inside the object stays.
    expect(await invoke('echo', 1, { a: [null] }, undefined)).toEqual({ value: [1, { a: [null] }] });
    // Sends twenty million characters there and back, and only their number out of the page.
    expect(await page.evaluate(`loomDesk.invoke('echo', 'x'.repeat(2e7)).then(([text]) => text.length)`)).toBe(2e7);
    expect(await invoke('fail')).toEqual({ failure: 'The token file is read-only.' });
    expect(await invoke('fail', 'read-only')).toMatchObject({ code: 'read-only' });
    answers.echo = () => undefined;
    expect(await invoke('echo')).toEqual({ value: undefined });
  });

  test('refuses names that are not operations, on both sides', async () => {
    const reached = vi.fn();
    // The answer exists but isn't among the allowed names, so a call that got through would be
    // noticed by `reached`.
    answers.secret = reached;
    expect(await invoke('secret')).toEqual({ failure: 'IPC channel "secret" is not allowed' });
    expect(reached).not.toHaveBeenCalled();
  });

  test('keeps events and replies in order, and events for a page that is not there yet', async () => {
    // Uses `other` before its declaration, which works because nothing calls it until the window
    // exists. The event is sent before the reply, so the page has to have heard it by the time its
    // call resolves.
    const invokeBy = async () => {
      other.send('storybook', { type: 'log', message: 'before the reply' });
      return 'reply';
    };
    const bridge = { allowed: ['tell'], invoke: invokeBy };
    const other = await shell.createWindow({ title: 'Other', width: 1200, height: 700, bridge });
    // A script that has to be fetched may come after the events.
    const session = await pageOf(other).context().newCDPSession(pageOf(other));
    await session.send('Page.enable');
    await session.send('Page.addScriptToEvaluateOnNewDocument', {
      source: `window.heard = []; window.loomDesk?.onStream('storybook', ({ message }) => heard.push(message));`,
    });
    // Sent while the window has no page yet, so it has to be kept until one listens. It is
    // expected first in `heard`.
    other.send('storybook', { type: 'log', message: 'before the page' });
    await other.load(`${shell.origin}/index.html`);
    const heard = await pageOf(other).evaluate(`loomDesk.invoke('tell').then((reply) => [...heard, reply])`);
    expect(heard).toEqual(['before the page', 'before the reply', 'reply']);
    await other.close();
  });

  // Both listeners hear the first event and only the second hears the next one, hence 1 and 2.
  // Stopping twice shows that a repeated call doesn't take away somebody else's listener.
  test('removes exactly the listener that was unsubscribed', async () => {
    answers.echo = () => window.send('updater', { type: 'checking' });
    const counts = await page.evaluate(async () => {
      const { loomDesk } = globalThis as unknown as { loomDesk: BridgeObject };
      const heard = { first: 0, second: 0 };
      const count = (name: 'first' | 'second') => () => {
        heard[name] += 1;
      };
      const stop = loomDesk.onUpdaterEvent(count('first'));
      loomDesk.onStream('updater', count('second'));
      await loomDesk.invoke('echo');
      stop();
      stop();
      await loomDesk.invoke('echo');
      return heard;
    });
    expect(counts).toEqual({ first: 1, second: 2 });
  });

  test('fails pending calls in one sentence when the connection is lost', async () => {
    // Never settles, so the only thing that can end the call is the loss of the connection.
    answers.slow = () => new Promise(() => {});
    // Waiting starts before the reload, because the page opens its connection while it loads and
    // the event would be missed afterwards.
    const connecting = page.waitForEvent('websocket');
    await page.reload();
    const address = (await connecting).url();
    const call = invoke('slow');
    // A second connection of the window takes the place of the first.
    await page.evaluate((url) => void new WebSocket(url), address);
    const failure = 'The connection to the application was lost. Reload the window to restore it.';
    expect(await call).toEqual({ failure });
    // Later calls must fail with the same sentence too, and not wait for a connection that is
    // gone.
    expect(await invoke('echo')).toEqual({ failure });
  });
});

describe('navigation', () => {
  test('tells one loading of the page from the next', async () => {
    const before = window.pageNumber;
    await page.reload();
    expect(window.pageNumber).toBe(before + 1);
  });

  // Seven addresses are pressed or opened and one is set by a script, but five reach the opener.
  // The `file:` link, the unknown path and the scripted address are missing from the list, and the
  // page is still at `/index.html` in the one tab.
  test('hands web and mail addresses to the system and keeps the page', async () => {
    for (const id of ['web', 'new', 'mail', 'file', 'lost']) await page.click(`#${id}`);
    await page.frame('storybook')?.click('#top');
    await page.evaluate(`open('http://opened.test/')`);
    await page.evaluate(`void (location.href = 'http://scripted.test/')`);
    await expect
      .poll(opened)
      .toEqual([
        'http://web.test/',
        'https://new.test/',
        'mailto:a@b.test',
        'http://taken.test/',
        'http://opened.test/',
      ]);
    expect(new URL(page.url()).pathname).toBe('/index.html');
    expect(page.context().pages()).toHaveLength(1);
  });

  // The storage can be read and is empty, where a frame without storage would throw. `/other`
  // serves the same story, so its script reports on the bridge once more after the move.
  test('lets embedded frames move about and remember', async () => {
    const frame = page.frame('storybook');
    expect(await frame?.evaluate(() => localStorage.length)).toBe(0);
    await frame?.click('#own');
    await expect.poll(() => frame?.url()).toMatch(/\/other$/);
    expect(await frame?.textContent('#bridge')).toBe('undefined');
  });

  test('serves nothing outside the interface’s folder', async () => {
    const answers = await page.evaluate(async () => {
      // The browser itself resolves the first two to `/secret.txt` before it asks. The encoded
      // slash and backslash reach the server as written, and the last one holds a null character.
      const paths = ['/../secret.txt', '/%2e%2e/secret.txt', '/..%2fsecret.txt', '/..%5csecret.txt', '/%00'];
      return Promise.all(paths.map(async (path) => (await fetch(path)).status));
    });
    expect(answers).toEqual([404, 404, 404, 404, 404]);
  });
});

describe('menu', () => {
  // Alt focuses File, ArrowRight goes on to Edit, ArrowDown opens it, and "s" chooses its only
  // item with that letter. The text is then selected in the field, not in the menu, and that
  // selection is what Cut removes after Alt+E has opened the same menu directly.
  test('opens with Alt, follows the keys and acts on the field that had the focus', async () => {
    await page.focus('#field');
    await page.keyboard.press('Alt');
    const desk = await deskOf(window);
    await desk.waitForSelector('[role=menubar] :focus');
    await page.keyboard.press('ArrowRight');
    await page.keyboard.press('ArrowDown');
    await page.keyboard.press('s');
    await expect.poll(() => page.evaluate('getSelection().toString()')).toBe('some text');
    await page.keyboard.press('Alt+E');
    await (await deskOf(window)).click('text=Cut');
    await expect.poll(() => page.inputValue('#field')).toBe('');
  });

  // The page's listener notes whether a key was already prevented when it arrived, then prevents
  // it. Two times false means that it came first, and two frames, the page and its story, mean
  // that Alt opened no menu after that.
  test('leaves every key to the page first', async () => {
    await page.evaluate(`addEventListener('keydown', (event) => {
      if (event.key === 'k' || event.key === 'Alt') early.push(event.defaultPrevented);
      event.preventDefault();
    })`);
    await page.keyboard.press('Control+k');
    await page.keyboard.press('Alt');
    expect(await page.evaluate('early')).toEqual([false, false]);
    expect(page.frames()).toHaveLength(2);
  });

  // The keys are pressed inside the story. All three are kept from the browser, which gives the
  // title "wPf", but only Ctrl+W and Ctrl+F belong to the studio and are repeated to the page,
  // which gives "w" and "f".
  test('keeps a browser’s keys for windows and bars from it, and tells the page of the studio’s', async () => {
    await page.evaluate(`addEventListener('keydown', ({ key, ctrlKey }) => ctrlKey && early.push(key))`);
    const frame = page.frame('storybook');
    // The timeout reads `defaultPrevented` after all listeners have run, including the one that
    // the shell's watch moves to the end.
    await frame?.evaluate(`addEventListener('keydown', (event) => setTimeout(() => {
      if (event.defaultPrevented) document.title += event.key;
    }))`);
    await frame?.focus('#own');
    for (const keys of ['Control+w', 'Control+Shift+P', 'Control+f']) await page.keyboard.press(keys);
    await expect.poll(() => page.evaluate('early')).toEqual(['w', 'f']);
    expect(await frame?.title()).toBe('wPf');
    expect(window.isClosed).toBe(false);
  });

  // Only Meta+L may be prevented. Option with an arrow moves in the text, Control with a letter
  // isn't the command key on a Mac, and Meta+H hides the application. As Meta+L is pressed last,
  // its arrival also shows that the earlier keys have been dealt with.
  test('leaves a Mac’s own keys to its texts and its system', async () => {
    const onMac = await onPlatform('darwin', () => shell.createWindow({ title: 'Mac', width: 1200, height: 700 }));
    await onMac.load(`${shell.origin}/index.html`);
    const text = pageOf(onMac);
    await text.evaluate(`addEventListener('keydown', (event) => setTimeout(() => {
      if (event.defaultPrevented) early.push(event.key);
    }))`);
    await text.focus('#field');
    const own = ['Alt+ArrowLeft', 'Alt+ArrowRight', 'Control+e', 'Control+k', 'Control+d', 'Control+f', 'Meta+h'];
    for (const keys of [...own, 'Meta+l']) await text.keyboard.press(keys);
    await expect.poll(() => text.evaluate('early')).toEqual(['l']);
    await onMac.close();
  });

  // The item runs three times: by the mouse, by its keys in the page, and by its keys while the
  // bar is open. Escape adds no fourth. After each round the focus has to be back in the page.
  test('runs an item by the mouse, by its accelerator, and not at all when left', async () => {
    chosen.mockClear();
    // Clicks by position, since the menu button stands in a closed tree that selectors don't
    // reach.
    await page.mouse.click(28, 32);
    await (await deskOf(window)).click('text=Help');
    await (await deskOf(window)).click('text=Product Tour');
    await expect.poll(() => chosen.mock.calls).toEqual([[window]]);
    await page.keyboard.press('Control+Shift+Y');
    await expect.poll(() => chosen.mock.calls).toHaveLength(2);
    for (const keys of ['Control+Shift+Y', 'Escape']) {
      await page.keyboard.press('F10');
      await (await deskOf(window)).waitForSelector('[role=menubar] :focus');
      await page.keyboard.press(keys);
      await expect.poll(() => page.frames()).toHaveLength(2);
      expect(await page.evaluate('document.hasFocus()')).toBe(true);
    }
    expect(chosen).toHaveBeenCalledTimes(3);
  });
});

describe('dialogs', () => {
  // No cancel button is named, and Escape is expected to answer 1, the last one. The tags in the
  // message have to appear as text.
  test('a message answers with the button, Escape with the one that cancels', async () => {
    const box = { title: 'Discard', message: '<b>Discard?</b>', buttons: ['Discard', 'Keep'], defaultButton: 0 };
    const first = shell.showMessageBox(box, window);
    expect(await (await deskOf(window)).textContent('h1')).toBe('<b>Discard?</b>');
    await page.keyboard.press('Enter');
    expect(await first).toEqual({ button: 0 });
    const second = shell.showMessageBox(box, window);
    await (await deskOf(window)).waitForSelector(':focus');
    await page.keyboard.press('Escape');
    expect(await second).toEqual({ button: 1 });
  });

  // Enter goes down before the dialog opens, and the second `down` counts as a repeat of the held
  // key. Were it taken for a press, the answer would be 0; only the new press after ArrowRight may
  // count, which gives 1.
  test('an Enter that is still held from before answers nothing', async () => {
    await page.keyboard.down('Enter');
    const answer = shell.showMessageBox(
      { title: 'Discard', message: 'Discard?', buttons: ['Discard', 'Keep'] },
      window,
    );
    await (await deskOf(window)).waitForSelector('button:focus');
    await page.keyboard.down('Enter');
    await page.keyboard.up('Enter');
    await page.keyboard.press('ArrowRight');
    await page.keyboard.press('Enter');
    expect(await answer).toEqual({ button: 1 });
  });

  // The letters select Projects and Enter opens it, without the pointer. At the end the focus has
  // to return to the field that had it before the dialog.
  test('a folder is picked by keys, whatever its name holds', async () => {
    await page.focus('#field');
    const picked = shell.pickFolder({ title: 'Open project' }, window);
    const desk = await deskOf(window);
    await desk.waitForSelector('[role=option]');
    await page.keyboard.type('pro');
    await page.keyboard.press('Enter');
    await desk.waitForSelector('text=north "wind" <b>');
    await page.keyboard.press('ArrowDown');
    await desk.click('button:text("Open")');
    expect(await picked).toBe(join(home, 'Projects', 'north "wind" <b>'));
    expect(await page.evaluate('document.activeElement.id')).toBe('field');
  });

  // Nothing is selected after the move into Projects, so Open answers that folder itself and not
  // the one inside it.
  test('a double click opens a folder', async () => {
    const picked = shell.pickFolder({ title: 'Open project' }, window);
    const desk = await deskOf(window);
    await desk.dblclick('text=Projects');
    await desk.waitForSelector('text=north "wind" <b>');
    await desk.click('button:text("Open")');
    expect(await picked).toBe(join(home, 'Projects'));
  });

  // Starts in a folder that doesn't exist, which must not keep the dialog from opening. The new
  // folder is selected as soon as it is made, so Open answers it. It stays on the disk, and this
  // test needs Downloads to hold no folder beforehand.
  test('a folder can be made, and a typed path is followed or explained', async () => {
    const picked = shell.pickFolder({ title: 'New project', startIn: join(home, 'Gone', 'away') }, window);
    const desk = await deskOf(window);
    await desk.fill('[aria-label=Folder]', '~/nowhere');
    await page.keyboard.press('Enter');
    await desk.waitForSelector('text=There is no “nowhere”.');
    await desk.fill('[aria-label=Folder]', '~/Downloads');
    await page.keyboard.press('Enter');
    await desk.waitForSelector('text=No folders in here.');
    await desk.click('text=New Folder');
    await desk.fill('[aria-label=Name]', 'fresh');
    await page.keyboard.press('Enter');
    await desk.waitForSelector('[aria-selected=true] >> text=fresh');
    await desk.click('button:text("Open")');
    expect(await picked).toBe(join(home, 'Downloads', 'fresh'));
  });

  // One round clicks Open right after typing, the other follows the path with Enter first. Both
  // have to end at the typed folder.
  test('a typed path counts, also when nobody waits for it', async () => {
    for (const follow of [false, true]) {
      const picked = shell.pickFolder({ title: 'New project' }, window);
      const desk = await deskOf(window);
      await desk.fill('[aria-label=Folder]', '~/Projects');
      if (follow) await page.keyboard.press('Enter');
      await desk.click('button:text("Open")');
      expect(await picked).toBe(join(home, 'Projects'));
    }
  });

  // Three thousand files make the reading slow enough for the user to be faster. If the list took
  // the focus or rewrote the field when it arrived, the inserted text would go astray and the
  // answer would be another path.
  test('a folder that is read while the user turns to its path leaves the field to them', async () => {
    const slow = join(home, 'Downloads', 'many');
    mkdirSync(slow);
    for (let index = 0; index < 3000; index += 1) writeFileSync(join(slow, `${index}`), '');
    const pick = { title: 'New project', startIn: slow };
    for (const [open, button, path] of [
      [() => shell.pickFolder(pick, window), 'Open', join(home, 'Projects')],
      [() => shell.pickSavePath({ ...pick, suggestedName: 'plan' }, window), 'Save', join(home, 'Projects', 'plan')],
    ] as const) {
      const picked = open();
      const desk = await deskOf(window);
      // Runs inside the dialog's frame and looks for the field again and again, so that it is
      // focused and selected as early as possible. The selection makes the inserted text replace
      // the old path.
      await desk.evaluate(`new Promise((resolve) => {
        const enter = () => {
          const field = document.querySelector('[aria-label=Folder]');
          if (!field) return setTimeout(enter);
          field.focus();
          field.select();
          resolve();
        };
        enter();
      })`);
      await desk.waitForSelector('[role=listbox] > *');
      await page.keyboard.insertText('~/Projects');
      await desk.click(`button:text("${button}")`);
      expect(await picked).toBe(path);
    }
    rmSync(slow, { recursive: true });
  });

  // Typing replaces the stem only and keeps the ending: "notes.json" becomes "plan.json". A click
  // on a file and a change of the listing come before and after the last name is written, and
  // neither may win over it.
  test('a new file has the name that the user wrote last', async () => {
    const saved = shell.pickSavePath({ title: 'Export', suggestedName: 'notes.json' }, window);
    const desk = await deskOf(window);
    await desk.waitForSelector('[role=option]');
    await page.keyboard.type('plan');
    expect(await desk.inputValue('#name')).toBe('plan.json');
    await desk.click('text=audit.json');
    await desk.fill('#name', 'audit-2.json');
    await desk.click('text=Hidden files');
    await desk.click('button:text("Save")');
    expect(await saved).toBe(join(home, 'audit-2.json'));
  });

  // With the filter, "audit" means `audit.json`, which the setup has written, so the question
  // appears. Cancel leads back to the dialog, and "audit-2" is taken without a question and gets
  // its ending. The dialog only answers a path, so no earlier test has created that file.
  test('saving asks before it replaces a file', async () => {
    const filters = [{ name: 'JSON', extensions: ['json'] }];
    const saved = shell.pickSavePath({ title: 'Export', suggestedName: 'audit', filters }, window);
    const desk = await deskOf(window);
    await desk.waitForSelector('[role=option]');
    await desk.click('button:text("Save")');
    await desk.click('[role=alertdialog] >> text=Cancel');
    await desk.fill('#name', 'audit-2');
    await page.keyboard.press('Enter');
    expect(await saved).toBe(join(home, 'audit-2.json'));
  });

  // The dialog goes with the page, and the waiting call has to settle with null instead of
  // hanging.
  test('a reload leaves the question unanswered', async () => {
    const picked = shell.pickFolder({ title: 'Open project' }, window);
    await deskOf(window);
    await page.reload();
    expect(await picked).toBeNull();
  });
});

// Leaves one thing of each kind at the address: storage, a named cache, a worker and a copy in the
// browser's HTTP cache. After forgetting, `/asked` comes from the server again, `/kept` has a new
// number, and storage and caches are empty.
test('what a page has left at its address is gone before another one is shown there', async () => {
  const frame = async () => {
    const found = page.frame('storybook');
    if (!found) throw new Error('There is no frame.');
    await found.waitForLoadState();
    return found;
  };
  const read = async (path: string) => (await frame()).evaluate((path) => fetch(path).then((one) => one.text()), path);
  await (await frame()).evaluate(async () => {
    localStorage.setItem('left', 'here');
    await (await caches.open('left')).put('/asked', new Response('from a cache'));
    await navigator.serviceWorker.register('/worker.js');
    // Waits until the worker controls the frame, or `/asked` would still be answered by the
    // server. The listener covers a worker that takes over after the first look.
    await new Promise<void>((resolve) => {
      if (navigator.serviceWorker.controller) resolve();
      navigator.serviceWorker.addEventListener('controllerchange', () => resolve());
    });
  });
  const kept = await read('/kept');
  // The same number for `/kept` proves that the browser kept a copy, without which the comparison
  // at the end would show nothing.
  expect([await read('/asked'), await read('/kept')]).toEqual(['by the worker', kept]);
  // Given with a path and a query, though what has to go belongs to the whole origin.
  await window.forgetPagesAt(`http://localhost:${(storybook.address() as AddressInfo).port}/?path=/docs`);
  await page.reload();
  expect(await read('/asked')).toContain('by the server');
  expect(await read('/kept')).not.toBe(kept);
  const left = await (await frame()).evaluate(async () => [localStorage.length, await caches.keys()]);
  expect(left).toEqual([0, []]);
});

test('a program that is no browser is named, and nothing else is tried', async () => {
  // A folder of its own, as the shell that is already running would otherwise be the reason for
  // the refusal.
  const folders = { ...options.folders, userData: join(root, 'no-browser') };
  const start = () => openDesktopShell({ ...options, folders });
  // The first path is a program that runs but is no browser, the second doesn't exist. Both have
  // to be named in the same sentence.
  for (const path of [process.execPath, join(root, 'missing')]) {
    vi.stubEnv('CORVALEN_BROWSER', path);
    await expect(start()).rejects.toThrow(`${path} isn't a browser`);
  }
  vi.unstubAllEnvs();
});

// The sign left behind names a port where nobody answers, as after a crash. All three starts find
// it, and exactly one may replace it; the other two then meet the winner and refuse.
test('of several starts at once one goes on, also after a crash', async () => {
  const folders = { ...options.folders, userData: join(root, 'crashed') };
  mkdirSync(folders.userData);
  writeFileSync(join(folders.userData, 'running.json'), JSON.stringify({ port: 1, secret: 'left' }));
  const starts = await Promise.allSettled([1, 2, 3].map(() => openDesktopShell({ ...options, folders })));
  const started = starts.flatMap((start) => (start.status === 'fulfilled' ? [start.value] : []));
  // Closes the winners before anything is checked, so that a failed expectation leaves no browser
  // running.
  await Promise.all(started.map((one) => one.close()));
  expect(started).toHaveLength(1);
  const refusals = starts.flatMap((start) => (start.status === 'rejected' ? [start.reason.message] : []));
  expect(refusals).toEqual(Array(2).fill('Corvalen is already running. Its window is in front now.'));
});

test('a second start refuses, and a third while the first is closing waits and keeps what the page stored', async () => {
  await expect(openDesktopShell(options)).rejects.toThrow('Corvalen is already running.');
  await page.evaluate(`localStorage.setItem('layout', 'wide')`);
  const lastClosed = vi.fn();
  shell.onLastWindowClosed(lastClosed);
  await window.close();
  expect(lastClosed).toHaveBeenCalledOnce();
  // Not awaited, so that the next start meets a shell that is still quitting and has to wait for
  // the profile.
  const closed = shell.close();
  // Takes the place of the shared shell, so that the tests below and the clean-up work with the
  // one that is running.
  shell = await openDesktopShell(options);
  await closed;
  const next = await shell.createWindow({ title: 'Page', width: 1200, height: 700 });
  await next.load(`${shell.origin}/index.html`);
  expect(await pageOf(next).evaluate(`localStorage.getItem('layout')`)).toBe('wide');
});

// Quitting closes the window left by the test before but not the one whose page objects, and
// reports that objection once. In the second round only the story objects, and it is also stuck in
// an endless loop; the window has to close all the same, with no second report.
test('a page may object to being closed by the user, a story in it may not, nor hold the window up', async () => {
  // The menu belonged to the shell that has been replaced, and Ctrl+Q works through its quit item.
  shell.setApplicationMenu([{ label: 'File', items: [{ role: 'quit' }] }]);
  const other = shell.windows()[0];
  const kept = await shell.createWindow({ title: 'Page', width: 1200, height: 700 });
  const objected = vi.fn();
  kept.onObjection(objected);
  await kept.load(`${shell.origin}/index.html`);
  const inside = pageOf(kept);
  const object = `onbeforeunload = (event) => event.preventDefault()`;
  await inside.evaluate(object);
  await inside.keyboard.press('Control+q');
  await vi.waitFor(() => expect([objected.mock.calls.length, other?.isClosed]).toEqual([1, true]));
  expect(kept.isClosed).toBe(false);

  await inside.evaluate('onbeforeunload = null');
  const story = inside.frame('storybook');
  await story?.evaluate(object);
  // This evaluation can't return, so it isn't awaited, and its rejection when the window goes is
  // swallowed.
  void story?.evaluate('for (;;);').catch(() => {});
  await inside.keyboard.press('Control+q');
  await vi.waitFor(() => expect(kept.isClosed).toBe(true));
  expect(objected).toHaveBeenCalledOnce();
});

// The page calls the bridge while it is being taken down, so the call has to get through although
// the shell is closing. The clean-up closes the same shell again, so `close` has to bear a second
// call.
test('a page still has its say when the application quits', async () => {
  const said: unknown[] = [];
  const bridge = { allowed: ['say'], invoke: async (_: string, words: unknown[]) => void said.push(...words) };
  const leaving = await shell.createWindow({ title: 'Page', width: 1200, height: 700, bridge });
  await leaving.load(`${shell.origin}/index.html`);
  await pageOf(leaving).evaluate(`addEventListener('pagehide', () => void loomDesk.invoke('say', 'goodbye'))`);
  await shell.close();
  await vi.waitFor(() => expect(said).toEqual(['goodbye']));
});
