/*
 * Checks how a missing Chromium gets installed, using a browser cache of the test's own and a host
 * whose answers the test sets. The first test is one sequence over that cache: a refused download,
 * one shared by two callers, a launch, and a repair after part of the build was deleted. Its steps
 * build on each other and can't be reordered. The others install from, or ask about, throwaway
 * libraries, so they don't need what the first leaves.
 */
import { rmSync } from 'node:fs';
import { mkdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { browserHost } from '../../e2e/harness/browser-host.ts';
import { freshProject } from '../../e2e/harness/project.ts';
import { hearOwnDownloads, launchChromium } from './browser-choice.ts';
import { ensureChromium, getBrowserStatus, installChromium } from './test-browser.ts';

// Playwright reads it as it loads.
const cache = vi.hoisted(() => {
  // Hoisting puts this above the imports, which a plain assignment here would come after. The
  // process id keeps test processes that run side by side out of each other's cache.
  process.env.PLAYWRIGHT_BROWSERS_PATH = `${process.env.TMPDIR ?? '/tmp'}/corvalen-browsers-${process.pid}`;
  return process.env.PLAYWRIGHT_BROWSERS_PATH;
});
afterAll(() => rmSync(cache, { recursive: true, force: true }));

test('a browser that is missing is downloaded once for all who ask, after a failure again', async () => {
  const host = await browserHost();
  // An empty folder is enough to count as another build, since only its name is matched.
  await mkdir(join(cache, 'chromium-905'), { recursive: true });
  const before = await getBrowserStatus();
  expect(before).toMatchObject({ installed: false, cacheDir: cache, otherRevisions: ['905'] });

  host.mood = { kind: 'refusing', answer: { status: 503 } };
  const failure = ensureChromium(() => {});
  await expect(failure).rejects.toThrow(
    `Required build: chromium-${before.revision}. The browser cache has other builds (chromium-905) but not the required one`,
  );
  // What the installer printed follows after a blank line, so the cause of the refusal reaches the
  // user too.
  await expect(failure).rejects.toThrow(/but the browser is still missing.*\n\n(.*\n)*.*server returned code 503/i);

  host.mood = { kind: 'normal' };
  // Drops the refused requests, so that the count below covers the shared download alone.
  host.received.length = 0;
  const heard: string[] = [];
  const [one, other] = await Promise.all([
    installChromium((text) => heard.push(text)),
    installChromium(() => heard.push('twice')),
  ]);
  expect(one).toMatchObject({ installed: true, revision: before.revision });
  // The very same object, not an equal one: the second call was handed the promise that the first
  // had put into the map.
  expect(other).toBe(one);
  expect(heard.join('')).toMatch(/100% of/);
  expect(heard).not.toContain('twice');
  expect(host.received.filter(({ path }) => path.includes('chrome-headless'))).toHaveLength(1);

  const browser = await launchChromium(null);
  await browser.close();

  // The browser's own folder stays, yet the status turns to not installed, because it also wants
  // the headless shell's folder beside it.
  await rm(join(cache, `chromium_headless_shell-${before.revision}`), { recursive: true });
  expect(await getBrowserStatus()).toMatchObject({ installed: false });
  const told: string[] = [];
  hearOwnDownloads((text) => told.push(text));
  await (await launchChromium(null)).close();
  expect(told.join('')).toMatch(/\d% of [\d.]+ MiB/);
});

test.each([
  ['one that failed and has done what counts', 'fs.mkdirSync(shell)', { installed: true, revision: '920' }],
  [
    'one that failed after many words',
    'console.log("no ".repeat(5000))',
    /by hand .*: cd \S+ && npx .*\n\n[no ]{3990,4000}$/,
  ],
])("judges a library's installer by what it leaves: %s", async (_, work, outcome) => {
  const copy = 'node_modules/playwright';
  const library = await freshProject({
    'package.json': {},
    [`${copy}/package.json`]: { name: 'playwright', main: 'index.js' },
    [`${copy}/index.js`]: 'exports.chromium = { executablePath: () => __dirname + "/chromium-920/chrome" }',
    [`${copy}/chromium-920/chrome`]: '',
    [`${copy}/cli.js`]: `const fs = require('fs'), shell = __dirname + '/chromium_headless_shell-920';
      ${work}; process.exitCode = 1;`,
  });
  // Both installers exit with code 1, and only the folder that the first creates makes it a
  // success. The second prints 15,001 characters, of which the last 4000 are kept; trimming the
  // final space and line break leaves 3998.
  const answer = await installChromium(() => {}, library.root).catch(({ message }) => message);
  expect(answer).toEqual(outcome instanceof RegExp ? expect.stringMatching(outcome) : expect.objectContaining(outcome));
});

test('a library without its packages says how to get the browser', async () => {
  const library = await freshProject({ "Mira's library/package.json": {} });
  // Space and apostrophe force quoting in the command: the quote is closed, an escaped apostrophe
  // follows, and it is opened again. The error names the folder as it is.
  const folder = library.at("Mira's library");
  expect(await getBrowserStatus(folder)).toEqual({
    installed: false,
    executablePath: null,
    cacheDir: null,
    revision: null,
    otherRevisions: [],
    installCommand: `cd '${folder.replace("'", `'\\''`)}' && npm install && npx playwright install chromium`,
    error: `Playwright is not installed in ${folder}. Run \`npm install\` there first.`,
  });
});
