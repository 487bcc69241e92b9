/*
 * Starts one library with its canvas server and checks, from a page that frames the canvas, how
 * stories are listed, rendered, played and zoomed, and how they follow the files on disk. A test
 * sends messages into the frame, then waits for a message back or looks at the DOM. Since the
 * tests share the library, edit and removeAfterTest undo changes when a test ends; others read the
 * same sources and even count the stories. The last test stops the shared server, so it has to
 * stay last.
 */
import { execFile } from 'node:child_process';
import { rm, stat } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { promisify } from 'node:util';
import { type Browser, chromium, type Locator } from 'playwright-core';
import { afterAll, beforeAll, expect, inject, onTestFinished, test, vi } from 'vitest';
import type { CanvasBoardState, CanvasHostMessage } from '../common/canvas/protocol.ts';
import { type CanvasLibrary, canvasLibrary } from './harness/canvas-library.ts';
import { type CanvasPage, openCanvasPage } from './harness/canvas-page.ts';
import { CANVAS_LIBRARY } from './harness/canvas-stories.ts';
import { isListening } from './harness/ports.ts';

let browser: Browser;
let lab: CanvasLibrary;
let url: string;

beforeAll(async () => {
  browser = await chromium.connect(inject('browserEndpoint'));
  lab = await canvasLibrary('canvas-lab', CANVAS_LIBRARY);
  const state = await lab.start();
  expect(state, state.logs.join('\n')).toMatchObject({ status: 'running', reason: null });
  url = state.url ?? '';
}, 180_000);

afterAll(async () => {
  await lab.close();
  await browser.close();
});

/** A story whose file was written just now is listed once the server has noticed the file. */
async function openCanvas(newStory?: string): Promise<CanvasPage> {
  const canvas = await openCanvasPage(browser, url);
  // A list without the new story makes the expectation throw, and waitFor then listens for another
  // index.
  await vi.waitFor(async () => {
    const { stories } = await canvas.hears('index', { hasMore: false });
    if (newStory) expect(stories.map(({ id }) => id)).toContain(newStory);
  });
  return canvas;
}

/** Vite overlooks a folder that goes before it is watched, and lists its stories until another file comes or goes. */
function removeAfterTest(folder: string): void {
  onTestFinished(async () => {
    await rm(lab.library.at(folder), { recursive: true });
    await vi.waitFor(async () => {
      // Asks the server for the generated list itself, because that is what the next page will
      // import.
      const list = await (await fetch(`${url}/.corvalen/canvas/node_modules/src/stories.generated.ts`)).text();
      if (!list.includes(`/${folder}/`)) return;
      // A story file that comes and goes makes Vite list the stories anew. The pauses keep its
      // coming and going apart for the watcher, and the error afterwards makes waitFor look at the
      // list again.
      await lab.library.lay({ 'src/Passing.stories.tsx': 'export default {};\n' });
      await wait(500);
      await rm(lab.library.at('src/Passing.stories.tsx'));
      await wait(500);
      throw new Error(`The stories of ${folder} are still listed.`);
    });
  });
}

const styleOf = (locator: Locator, property: string) =>
  locator.evaluate((element, name) => getComputedStyle(element).getPropertyValue(name), property);

/** Changes a file and puts it back after the test. */
async function edit(path: string, change: (text: string) => string): Promise<void> {
  const text = await lab.library.text(path);
  // Registered before the file is written, so the text is put back even if the change throws.
  // Vitest runs these hooks in reverse order, so two edits of one file end at the text before the
  // first.
  onTestFinished(() => lab.library.lay({ [path]: text }));
  await lab.library.lay({ [path]: change(text) });
}

test('lists the stories as Storybook does, with what can be changed about each', async () => {
  // Takes source and hasMore out of the message so that the rest can be compared exactly. The
  // empty source is a default, which the message's own overrides if it has one.
  const { source, hasMore, ...index } = { source: '', ...(await (await openCanvas()).hears('index')) };
  const { stories, components, ...project } = index;
  expect(project).toEqual({
    type: 'index',
    failures: [],
    toolbar: [
      {
        name: 'theme',
        title: 'Theme',
        items: [
          { value: 'light', title: 'Light' },
          { value: 'dark', title: 'Dark' },
        ],
      },
    ],
    initialGlobals: { theme: 'light' },
    error: null,
  });
  // The ids come from the names of the exports: the second story is called "With an icon" but
  // keeps the id with-icon.
  expect(stories.map(({ id }) => id)).toEqual(
    ['zebra', 'with-icon', 'showcase', 'broken', 'slow', 'played', 'toggled', 'field'].map(
      (name) => `lab-tag--${name}`,
    ),
  );
  const argTypes = {
    children: { control: 'text' },
    // The default comes from the component's source.
    tone: { control: 'radio', options: ['plain', 'loud'], defaultValue: "'plain'" },
  };
  expect(stories[0]).toEqual({
    id: 'lab-tag--zebra',
    title: 'Lab/Tag',
    name: 'Zebra',
    exportName: 'Zebra',
    importPath: 'src/Tag/Tag.stories.tsx',
    componentName: 'Tag',
    hasPlay: false,
    layout: 'padded',
    args: { children: 'New', tone: 'loud' },
    argTypes,
    unsupportedArgs: ['onPress'],
    argsLive: true,
    slots: {},
  });
  expect(stories[1]).toMatchObject({
    name: 'With an icon',
    layout: 'centered',
    args: { children: 'New' },
    slots: { icon: { component: 'Tag', label: 'Tag', props: { tone: 'inner', children: 'i' }, fixedProps: [] } },
  });
  // Two digits for a story, argsLive and then hasPlay, in the order of the ids above. Thus 11 is
  // played, the one story with a play function, and 00 stands for showcase, broken and field,
  // whose args have no live effect.
  expect(stories.map(({ argsLive, hasPlay }) => [argsLive, hasPlay].map(Number).join(''))).toEqual(
    '10 10 00 00 10 11 10 00'.split(' '),
  );
  expect(components).toEqual([
    { name: 'Tag', importPath: 'src/Tag/Tag.stories.tsx', props: { children: 'New', tone: 'loud' }, argTypes },
  ]);
});

test('renders a story with loaders, decorators, globals and args, as its Storybook would', async () => {
  const canvas = await openCanvas();
  const theme = () => canvas.canvas.locator('html').getAttribute('data-theme');
  await canvas.select('lab-tag--zebra', { children: 'Mine' }, { theme: 'light' });
  // One selector checks several steps at once: the title has the loader's result and the theme
  // from the globals, and the class shows that the tone was mapped on its way to the component.
  const tag = canvas.canvas.locator('section[title="loaded light"] > .tag--mapped');
  expect([await tag.textContent(), await theme()]).toEqual(['Mine', 'light']);
  expect(await styleOf(canvas.canvas.locator('section'), 'letter-spacing')).toBe('1px');

  expect(await (await fetch(`${url}/files/two%20words.txt`)).text()).toBe('As it is');

  await canvas.forget();
  // Sends the globals alone. The text must still be "Mine" afterwards, so the args of the last
  // select have to be kept.
  await canvas.send({ type: 'globals', globals: { theme: 'dark' } });
  await canvas.hears('status', { phase: 'ready' });
  await canvas.canvas.locator('section[title="loaded dark"]').getByText('Mine').waitFor();
  expect(await theme()).toBe('dark');

  await canvas.select('lab-tag--with-icon');
  const inner = canvas.canvas.locator('.tag .tag');
  expect(await inner.textContent()).toBe('i');
  // An element can't be sent in a message, so the arg for a slot names a component and its props.
  // Null empties the slot, and empty args bring back what the story itself puts there.
  const put = (component: string | null) =>
    canvas.send({ type: 'args', args: { icon: { $$corvalenSlot: { component, props: { tone: 'chosen' } } } } });
  await put('Tag');
  await canvas.canvas.locator('.tag .tag--chosen').waitFor();
  await put(null);
  await inner.waitFor({ state: 'detached' });
  await canvas.send({ type: 'args', args: {} });
  await canvas.canvas.locator('.tag .tag--inner').waitFor();

  // Some stories set their own args.
  await canvas.select('lab-tag--toggled');
  await canvas.canvas.getByText('Off').click();
  await canvas.canvas.getByText('On').waitFor();
});

test('the component that the address names is there first, and stays as it is when the others are listed', async () => {
  await lab.library.lay({
    'src/Other/Other.stories.tsx': "export default {};\nexport const One = { render: () => 'One' };\n",
  });
  removeAfterTest('src/Other');
  // The part after # names the component whose stories come first. The first index has its one
  // story and hasMore true; the second has 9, with the 8 of Tag.
  const canvas = await openCanvasPage(browser, `${url}#Other`);
  const ids = async () => (await canvas.received('index')).map(({ stories }) => stories.length);
  await canvas.hears('index', { hasMore: true });
  expect(await ids()).toEqual([1]);
  const select = { type: 'select', storyId: 'lab-other--one', args: {}, globals: {} } as const;
  await canvas.send(select);
  // React knows nothing of this class, so it is gone if the section is made anew. Finding it after
  // the second select shows that the same element was kept.
  await canvas.canvas.locator('section').evaluate((element) => element.classList.add('typed-into'));
  await canvas.hears('index', { hasMore: false });
  expect(await ids()).toEqual([1, 9]);
  await canvas.forget();
  await canvas.send(select);
  await canvas.hears('status', { phase: 'ready' });
  expect(await canvas.canvas.locator('section.typed-into').count()).toBe(1);
});

test('runs a play function on the story as it is shown, and tells how it went', async () => {
  const canvas = await openCanvas();
  await canvas.select('lab-tag--played');
  await canvas.send({ type: 'play' });
  await canvas.hears('play-result', { storyId: 'lab-tag--played', ok: true });
  // Both go in one call, so the play function must run on the story with the new args. Its error
  // names "Other" because the text it finds has changed.
  await canvas.send({ type: 'args', args: { children: 'Other' } }, { type: 'play' });
  expect((await canvas.hears('play-result', { ok: false })).error).toContain("'Other'");
});

test('a story that fails says why in its place, and the next one is shown all the same', async () => {
  const canvas = await openCanvas();
  const failures = { broken: 'No such tone', gone: 'There is no story “lab-tag--gone”.' };
  for (const [name, error] of Object.entries(failures)) {
    await canvas.send({ type: 'select', storyId: `lab-tag--${name}`, args: {}, globals: {} });
    await canvas.hears('status', { storyId: `lab-tag--${name}`, phase: 'error', error });
    await canvas.canvas.locator('#corvalen-canvas-root').getByText(error).waitFor();
  }
  await canvas.select('lab-tag--zebra');
});

test('a story that doesn’t load says so, keeps nobody else waiting, and comes late with the newest args', async () => {
  await lab.library.lay({
    'src/Stuck/Stuck.stories.tsx': `export default {};
export const One = { loaders: [() => new Promise((done) => { window.finish = done; })], render: ({ text }) => <b>{text}</b> };
`,
  });
  removeAfterTest('src/Stuck');
  const storyId = 'lab-stuck--one';
  const canvas = await openCanvas(storyId);
  const error = 'The story didn’t load within 10 seconds.';
  await canvas.select('lab-tag--zebra');
  // From here on the page's timers run on a clock that the test moves, so ten seconds pass at
  // once. The story before was selected with the real one.
  await canvas.page.clock.install();
  const begin = async (...messages: CanvasHostMessage[]) => {
    await canvas.forget();
    await canvas.send(...messages);
  };

  // The args arrive while the loader is still waiting. They have to replace those of the select,
  // so that "New" and not "Old" appears once the loader is done.
  await begin({ type: 'select', storyId, args: { text: 'Old' }, globals: {} }, { type: 'args', args: { text: 'New' } });
  // Waits until loading has begun before it moves the clock. Otherwise the ten seconds could pass
  // before the timer for them was set.
  await canvas.hears('status', { storyId, phase: 'loading' });
  await canvas.page.clock.runFor(10_000);
  await canvas.hears('status', { storyId, phase: 'error', error });
  expect(await canvas.canvas.locator('.tag').count()).toBe(0);
  await canvas.canvas.locator('html').evaluate(() => (window as unknown as { finish(): void }).finish());
  await canvas.hears('status', { storyId, phase: 'ready' });
  await canvas.canvas.getByText('New').waitFor();

  // The story is loaded again for the check, and its loader makes a new promise that nobody
  // resolves, so this runs into the time limit too.
  await begin({ type: 'a11y', storyIds: [storyId] });
  await canvas.hears('a11y-progress');
  await canvas.page.clock.runFor(10_000);
  await canvas.hears('a11y-error', { message: error });

  // The stuck story comes first on purpose: its row has to show the error and the one after it
  // must still be filled.
  const rows = [storyId, 'lab-tag--zebra'].map((id) => ({ storyId: id, label: id, args: {}, canDisable: false }));
  await begin({ type: 'board', board: { rows, states: [], omitted: 0 } });
  await canvas.hears('status', { phase: 'loading' });
  await canvas.page.clock.runFor(10_000);
  await canvas.canvas.getByText(error).waitFor();
  await canvas.canvas.locator('.tag').waitFor();
});

test('of two stories selected at once only the second is shown', async () => {
  const canvas = await openCanvas();
  // Just sends the message and doesn't wait for the story to be ready, so the second select
  // arrives while the first is loading.
  const select = (name: string) =>
    canvas.send({ type: 'select', storyId: `lab-tag--${name}`, args: {}, globals: {} } as const);
  await select('slow');
  await select('field');
  await canvas.hears('status', { storyId: 'lab-tag--field', phase: 'ready' });
  // The first one takes a second to load.
  await canvas.page.waitForTimeout(1500);
  expect(await canvas.canvas.locator('.tag').count()).toBe(0);
  // The exact list leaves no place for a late "ready" of the slow story, which would mean that it
  // was drawn after all.
  expect((await canvas.received('status')).map(({ storyId, phase }) => `${storyId} ${phase}`)).toEqual([
    'lab-tag--slow loading',
    'lab-tag--field loading',
    'lab-tag--field ready',
  ]);

  // Playing loads the story anew.
  await canvas.select('lab-tag--slow');
  await canvas.send({ type: 'play' });
  await canvas.select('lab-tag--field');
  await canvas.hears('play-result', { storyId: 'lab-tag--slow' });
  expect(await canvas.canvas.locator('.tag').count()).toBe(0);
});

test('follows edits on disk: what is new appears, what breaks is explained, what is mended comes back', async () => {
  const generated = lab.library.at('.corvalen/canvas/node_modules/src/stories.generated.ts');
  // Taken before the edits and compared further down. Edits within files that are listed already
  // must not write the list anew.
  const { mtimeMs } = await stat(generated);
  const canvas = await openCanvas();
  await canvas.select('lab-tag--zebra', { children: 'Kept' });
  // Playwright matches a part of the name here, so the same locator still finds the button when it
  // reads "!Kept".
  const tag = canvas.canvas.getByRole('button', { name: 'Kept' });

  await edit('src/Tag/Tag.css', (text) => text.replace('rgb(1, 1, 1)', 'rgb(9, 9, 9)'));
  await expect.poll(() => styleOf(tag, 'color')).toBe('rgb(9, 9, 9)');
  await edit('src/Tag/Tag.tsx', (text) => text.replace('{icon}', '{icon}<i>!</i>'));
  await canvas.canvas.getByRole('button', { name: '!Kept' }).waitFor();
  // None of these changes needed a new page.
  expect(await canvas.received('index')).toHaveLength(0);

  const sound = await lab.library.text('src/Tag/Tag.tsx');
  await lab.library.lay({ 'src/Tag/Tag.tsx': sound.replace('</button>', '') });
  const [failure] = (await canvas.hears('index', { stories: [] })).failures;
  expect(failure).toMatchObject({ importPath: 'src/Tag/Tag.stories.tsx' });
  expect(failure?.message).toMatch(/^src\/Tag\/Tag\.tsx:3: /);
  expect(failure?.frame).toContain('disabled={disabled}');
  await canvas.send({ type: 'select', storyId: 'lab-tag--zebra', args: {}, globals: {} });
  await canvas.hears('status', { phase: 'error', error: failure?.message });
  await lab.library.lay({ 'src/Tag/Tag.tsx': sound });
  await canvas.hears('index', { failures: [] });
  await canvas.select('lab-tag--zebra');

  // The same story, selected once more after its file was listed again, still has somebody who hears of its faults.
  await canvas.select('lab-tag--zebra');
  // This parses well and fails when the component renders, so it arrives as the status of a story.
  // The mistake before it kept the file from loading and came as a failure in the index.
  await edit('src/Tag/Tag.tsx', (text) => text.replace('{icon}', '{icon.no.such}'));
  await canvas.hears('status', { phase: 'error' });
  await canvas.canvas.getByText(/reading 'such'|undefined/).waitFor();
  await lab.library.lay({ 'src/Tag/Tag.tsx': sound });
  await canvas.hears('index', { failures: [] });
  await canvas.select('lab-tag--zebra');

  expect((await stat(generated)).mtimeMs).toBe(mtimeMs);

  await canvas.forget();
  // The component it imports isn't laid until the end of the test, so up to then this file fails
  // beside the sound ones.
  const story = "import { Chip } from './Chip';\nexport default { component: Chip };\nexport const Only = {};\n";
  await lab.library.lay({ 'src/Chip/Chip.stories.tsx': story });
  await canvas.hears('index', { failures: [{ importPath: 'src/Chip/Chip.stories.tsx' }] });
  await canvas.calms('index');

  // A file that fails has no part in the edits of others.
  await canvas.select('lab-tag--zebra', { children: 'Kept' });
  await canvas.forget();
  await edit('src/Tag/Tag.css', (text) => text.replace('rgb(9, 9, 9)', 'rgb(5, 5, 5)'));
  await expect.poll(() => styleOf(tag, 'color')).toBe('rgb(5, 5, 5)');
  await edit('src/Tag/Tag.tsx', (text) => text.replace('{icon}', '{icon}<i>!</i>'));
  await canvas.canvas.getByRole('button', { name: '!Kept' }).waitFor();
  expect(await canvas.received('index')).toHaveLength(0);
  await lab.library.lay({ 'src/Chip/Chip.tsx': 'export const Chip = () => <b>chip</b>;\n' });
  await canvas.hears('index', { failures: [] });
  await canvas.select('lab-chip--only');
});

test('the library’s settings for Vite count as soon as they are saved', async () => {
  const canvas = await openCanvas();
  await canvas.forget();
  const settings = await lab.library.text('config/vite.ts');
  // The new define has to get to the server without a restart by the test. The index that follows
  // tells that the page has come back.
  await lab.library.lay({ 'config/vite.ts': settings.replace('default {', 'default { define: { TONE: \'"new"\' },') });
  await canvas.hears('index');
  // Vite puts what define holds into this module during development, so the name shows up there
  // once the new settings are in use.
  expect(await (await fetch(`${url}/@vite/env`)).text()).toContain('TONE');
});

test('stories and settings that Storybook’s factories make count like plain ones', async () => {
  // Wraps the exported object in definePreview. The first replacement opens the call, and the
  // second turns the closing brace at the very end of the file into "});".
  await edit('.storybook/preview.tsx', (text) =>
    `import { definePreview } from '@storybook/react-vite';\n${text}`
      .replace('export default {', 'export default definePreview({')
      .replace(/};\s*$/, '});\n'),
  );
  await lab.library.lay({
    'src/Made/Made.stories.tsx': `import preview from '../../.storybook/preview';
const meta = preview.meta({});
export const One = meta.story({ render: () => <b>Made</b> });
`,
  });
  removeAfterTest('src/Made');
  const canvas = await openCanvas('lab-made--one');
  expect((await canvas.received('index')).at(-1)?.toolbar).toMatchObject([{ name: 'theme' }]);
  await canvas.select('lab-made--one', {}, { theme: 'dark' });
  await canvas.canvas.locator('section[title="loaded dark"]').getByText('Made').waitFor();
});

test('a story file whose code never ends is named, and the next page does without it until it is mended', async () => {
  const importPath = 'src/Endless/Endless.stories.tsx';
  // The loop is in a file that the story file imports, so the canvas has to name the story file
  // that led to it. The import of Tag.css gives it something in common with the sound stories, for
  // the edit below.
  await lab.library.lay({
    'src/Endless/part.ts': 'for (;;);',
    [importPath]:
      "import './part';\nimport '../Tag/Tag.css';\nexport default {};\nexport const One = { render: () => null };\n",
  });
  removeAfterTest('src/Endless');
  const stuck = await openCanvasPage(browser, `${url}/?one-by-one`);
  // The page tells which file it is about to run before it runs it. Once the loop has begun it
  // can't send anything, so this message is the way to learn the culprit.
  await stuck.hears('running-file', { importPath });
  // Vite knows what the file imports once it has sent it, which it may not have by now.
  await (await fetch(`${url}/${importPath}`)).text();
  await stuck.page.close();
  // The address holds a time and the file to leave out. The time counts: a page that opens this
  // same address after the file was mended lists it without a failure, as the later page further
  // down shows.
  const without = `${url}/?${new URLSearchParams({ without: `${Date.now()} ${importPath}` })}`;
  const canvas = await openCanvasPage(browser, without);
  const index = await canvas.hears('index', { failures: [{ importPath }] });
  expect(index.stories.length).toBeGreaterThan(1);
  // What others have got over is no reason to run it again.
  await edit('src/Tag/Tag.css', (text) => `${text}\n`);
  // Tag.css is also imported by the endless file, so the change does concern it, yet the loop in
  // part.ts is still there. If the file were run again now, the page would hang and the steps
  // below would fail.
  await canvas.hears('changed', { importPaths: expect.arrayContaining([importPath]) });
  await lab.library.lay({ 'src/Endless/part.ts': '' });
  await canvas.hears('index', { failures: [] });
  await canvas.select('lab-endless--one');
  // Nor does it have to be mended while a page is there.
  const later = await openCanvasPage(browser, without);
  await later.hears('index', { failures: [], hasMore: false });
  await later.page.close();
  // A loop that comes with an edit is none of what is shown.
  await lab.library.lay({ 'src/Endless/part.ts': 'for (;;);' });
  // Like the name of the running file, this has to be sent before the new code runs, because the
  // loop lets nothing out afterwards.
  await canvas.hears('evaluating', { isRunning: true });
});

test('beside a story with a mistake, a first start shows the others, and no file of the page stays in the browser', async () => {
  // Has a library of its own, because the point is a first start with the mistake already there,
  // and the shared one is running.
  const other = await canvasLibrary('canvas-mistake', {
    'src/components/Bad.stories.jsx': 'import {\nexport default {};\n',
    'src/components/Good.stories.jsx':
      'export default {};\nexport const Good = { render: () => <p>All is well</p> };\n',
  });
  onTestFinished(other.close);
  const state = await other.start();
  const canvas = await openCanvasPage(browser, state.url ?? '');
  await canvas.hears('index', { hasMore: false });
  await canvas.select('good--good');
  await canvas.canvas.getByText('All is well').waitFor();
  // Vite has browsers keep what it gives a version. The list of stories is another one tomorrow.
  const entry = await (await fetch(`${state.url}/.corvalen/canvas/node_modules/src/main.ts`)).text();
  // Looks at the import as the server has rewritten it. It must end in .ts, without the ?v= that
  // Vite adds to packages in node_modules and that lets a browser keep the file for good.
  expect(entry.match(/"[^"]*stories\.generated[^"]*"/)?.[0]).toMatch(/\.ts"$/);
});

test('a page that came while Vite bundled packages anew loads by itself again', async () => {
  const canvas = await openCanvas();
  // Vite answers 504 for a bundled package that is out of date. This does so once, so the page
  // that asks must load again by itself for the index to come.
  await canvas.page.route('**/.vite-corvalen-canvas/deps/**', (route) => route.fulfill({ status: 504 }), { times: 1 });
  await canvas.forget();
  await canvas.send({ type: 'reload' });
  await canvas.hears('index');
});

test('a board opens at the width of the window, and a story by itself as large as ever', async () => {
  const canvas = await openCanvas();
  // Four states beside the plain look make a row of five cells, which is wider than 320 pixels at
  // zoom 1. So the board has to start smaller.
  await canvas.page.setViewportSize({ width: 320, height: 400 });
  await canvas.select('lab-tag--zebra');
  const rows = [{ storyId: 'lab-tag--zebra', label: 'Zebra', args: { children: 'Cell' }, canDisable: true }];
  await canvas.send({ type: 'board', board: { rows, states: ['hover', 'focus', 'active', 'disabled'], omitted: 0 } });
  const zoom = async () => (await canvas.hears('viewport')).zoom;
  await expect.poll(zoom).toBeLessThan(1);
  // Its headings can be read nevertheless.
  expect((await canvas.canvas.locator('.corvalen-board__caption').boundingBox())?.height).toBeCloseTo(24, 0);
  const last = await canvas.canvas.getByRole('button', { name: 'Cell' }).last().boundingBox();
  expect((last?.x ?? 0) + (last?.width ?? 0)).toBeLessThanOrEqual(320);
  await canvas.send({ type: 'board', board: null });
  await expect.poll(zoom).toBe(1);
});

test('a board shows the looks of a component that need a pointer, without one', async () => {
  const canvas = await openCanvas();
  await canvas.select('lab-tag--zebra');
  const states: CanvasBoardState[] = ['hover', 'active', 'disabled'];
  const rows = [
    { storyId: 'lab-tag--zebra', label: 'Zebra', args: { children: 'Cell' }, canDisable: true },
    { storyId: 'lab-tag--broken', label: 'Broken', args: {}, canDisable: false },
  ];
  await canvas.forget();
  await canvas.send({ type: 'board', board: { rows, states, omitted: 8 } });
  await canvas.hears('status', { phase: 'ready' });
  const colours = async () => {
    // The cells stand in the order of the board: plain, hover, active, disabled. Each state has a
    // colour of its own in the library's CSS, so a state that isn't applied shows as a wrong
    // number in its place.
    const cells = await canvas.canvas.getByRole('button', { name: 'Cell' }).all();
    return Promise.all(cells.map((cell) => styleOf(cell, 'background-color')));
  };
  // The rule for `:active` stands in a media query that applies, another one for `:hover` in one that doesn't.
  await expect.poll(colours).toEqual(['rgb(240, 240, 240)', 'rgb(2, 2, 2)', 'rgb(3, 3, 3)', 'rgb(5, 5, 5)']);
  // The broken story fails in its plain, hover and active cells. It has none for disabled because
  // of canDisable false, which makes 3 and not 4.
  expect(await canvas.canvas.getByText('No such tone').count()).toBe(3);
  await canvas.canvas.getByText('8 more rows have no room on this board.').waitFor();
  const { nodes } = await canvas.hears('tree');
  expect(nodes.map(({ kind, label }) => `${kind} ${label}`).slice(0, 2)).toEqual(['cell Zebra', 'cell Zebra · Hover']);
  await canvas.send({ type: 'pointer-mode', mode: 'annotate' });
  await canvas.canvas.locator('body.corvalen-annotating').waitFor();
  // The second cell is the one for hover, so the payload has to name the state along with the
  // story.
  await canvas.canvas.getByRole('button', { name: 'Cell' }).nth(1).click();
  const { payload } = await canvas.hears('annotate');
  expect(payload.cell).toEqual({ storyId: 'lab-tag--zebra', label: 'Zebra · Hover' });
  await canvas.send({ type: 'pointer-mode', mode: 'none' });
  // Until the mode has ended, the click on the row's heading would be taken for an annotation and
  // open nothing.
  await canvas.canvas.locator('body.corvalen-annotating').waitFor({ state: 'detached' });

  await canvas.canvas.getByRole('button', { name: 'Zebra' }).click();
  await canvas.hears('open-story', { storyId: 'lab-tag--zebra' });
  await canvas.forget();
  await canvas.send({ type: 'board', board: null });
  // The story selected before the board is back without another select, and its single tag shows
  // that the cells are gone.
  await canvas.hears('status', { storyId: 'lab-tag--zebra', phase: 'ready' });
  expect(await canvas.canvas.locator('.tag').count()).toBe(1);
});

test('a dialog counts as a part of its story, and hides no other story of a board', async () => {
  await lab.library.lay({
    'src/Ask/Ask.stories.tsx': `import { createPortal } from 'react-dom';
export default {};
const over = { position: 'fixed', inset: 0 };
export const Open = { render: () => createPortal(<div style={over}><form className="ask"><img src="/x.png" /></form></div>, document.body) };
`,
  });
  removeAfterTest('src/Ask');
  const storyId = 'lab-ask--open';
  const canvas = await openCanvas(storyId);
  await canvas.select(storyId);
  const { nodes } = await canvas.hears('tree');
  // The form is rendered into body, outside the canvas's root, and has to be in the tree
  // nevertheless. The div around it, which has no class, isn't named.
  expect(nodes.at(-1)).toMatchObject({ label: '.ask', children: [{ label: '<img>' }] });
  await canvas.send({ type: 'a11y', storyIds: [storyId] });
  const [result] = (await canvas.hears('a11y-result')).results;
  expect(result?.violations.map(({ id }) => id)).toContain('image-alt');

  const rows = [storyId, 'lab-tag--zebra'].map((id) => ({ storyId: id, label: id, args: {}, canDisable: false }));
  await canvas.send({ type: 'board', board: { rows, states: [], omitted: 0 } });
  // In a board the overlay would lie over the other rows, so its row has a text in its place and a
  // button that opens the story by itself.
  await canvas.canvas.getByText('Opens over the whole page. Show it on its own.').waitFor();
  await canvas.canvas.getByRole('button', { name: storyId }).click();
  await canvas.hears('open-story', { storyId });
});

test('a click means the element while the studio says so, also on a disabled one, and typing stays typing', async () => {
  const canvas = await openCanvas();
  await canvas.select('lab-tag--zebra', { disabled: true });
  await canvas.send({ type: 'pointer-mode', mode: 'annotate' });
  await canvas.canvas.locator('body.corvalen-annotating').waitFor();
  // A browser gives a disabled button no click events, and Playwright would wait for it to be
  // enabled. With force the pointer is pressed there anyway, and the canvas has to find the
  // element by itself.
  await canvas.canvas.locator('.tag').click({ force: true });
  const { payload } = await canvas.hears('annotate');
  // The selector goes by place from the root, so it needs no class or id. The rectangle has the 16
  // pixels of the padded layout before it.
  expect(payload).toEqual({
    selector: '#corvalen-canvas-root > :nth-child(1) > :nth-child(1) > :nth-child(1)',
    label: 'button.tag “New”',
    rect: { x: 16, y: 16, width: 100, height: 40 },
    components: ['Tag'],
  });

  await canvas.send({ type: 'pointer-mode', mode: 'none' });
  await canvas.select('lab-tag--field');
  await canvas.canvas.getByLabel('Field').click();
  // These keys are shortcuts elsewhere on the canvas, such as i for inspecting. In a field they
  // have to arrive as text.
  await canvas.page.keyboard.type('ic-+');
  expect(await canvas.canvas.getByLabel('Field').inputValue()).toBe('ic-+');
  await canvas.page.mouse.click(600, 300);
  await canvas.page.keyboard.type('i');
  await canvas.page.keyboard.press('Escape');
  await canvas.hears('escape');
  // One entry, for the i typed after the click beside the field. The i typed into the field must
  // not have added another, and its - and + must not have zoomed.
  expect(await canvas.received('toggle-pointer')).toMatchObject([{ mode: 'inspect' }]);
  expect(await canvas.received('viewport')).toEqual([]);
});

test('zooms about the pointer, pans without pressing what is there, and fits', async () => {
  const canvas = await openCanvas();
  await canvas.select('lab-tag--zebra');
  const tag = canvas.canvas.locator('.tag');
  const { mouse, keyboard } = canvas.page;
  const box = async () => Object.values((await tag.boundingBox()) ?? {}).map(Math.round);
  const zoomsTo = (zoom: number) => canvas.hears('viewport', { zoom });

  // The middle of the tag stays where it is.
  await mouse.click(600, 300);
  // The middle of the tag: it starts at 16, 16 and measures 100 by 40, which gives 66, 36.
  await mouse.move(66, 36);
  await keyboard.down('Control');
  // The zoom grows by e to the power of the distance over 100, so 100 × ln 2 doubles it. About 66,
  // 36 the tag then begins at 66 - 100 = -34 and 36 - 40 = -4.
  await mouse.wheel(0, -100 * Math.LN2);
  await expect.poll(box).toEqual([-34, -4, 200, 80]);
  // One notch of a mouse wheel, and back.
  await mouse.wheel(0, -120);
  // By that formula 120 would multiply the zoom by more than 3. A notch is held to a factor of 1.2
  // instead, so 2 becomes 2.4, and the notch back ends at 2 again.
  await canvas.hears('viewport', { zoom: expect.closeTo(2.4) });
  await mouse.wheel(0, 120);
  await keyboard.up('Control');
  await expect.poll(box).toEqual([-34, -4, 200, 80]);

  await keyboard.down(' ');
  await mouse.down();
  await mouse.move(166, 136);
  await mouse.up();
  await keyboard.up(' ');
  // The pointer went 100 pixels right and down, and the tag with it: from -34, -4 to 66, 96. The
  // button under the pointer must not have taken the focus, which is what the next check is for.
  expect(await box()).toEqual([66, 96, 200, 80]);
  expect(await tag.evaluate((element) => element === document.activeElement)).toBe(false);

  await keyboard.press('Shift+Digit0');
  await zoomsTo(1);
  expect(await styleOf(canvas.canvas.locator('#corvalen-canvas-root'), 'transform')).toBe('none');
  // Pairs of what is sent and what the zoom becomes. Fitting leaves 32 pixels at either side:
  // (1200 - 64) / 1168 is about 0.97. Numbers are held between 0.25 and 4.
  for (const [sent, zoom] of [
    // The decorator is as wide as the window without its padding.
    ['fit', (1200 - 64) / 1168],
    [0.1, 0.25],
    [10, 4],
  ] as const) {
    await canvas.send({ type: 'zoom', zoom: sent });
    await zoomsTo(zoom);
  }

  // In a smaller window the middle is still the middle.
  for (const zoom of [1, 0.5]) await canvas.send({ type: 'zoom', zoom });
  const { x = 0, y = 0 } = (await tag.boundingBox()) ?? {};
  await canvas.page.setViewportSize({ width: 800, height: 500 });
  // At zoom 0.5 the middle of the window stays put, so the tag is at half the middle plus half of
  // its own 16 pixels. The middle moves from 600, 350 to 400, 250, which takes 100 and 50 off the
  // tag's place; its size is half of 100 by 40.
  await expect.poll(box).toEqual([x - 100, y - 50, 50, 20].map(Math.round));
});

test('what is zoomed stays in sight, also once the page has loaded anew and for another story', async () => {
  const canvas = await openCanvas();
  const tag = canvas.canvas.locator('.tag').first();
  // Goes by the top left corner of the tag alone, so a tag with just its left edge outside counts
  // as out of sight. One that isn't there gets -1 and counts as out of sight, too.
  const isInSight = async () => {
    const { x = -1, y = -1 } = (await tag.boundingBox()) ?? {};
    return x >= 0 && y >= 0 && x < 1200 && y < 700;
  };
  for (const storyId of ['lab-tag--zebra', 'lab-tag--with-icon']) {
    await canvas.select(storyId);
    for (const zoom of [1, 2, 3]) await canvas.send({ type: 'zoom', zoom });
    await canvas.hears('viewport', { zoom: 3 });
    expect(await isInSight(), storyId).toBe(true);

    await canvas.forget();
    await canvas.send({ type: 'reload' });
    await canvas.hears('index');
    // The new page gets the zoom in the same call as the story, so the zoom can arrive before
    // there is anything to keep in sight.
    await canvas.send({ type: 'select', storyId, args: {}, globals: {} }, { type: 'zoom', zoom: 3 });
    await canvas.hears('viewport', { zoom: 3 });
    expect(await isInSight(), storyId).toBe(true);
  }
  await canvas.page.mouse.wheel(5000, 5000);
  await canvas.select('lab-tag--zebra');
  await expect.poll(isInSight).toBe(true);

  // An edge of it is left. The designer has put it there; another story begins whole.
  await canvas.page.mouse.wheel(60, 0);
  await expect.poll(isInSight).toBe(false);
  await canvas.select('lab-tag--zebra');
  expect(await isInSight()).toBe(false);
  await canvas.select('lab-tag--with-icon');
  await expect.poll(isInSight).toBe(true);

  // Whoever has one fitted wants to see all of the next one, too.
  await canvas.send({ type: 'zoom', zoom: 'fit' });
  await canvas.hears('viewport', { isFit: true });
  await canvas.select('lab-tag--zebra');
  await canvas.hears('viewport', { isFit: true });
});

test('speaks only with the page that frames it, and only where the studio can be', async () => {
  const canvas = await openCanvas();
  await canvas.forget();
  await canvas.page.evaluate(() => {
    // A second frame in the same page sends a well-formed message to the canvas, which is
    // frames[0]. It isn't the page that frames the canvas, so no status may follow. "sent" tells
    // the test that the message is on its way.
    const stranger = document.body.appendChild(document.createElement('iframe'));
    stranger.srcdoc = `<script>
      parent.frames[0].postMessage({ source: 'corvalen-canvas', type: 'select', storyId: 'lab-tag--zebra', args: {}, globals: {} }, '*');
      parent.postMessage('sent', '*');
    </script>`;
    return new Promise((resolve) => window.addEventListener('message', ({ data }) => data === 'sent' && resolve(null)));
  });
  await canvas.page.waitForTimeout(300);
  expect(await canvas.received('status')).toEqual([]);

  // Another name for this machine, which any web page could take.
  const elsewhere = await openCanvasPage(browser, url, 'elsewhere.localhost');
  await elsewhere.page.waitForLoadState('networkidle');
  await elsewhere.send({ type: 'select', storyId: 'lab-tag--zebra', args: {}, globals: {} });
  await elsewhere.page.waitForTimeout(300);
  // Nothing at all may arrive here, not even the index that a page otherwise sends without being
  // asked.
  expect(await elsewhere.page.evaluate(() => window.received)).toEqual([]);
});

test('hands no story the secrets of the library', async () => {
  // The plain text file is the counterpart: it shows that files of the library are served, so that
  // the 403 of the others comes from their names. The query ?raw must not get around that.
  await lab.library.lay({ '.npmrc': 'token', '.dev.vars': 'token', 'notes.txt': 'notes' });
  const statusOf = async (path: string) => (await fetch(new URL(path, url))).status;
  expect(await Promise.all(['/notes.txt', '/.npmrc', '/.dev.vars?raw'].map(statusOf))).toEqual([200, 403, 403]);
});

test('leaves no trace in the library’s git status, package and port', async () => {
  const run = async (command: string, ...args: string[]) =>
    (await promisify(execFile)(command, args, { cwd: lab.library.root })).stdout;
  // Ignores node_modules alone, so anything else that the canvas left in the library would be
  // named by git status, file by file.
  await lab.library.lay({ '.gitignore': 'node_modules' });
  await run('git', 'init', '-q');
  expect(await run('git', 'status', '--porcelain', '--untracked-files=all')).not.toMatch(/\.corvalen|vite-/);
  expect(await run('npm', 'pack', '--dry-run', '--json')).not.toMatch(/\.corvalen|canvas-config/);
  // Every other test of this file needs the server or its address, so it can be stopped only here.
  // After that the port has to be free again.
  await lab.server.stop();
  expect(await isListening(Number(new URL(url).port))).toBe(false);
});
