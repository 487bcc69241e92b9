/**
 * How the Tokens page holds up with 5,000 tokens in a layer, beside the same page with 50. Needs the interface's build:
 * `npm run build && node bench/token-editor.ts`.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium, type Page } from 'playwright-core';
import { browserOrExplain } from '../desktop/find-browser.ts';
import { openDesktopShell, pageOf } from '../desktop/shell.ts';
import { Project } from '../e2e/harness/project.ts';
import { APPLICATION_ROOT, applicationFolders } from '../main/folders.ts';
import { startApplication } from '../main/start.ts';

/**
 * Each size has to be a multiple of PER_GROUP, as the number of groups is their quotient: 1 group
 * for 50 tokens, 100 for 5,000. A remainder would be dropped without notice.
 */
const SIZES = [50, 5000];
const PER_GROUP = 50;

const home = await mkdtemp(join(tmpdir(), 'corvalen-bench-'));
const files = new Project(home);
process.env.HOME = home;
// This program exits at once, so whatever is started as the user's shell ends without reading a
// profile.
process.env.SHELL = '/bin/false';

/**
 * One browser serves both sizes, so its launch is in none of the times.
 */
const browser = await chromium.launchServer({ executablePath: browserOrExplain(), headless: true });
try {
  const results: Record<string, string[]> = {};
  for (const size of SIZES) {
    for (const [name, milliseconds] of Object.entries(await measure(size))) {
      // Columns are filled by position, so the sizes have to run in the order in which the heading
      // lists them. They also can't run side by side, because both use the same home folder.
      results[name] = [...(results[name] ?? []), `${milliseconds.toFixed(0)} ms`];
    }
  }
  console.log(''.padEnd(44), ...SIZES.map((size) => `${size} tokens`.padStart(12)));
  for (const [name, times] of Object.entries(results)) {
    console.log(name.padEnd(44), ...times.map((time) => time.padStart(12)));
  }
} finally {
  await browser.close();
  await rm(home, { recursive: true, force: true });
}

/**
 * Lays the files before the application starts, and quits it even when a step fails, so that the
 * next size begins with a new one.
 */
async function measure(size: number): Promise<Record<string, number>> {
  await layProject(size);
  const shell = await openDesktopShell({
    name: 'Corvalen',
    version: '0.0.0',
    isPackaged: false,
    interfaceFolder: join(APPLICATION_ROOT, 'dist'),
    folders: applicationFolders(),
    browser: browser.wsEndpoint(),
  });
  const application = await startApplication(shell, { minimumSplash: 0 });
  try {
    const page = pageOf(application.window);
    await page.waitForURL('**/index.html*');
    // The same viewport for both sizes, since it decides how many rows fit on the screen.
    await page.setViewportSize({ width: 1400, height: 900 });
    return await workThrough(page);
  } finally {
    await application.quit();
  }
}

/**
 * One continuous session: each step starts from the tab, field and scroll position that the one
 * before has left. Moving or removing a step changes what the later ones find.
 */
async function workThrough(page: Page): Promise<Record<string, number>> {
  const row = page.locator('.token-row');
  const tab = (name: RegExp) => page.getByRole('tab', { name });
  await page.getByRole('button', { name: 'Close tour' }).click();
  const open = await untilPainted(page, '[role=tab]:has-text("Tokens")', '.token-row');
  // `.token-row` already matches in the layer before and would end the wait at once, so this waits
  // for another element.
  const switchLayer = await untilPainted(page, '[role=tab]:has-text("Semantic")', '.token-row__resolved');
  const search = await slowestKey(page, page.getByPlaceholder('Search tokens…'), 'color-4');
  await page.getByPlaceholder('Search tokens…').fill('');
  // The rows follow a moment after the letters.
  await row.first().waitFor();
  const scroll = await slowestFrame(page);
  const list = await untilPainted(page, '.token-value-editor__value', '[role=option]');
  await page.keyboard.press('Backspace');
  const reference = await slowestKey(page, page.getByRole('combobox', { name: /^Value of/ }), 'color-4');
  await page.keyboard.press('Escape');
  // The Primitive layer holds literal colours, whose field is a textbox; the references of the
  // Semantic layer are edited in a combobox.
  await tab(/Primitive/).click();
  await row.locator('.token-value-editor__value').first().click();
  const value = await slowestKey(page, page.getByRole('textbox', { name: /^Value of/ }), '#abcdef');
  // Playwright presses Enter for a newline. The field still holds the colour typed just before, so
  // this is the key that commits it.
  const commit = await slowestKey(page, page.getByRole('textbox', { name: /^Value of/ }), '\n');
  return {
    'opening the page': open,
    'another layer': switchLayer,
    'slowest key of a search': search,
    'slowest frame while scrolling it all': scroll,
    'opening the list of references': list,
    'slowest key in the list of references': reference,
    'slowest key in a value': value,
    'committing a value': commit,
  };
}

/** From a press until the frame after the one that shows what was waited for. */
function untilPainted(page: Page, pressed: string, shown: string): Promise<number> {
  // The locator waits for the element before the clock starts, and the click then happens inside
  // the page, so no round trip to the browser is timed. What is waited for must not be there
  // before the press, or the first frame already ends the wait.
  return page
    .locator(pressed)
    .first()
    .evaluateHandle((element) => element as HTMLElement)
    .then((element) =>
      page.evaluate(
        async ([element, shown]) => {
          // `:has-text()` is Playwright's own and unknown to `querySelectorAll`, so it is taken
          // apart here: `[role=tab]:has-text("Tokens")` becomes `[role=tab]` and `Tokens`. Without
          // it the text is empty, which every element includes.
          const [selector = '', text = ''] = (shown as string).split(':has-text(');
          const isShown = () =>
            [...document.querySelectorAll(selector)].some((one) => one.textContent?.includes(text.slice(1, -2)));
          const start = performance.now();
          (element as HTMLElement).click();
          do await new Promise(requestAnimationFrame);
          while (!isShown());
          // Frame callbacks run before their frame is painted. Only the next one shows that the
          // frame with the awaited element is through.
          await new Promise(requestAnimationFrame);
          return performance.now() - start;
        },
        [element, shown] as const,
      ),
    );
}

/** The browser's own measure: from the key until the frame that answers it. */
async function slowestKey(page: Page, field: ReturnType<Page['locator']>, text: string): Promise<number> {
  await page.evaluate(() => {
    // A new object for each call, so the keys of an earlier field don't count. Observers from
    // earlier calls go on writing to their own objects.
    const slowest = { duration: 0 };
    Object.assign(window, { slowest });
    new PerformanceObserver((list) => {
      for (const { duration } of list.getEntries()) slowest.duration = Math.max(slowest.duration, duration);
    }).observe({ type: 'event', durationThreshold: 16 } as PerformanceObserverInit);
  });
  await field.pressSequentially(text, { delay: 60 });
  // The observer hears of an event only after its frame, so the last key needs this moment before
  // the result is read.
  await page.waitForTimeout(200);
  return page.evaluate(() => (window as unknown as { slowest: { duration: number } }).slowest.duration);
}

/**
 * Scrolls in steps of 400 pixels, one per frame, and keeps the longest gap between two frames.
 * With 2,000 pixels of rows in a view of 800, that is three steps.
 */
function slowestFrame(page: Page): Promise<number> {
  return page.evaluate(async () => {
    const rows = document.querySelector('.token-rows') as HTMLElement;
    let slowest = 0;
    let before = await new Promise<number>(requestAnimationFrame);
    // `scrollTop` can be a fraction while the two heights are rounded. Without the one pixel of
    // tolerance the loop might never end.
    while (rows.scrollTop + rows.clientHeight < rows.scrollHeight - 1) {
      rows.scrollTop += 400;
      const now = await new Promise<number>(requestAnimationFrame);
      slowest = Math.max(slowest, now - before);
      before = now;
    }
    // Back to the top, with a moment to draw, because the next step clicks the first value in the
    // list.
    rows.scrollTop = 0;
    await new Promise((resolve) => setTimeout(resolve, 100));
    return slowest;
  });
}

/**
 * Each call lays the same paths, so it has to come before the application starts and reads them.
 */
async function layProject(size: number): Promise<void> {
  const layer = (token: (group: number, index: number) => string) =>
    Object.fromEntries(
      Array.from({ length: size / PER_GROUP }, (_, group) => [
        `color-${group}`,
        Object.fromEntries(
          Array.from({ length: PER_GROUP }, (_, index) => [`c${index}`, { $value: token(group, index) }]),
        ),
      ]),
    );
  // Two hex digits hold up to 255, so the number may be 51 at most; the indexes end at 49, which
  // gives f5. Groups go through `% 50` for the same reason: group 60 with index 3 becomes #320fc0,
  // and shares its colours with group 10.
  const hex = (number: number) => (number * 5).toString(16).padStart(2, '0');
  await files.lay({
    '.loom-desk/settings.json': {
      termsAcceptedVersion: '2.0',
      apiKey: 'sk-bench',
      projectRoot: join(home, 'project'),
    },
  });
  // Nothing answers there, whatever else runs on this machine.
  await files.lay({ 'project/platforms/react/platform.yml': { storybook: { baseUrl: 'http://127.0.0.1:1' } } });
  await files.lay({ 'project/tokens/brands.json': { active: 'default', brands: ['default'] } });
  await files.lay({
    'project/tokens/default/primitive.tokens.json': {
      color: layer((group, index) => `#${hex(group % 50)}${hex(index)}c0`),
    },
  });
  // Built by the same `layer`, so each reference meets a primitive at the same place: the token c7
  // in group 2 holds `{color.color-2.c7}`. Both layers thus have `size` tokens.
  await files.lay({
    'project/tokens/default/semantic.tokens.json': {
      theme: layer((group, index) => `{color.color-${group}.c${index}}`),
    },
  });
}
