import '../../e2e/harness/stood-in-browser.ts';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { PNG } from 'pngjs';
import { afterAll, expect, onTestFinished, test } from 'vitest';
import type { InteractionState } from '../../common/checks/visual-tests.ts';
import { browserOrExplain } from '../../desktop/find-browser.ts';
import { freshProject } from '../../e2e/harness/project.ts';
import { StandInServer } from '../../stand-ins/stand-in-server.ts';
import { closeEverything } from '../process/quitting.ts';
import { runQueryDom } from './dom-queries.ts';
import { runVisualTest } from './visual-tests.ts';

afterAll(() => closeEverything());

const BUTTON = `<style>
  body { margin: 0 }
  button { border: 0; width: 80px; height: 30px; background: rgb(0, 0, 255) }
  button:hover { background: rgb(0, 255, 0) }
  button:focus-visible { outline: 0; background: rgb(255, 255, 0) }
  button:active { background: rgb(255, 0, 0) }
</style><button class="btn btn--wide">Save</button>`;
const OF_STORYBOOK = '<div class="sb-wrapper" hidden><button class="btn">Set string</button></div>';
const STORY = { type: 'story', title: 'Forms/Save Button', importPath: './src/save/index.stories.tsx' };

type Story = { name: string; content: string; type?: string } | { name: string; page: string };

/** A Storybook of plain pages. The stories can be changed while it runs. */
async function storybookWith(stories: Record<string, Story>) {
  const server = new StandInServer();
  const entries = Object.entries(stories).map(([id, { name, ...rest }]) => {
    return [id, { ...STORY, id, name, ...('type' in rest && { type: rest.type }) }];
  });
  server.on('GET', '/index.json', () => ({ body: { v: 5, entries: Object.fromEntries(entries) } }));
  server.on('GET', '/iframe.html', ({ query: { id = '' } }) => {
    const story = stories[id] as Story;
    const page =
      'page' in story
        ? story.page
        : `<div id="storybook-root" style="width: fit-content">${story.content}</div>${OF_STORYBOOK}`;
    const preview = `<script>__STORYBOOK_PREVIEW__ = { currentRender: { id: '${id}', phase: 'finished' } }</script>`;
    return page ? { headers: { 'content-type': 'text/html; charset=utf-8' }, body: page + preview } : { status: 0 };
  });
  await server.start();
  onTestFinished(() => server.stop());
  const project = await freshProject();
  const place = {
    storybook: {
      address: server.address,
      folder: 'platforms/vue/ds-lib',
      storyFileOf: (name: string) => `${name}.stories.ts`,
    },
    baselinesDir: project.at('.visual-baselines'),
    standInBrowser: browserOrExplain() as string | null,
  };
  return { place, server, stories, project };
}

const box = (colour: string, width = 100) =>
  `<div style="width: ${width}px; height: 100px; background: ${colour}">${'<i></i>'}</div>`;

function read(picture: string) {
  const { data, width, height } = PNG.sync.read(Buffer.from(picture, 'base64'));
  const [red, green, blue] = data.subarray(4 * (5 * width + 5));
  return { size: `${width} × ${height}`, colour: `${red} ${green} ${blue}` };
}

test('shows every story in every state, and leaves none of them behind', async () => {
  const { place } = await storybookWith({
    'save--docs': { name: 'Docs', content: BUTTON, type: 'docs' },
    'save--one': { name: 'One', content: BUTTON },
    'save--two': { name: 'Two', content: BUTTON },
    'save--text': { name: 'Text', content: '<b>No button</b>' },
  });
  const states: InteractionState[] = ['active', 'default', 'hover', 'focus'];
  const { stories } = await runVisualTest({ componentName: 'save-button', states }, place);
  const button = (name: string) => [
    `${name} active 255 0 0`,
    `${name} default 0 0 255`,
    `${name} hover 0 255 0`,
    `${name} focus 255 255 0`,
  ];
  const seen = stories.map(
    ({ storyExport, state, screenshot }) => `${storyExport} ${state} ${read(screenshot).colour}`,
  );
  expect(seen.slice(0, 8)).toEqual([...button('One'), ...button('Two')]);
  expect(new Set(stories.slice(8).map(({ screenshot }) => screenshot)).size).toBe(1);
  const only = await runVisualTest({ componentName: 'save-button', storyExports: ['Two'] }, place);
  expect(only.stories.map(({ storyExport }) => storyExport)).toEqual(['Two']);
});

test('a story that focuses something looks the same on a page that has shown others', async () => {
  // As much of Storybook as lets a story take the place of another.
  const content = `<a href="#" style="position: absolute; top: 50px">More</a>${BUTTON}<script>
    const draw = async () => {
      const button = document.querySelector('button');
      button.replaceWith(button.cloneNode(true));
      document.querySelector('button').focus();
    };
    onload = () => {
      document.body.className = 'sb-show-main';
      Object.assign(__STORYBOOK_PREVIEW__, { onSetCurrentStory: draw, onForceRemount: draw });
    };
  </script>`;
  const { place } = await storybookWith({ 'save--one': { name: 'One', content } });
  const { stories } = await runVisualTest({ componentName: 'save-button', states: ['active', 'default'] }, place);
  expect(stories.map(({ screenshot }) => read(screenshot).colour)).toEqual(['0 0 255', '255 255 0']);
});

test('a story that breaks costs only its own picture', async () => {
  const failed = (message: string) => `<body class="sb-show-errordisplay"><div id="storybook-root" hidden></div>
    <div id="error-message">${message}</div>`;
  const { place } = await storybookWith({
    'save--dialog': { name: 'Dialog', page: `<div id="storybook-root"></div>${BUTTON}` },
    'save--throws': { name: 'Throws', page: failed('colour is not defined') },
    'save--vue': {
      name: 'Vue',
      page: '<div id="storybook-root"><!--v-if--></div><div id="error-message">no size</div>',
    },
    'save--late': {
      name: 'Late',
      page: `<div id="storybook-root">${BUTTON}</div><script>setTimeout(() => document.body.className = 'sb-show-errordisplay', 50)</script>`,
    },
    'save--slow': { name: 'Slow', page: '<body class="sb-show-preparing-story"><div id="storybook-root"></div>' },
    'save--gone': { name: 'Gone', page: '' },
    'save--rootless': { name: 'Rootless', page: '<p>404</p>' },
    'save--one': { name: 'One', content: box('#000') },
  });
  const { stories } = await runVisualTest({ componentName: 'save-button', updateBaseline: true }, place);
  const { address } = place.storybook;
  expect(
    stories.map(({ screenshot, warning, baselineUpdated }) => [
      screenshot && read(screenshot).size,
      warning ?? baselineUpdated,
    ]),
  ).toEqual([
    ['1024 × 768', true],
    ['1024 × 768', 'The story failed to render: colour is not defined'],
    ['1024 × 768', 'The story failed to render: no size'],
    ['1024 × 768', 'The story failed to render: no reason given'],
    ['1024 × 768', 'The story failed to render: it is still being loaded'],
    ['', `Failed to load ${address}/iframe.html?id=save--gone&viewMode=story: net::ERR_CONNECTION_RESET`],
    ['', `No story has appeared at ${address}/iframe.html?id=save--rootless&viewMode=story.`],
    ['100 × 100', true],
  ]);
});

test.each([
  // As Vite puts a stylesheet into a page.
  [
    'a web font that never comes',
    "document.head.appendChild(document.createElement('style')).textContent = '@import url(' + silent + ')'",
  ],
  ["webpack's news on every connection", "for (let n = 0; n < 6; n++) new EventSource('/__webpack_hmr?' + n)"],
  ['an answer that nobody reads', "setTimeout(() => fetch('/data'), 100)"],
])('%s costs no picture', async (_, script) => {
  const silent = new StandInServer();
  silent.mood = { kind: 'silent' };
  await silent.start();
  onTestFinished(() => silent.stop());
  const content = `<script>
    var silent = '${silent.address}';
    ${script};
    setTimeout(() => fetch('/index.json').then((index) => index.text()), 100);
  </script>${box('#000')}`;
  const { place, server } = await storybookWith({ 'save--one': { name: 'One', content } });
  server
    .on('GET', '/data', () => ({ headers: { 'cache-control': 'no-store' } }))
    .on('GET', '/__webpack_hmr', () => new Promise(() => {}));
  const [story] = (await runVisualTest({ componentName: 'save-button' }, place)).stories;
  expect(story?.warning).toBeUndefined();
});

test('compares each story with a baseline of its own', async () => {
  const { place, stories, project } = await storybookWith({
    'save--a-b': { name: 'A B', content: box('#000') },
    'save--a-b-2': { name: 'A.B', content: box('#000') },
    'save--größe': { name: 'Größe', content: box('#000') },
    'save--大': { name: '大', content: box('#000') },
    'save--小': { name: '小', content: box('#000') },
  });
  const componentName = 'Save Button';
  const run = async (request: object) =>
    (await runVisualTest({ componentName, ...request }, place)).stories.map(
      ({ diffPercent, diff, baseline, warning }) => warning ?? [diffPercent, Boolean(diff), Boolean(baseline)],
    );
  const folder = '.visual-baselines/Save Button';
  expect(await run({ compareToBaseline: true, updateBaseline: true })).toEqual(Array(5).fill([0, true, true]));
  expect(await project.files(folder)).toEqual([
    'A-B-save--a-b-2-default.png',
    'A-B-save--a-b-default.png',
    'Gr-e-default.png',
    'save--大-default.png',
    'save--小-default.png',
  ]);

  stories['save--a-b'] = { name: 'A B', content: box('linear-gradient(90deg, #f00 50%, #000 50%)') };
  stories['save--大'] = { name: '大', content: box('#000', 101) };
  await project.lay({ [`${folder}/Gr-e-default.png`]: 'version https://git-lfs.github.com/spec/v1' });
  await rm(project.at(`${folder}/save--小-default.png`));
  expect(await run({ compareToBaseline: true })).toEqual([
    [50, true, true],
    [0, true, true],
    expect.stringMatching(/^The baseline at Save Button.Gr-e-default\.png is no readable PNG: /),
    [100, true, true],
    `No baseline at ${join('Save Button', 'save--小-default.png')}. Run with updateBaseline=true to create one.`,
  ]);
});

test('a video at rest looks the same each time', async () => {
  const { place } = await storybookWith({
    'save--film': { name: 'Film', content: '<video controls src="film.mp4"></video>' },
  });
  const run = async (request: object) =>
    (await runVisualTest({ componentName: 'save-button', ...request }, place)).stories;
  await run({ updateBaseline: true });
  expect(await run({ compareToBaseline: true })).toMatchObject([{ diffPercent: 0 }]);
});

test('refuses a component whose baselines would lie elsewhere, before any browser starts', async () => {
  const { place, project } = await storybookWith({ 'save--one': { name: 'One', content: BUTTON } });
  const run = runVisualTest(
    { componentName: '../save button', updateBaseline: true },
    { ...place, standInBrowser: null },
  );
  await expect(run).rejects.toThrow('"../save button" can\'t be one');
  expect(await project.files()).toEqual([]);
});

test('asks the rendered elements, each selector for itself', async () => {
  const long = 'x'.repeat(300);
  const element = '<span><template shadowrootmode="open"><em class="inner"></em></template></span>';
  const { place } = await storybookWith({
    'save--one': { name: 'One', content: `${BUTTON}<p title="${long}">${element}</p>` },
    'save--two': { name: 'Two', content: BUTTON },
  });
  const query = { componentName: 'save-button', selectors: ['.btn', '##', 'p', '.inner'], storyExport: 'One' };
  expect((await runQueryDom({ ...query, timeoutMs: 0 }, place)).stories).toEqual([
    {
      storyExport: 'One',
      storyId: 'save--one',
      state: 'default',
      rootChildClassLists: ['', 'btn btn--wide', ''],
      selectors: [
        {
          selector: '.btn',
          matchCount: 1,
          sampleClassLists: ['btn btn--wide'],
          sampleOuterHTML: ['<button class="btn btn--wide">Save</button>'],
        },
        {
          selector: '##',
          matchCount: -1,
          sampleClassLists: [],
          sampleOuterHTML: [expect.stringMatching(/^Invalid selector: .*'##' is not a valid selector/)],
        },
        {
          selector: 'p',
          matchCount: 1,
          sampleClassLists: [''],
          sampleOuterHTML: [`${`<p title="${long}`.slice(0, 240)}…`],
        },
        {
          selector: '.inner',
          matchCount: 1,
          sampleClassLists: ['inner'],
          sampleOuterHTML: ['<em class="inner"></em>'],
        },
      ],
    },
  ]);
  await expect(runQueryDom({ ...query, storyExport: 'one' }, place)).rejects.toThrow(
    'Story export "one" not found for component "save-button". Available: One, Two',
  );
});

test('says what to do without stories', async () => {
  const { place, server } = await storybookWith({ 'save--one': { name: 'One', content: BUTTON } });
  const run = () => runVisualTest({ componentName: 'Card' }, place);
  await expect(run()).rejects.toThrow(
    'No stories found for component "Card" in Storybook. Check that Card.stories.ts exists',
  );
  server.mood = { kind: 'refusing', answer: { status: 503 } };
  await expect(run()).rejects.toThrow(`Storybook responded with 503 at ${place.storybook.address}/index.json.`);
  await server.stop();
  await expect(run()).rejects.toThrow(/Start it with: cd platforms\/vue\/ds-lib && npm run storybook\. \(.+\)/);
});
