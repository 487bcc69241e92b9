import '../../e2e/harness/stood-in-browser.ts';
import { readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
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
const FONT = fileURLToPath(import.meta.resolve('@fontsource/space-mono/files/space-mono-latin-400-normal.woff2'));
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
  const [red, green, blue] = data.subarray(4 * (25 * width + 25));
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
    // With the strip around the story.
    ['132 × 132', true],
  ]);
});

test.each([
  ["webpack's news on every connection", "for (let n = 0; n < 6; n++) new EventSource('/__webpack_hmr?' + n)"],
  ['an answer that nobody reads', "setTimeout(() => fetch('/data'), 100)"],
])('%s costs no picture', async (_, script) => {
  const content = `<script>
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
      ({ diffPercent, diff, baseline, sizeChange, warning }) =>
        warning ?? [sizeChange ?? diffPercent, Boolean(diff), Boolean(baseline)],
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
    // Half of the box, which the strip around it belongs to.
    [28.696, true, true],
    [0, true, true],
    expect.stringMatching(/^The baseline at Save Button.Gr-e-default\.png is no readable PNG: /),
    [{ from: '100 × 100', to: '101 × 100' }, true, true],
    `No baseline at ${join('Save Button', 'save--小-default.png')}. Run with updateBaseline=true to create one.`,
  ]);
});

test.each([
  // As Vite puts a stylesheet into a page.
  ['never comes', (silent: string) => `@import url(${silent})`, /^http:\S+\/\.$/],
  [
    'comes when the browser has settled for another',
    () =>
      '@font-face { font-family: Late; src: url(/late.woff2); font-display: optional } button { font-family: Late }',
    /^Late\.$/,
  ],
  ["can't be reached", () => '@import url(http://no-fonts.invalid/css)', /^http:\S+\/css\.$/],
  [
    'is gone',
    () => '@font-face { font-family: Gone; src: url(/gone.woff2) } button { font-family: Gone }',
    /^http:\S+\/gone\.woff2\.$/,
  ],
])('a web font that %s is told of, and the picture without it is no baseline', async (_, style, name) => {
  const silent = new StandInServer();
  silent.mood = { kind: 'silent' };
  await silent.start();
  onTestFinished(() => silent.stop());
  const content = `${BUTTON}<script>
    document.head.appendChild(document.createElement('style')).textContent = ${JSON.stringify(style(silent.address))};
  </script>`;
  const { place, server, project } = await storybookWith({ 'save--one': { name: 'One', content } });
  server.on('GET', '/late.woff2', async () => {
    await sleep(400);
    return { body: await readFile(FONT) };
  });
  const [story] = (await runVisualTest({ componentName: 'save-button', updateBaseline: true }, place)).stories;
  const [, font, rest] =
    /^A web font didn't come in time, so the picture shows another one: (\S+) (.+)$/.exec(story?.warning ?? '') ?? [];
  expect(font).toMatch(name);
  expect(rest).toMatch(/^It was not saved as the baseline\. Try again\./);
  expect(story).not.toHaveProperty('baselineUpdated');
  expect(await project.files()).toEqual([]);

  // From a time when another font was missing.
  const baseline = join('.visual-baselines', 'save-button', 'One-default.png');
  await project.lay({ [baseline]: '' });
  await writeFile(project.at(baseline), Buffer.from(story?.screenshot ?? '', 'base64'));
  const compared = await runVisualTest({ componentName: 'save-button', compareToBaseline: true }, place);
  expect(compared.stories[0]).not.toHaveProperty('diffPercent');
});

test('a web font that only its second address has is no missing one', async () => {
  const content = `<style>
    @font-face { font-family: Moved; src: url(/gone.woff2), url(/here.woff2) } button { font-family: Moved }
  </style>${BUTTON}`;
  const { place, server } = await storybookWith({ 'save--one': { name: 'One', content } });
  server.on('GET', '/here.woff2', async () => ({ body: await readFile(FONT) }));
  const { stories } = await runVisualTest({ componentName: 'save-button', updateBaseline: true }, place);
  expect(stories).toMatchObject([{ baselineUpdated: true }]);
});

test.each<[string, string]>([
  ['in the page', 'padding: 16px'],
  ["at the page's edge", ''],
  ['longer than the page', 'padding: 16px; height: 2000px'],
])(
  'the smallest change of a colour and a ring that has gone are found %s, also with a baseline from before',
  async (_, style) => {
    const content = (colour: string, ring = '3px solid #2563eb') => `<style>
    body { margin: 0; ${style} }
    button { display: block; height: 100%; width: 80px; border: 0; background: ${colour} }
    #storybook-root { height: 100% }
    button:focus { outline: ${ring} }
  </style><button><i></i></button>`;
    const { place, stories, project } = await storybookWith({
      'save--one': { name: 'One', content: content('#fafafa') },
    });
    const compare = async (state: InteractionState, shown = '') => {
      if (shown) stories['save--one'] = { name: 'One', content: shown };
      const request = { componentName: 'save-button', states: [state], compareToBaseline: true };
      return (await runVisualTest(request, place)).stories[0]?.diffPercent ?? Number.NaN;
    };
    await runVisualTest({ componentName: 'save-button', states: ['default', 'focus'], updateBaseline: true }, place);
    expect([await compare('default'), await compare('focus')]).toEqual([0, 0]);
    expect(await compare('default', content('#f5f5f5'))).toBeGreaterThan(10);
    const withoutRing = await compare('focus', content('#fafafa', '0'));
    expect(withoutRing).toBeGreaterThan(0);
    expect(withoutRing).toBeLessThan(50);

    // As it would have been taken then.
    const path = project.at('.visual-baselines/save-button/One-default.png');
    const { data, width, height } = PNG.sync.read(await readFile(path));
    const before = new PNG({ width: width - 32, height: height - 32 });
    PNG.bitblt({ data, width, height } as PNG, before, 16, 16, before.width, before.height, 0, 0);
    await writeFile(path, PNG.sync.write(before));
    expect(await compare('default', content('#fafafa'))).toBe(0);
    expect(await compare('default', content('#ededed'))).toBeGreaterThan(10);
  },
);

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
