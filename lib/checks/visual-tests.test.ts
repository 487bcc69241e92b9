/*
 * Runs the visual test and the DOM query against small served pages that stand in for a Storybook,
 * and judges them by the colours of the pictures, the percentages that differ and the files left
 * in the project. Each test sets up its own stories and passes the resulting place to the code
 * under test. Where a test changes an entry of the stories object between runs, the next run sees
 * the new content while the baselines on disk stay, which is how a changed component is imitated.
 * Within such a test the order of the runs therefore matters.
 */
import '../../e2e/harness/stood-in-browser.ts';
import { readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { PNG } from 'pngjs';
import { afterAll, expect, test } from 'vitest';
import type { InteractionState } from '../../common/checks/visual-tests.ts';
import { BUTTON, box, readPicture, storybookWith } from '../../e2e/harness/plain-storybook.ts';
import { closeEverything } from '../process/quitting.ts';
import { runQueryDom } from './dom-queries.ts';
import { runVisualTest } from './visual-tests.ts';

afterAll(() => closeEverything());

test('shows every story in every state, and leaves none of them behind', async () => {
  const { place } = await storybookWith({
    'save--docs': { name: 'Docs', content: BUTTON, type: 'docs' },
    'save--one': { name: 'One', content: BUTTON },
    'save--two': { name: 'Two', content: BUTTON },
    'save--text': { name: 'Text', content: '<b>No button</b>' },
  });
  // Active comes first on purpose: a press that was not released would turn the default picture
  // after it red instead of blue. The results have to keep this order, not a fixed one.
  const states: InteractionState[] = ['active', 'default', 'hover', 'focus'];
  const { stories } = await runVisualTest({ componentName: 'save-button', states }, place);
  const button = (name: string) => [
    `${name} active 255 0 0`,
    `${name} default 0 0 255`,
    `${name} hover 0 255 0`,
    `${name} focus 255 255 0`,
  ];
  const seen = stories.map(
    ({ storyExport, state, screenshot }) => `${storyExport} ${state} ${readPicture(screenshot).colour}`,
  );
  // The docs entry yields no picture, so the first eight are four states each of One and Two.
  expect(seen.slice(0, 8)).toEqual([...button('One'), ...button('Two')]);
  // What remains belongs to Text. With no button to hover, focus or press, its pictures have to be
  // identical, and the missing button must not make the run fail.
  expect(new Set(stories.slice(8).map(({ screenshot }) => screenshot)).size).toBe(1);
  const only = await runVisualTest({ componentName: 'save-button', storyExports: ['Two'] }, place);
  expect(only.stories.map(({ storyExport }) => storyExport)).toEqual(['Two']);
});

// Replacing a story needs both preview functions and the sb-show-main class, which the script
// adds. The same draw serves for both functions, so it makes no difference whether the story is
// selected or remounted. The clone is a new element without focus, and draw then focuses it as a
// story's play function might.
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
  // Blue is the button at rest and yellow the button in focus, as in the test above. The default
  // picture has to be yellow, since the story itself sets the focus, although another state was
  // taken on the page before.
  expect(stories.map(({ screenshot }) => readPicture(screenshot).colour)).toEqual(['0 0 255', '255 255 0']);
});

test.each([
  ["webpack's news on every connection", "for (let n = 0; n < 6; n++) new EventSource('/__webpack_hmr?' + n)"],
  ['an answer that nobody reads', "setTimeout(() => fetch('/data'), 100)"],
])('%s costs no picture', async (_, script) => {
  // The later fetch of the index shows whether the page can still reach its server. Six open event
  // streams would use up the browser's connections to it, and this request would wait behind them.
  const content = `<script>
    ${script};
    setTimeout(() => fetch('/index.json').then((index) => index.text()), 100);
  </script>${box('#000')}`;
  const { place, server } = await storybookWith({ 'save--one': { name: 'One', content } });
  // The first route answers but its body is left unread by the script; the second never answers at
  // all. Neither may lead to a warning on the picture.
  server
    .on('GET', '/data', () => ({ headers: { 'cache-control': 'no-store' } }))
    .on('GET', '/__webpack_hmr', () => new Promise(() => {}));
  const [story] = (await runVisualTest({ componentName: 'save-button' }, place)).stories;
  expect(story?.warning).toBeUndefined();
});

test('compares each story with a baseline of its own', async () => {
  // The names are chosen to collide or vanish in a file name: "A B" and "A.B" both become A-B, so
  // the story's id is added to tell them apart. "Größe" keeps Gr-e, and a name with no usable
  // character is replaced by the id.
  const { place, stories, project } = await storybookWith({
    'save--a-b': { name: 'A B', content: box('#000') },
    'save--a-b-2': { name: 'A.B', content: box('#000') },
    'save--größe': { name: 'Größe', content: box('#000') },
    'save--大': { name: '大', content: box('#000') },
    'save--小': { name: '小', content: box('#000') },
  });
  const componentName = 'Save Button';
  // Boils each story down to its warning, or else to the change in size or percentage, and whether
  // a diff and a baseline picture came with it.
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

  // From here each story but A.B meets another case: changed pixels, a changed width, a baseline
  // that is a Git LFS pointer instead of a picture, and a baseline that is gone. One that can't be
  // compared must not keep the others from their results.
  stories['save--a-b'] = { name: 'A B', content: box('linear-gradient(90deg, #f00 50%, #000 50%)') };
  stories['save--大'] = { name: '大', content: box('#000', 101) };
  await project.lay({ [`${folder}/Gr-e-default.png`]: 'version https://git-lfs.github.com/spec/v1' });
  await rm(project.at(`${folder}/save--小-default.png`));
  // The box is 100 × 100 and the strip adds 16 pixels on each side, so the picture has 132 × 132 =
  // 17,424 pixels. Half of the box is 5000 of them, or 28.696 percent. The change in size is told
  // without the strip.
  expect(await run({ compareToBaseline: true })).toEqual([
    // Half of the box, which the strip around it belongs to.
    [28.696, true, true],
    [0, true, true],
    expect.stringMatching(/^The baseline at Save Button.Gr-e-default\.png is no readable PNG: /),
    [{ from: '100 × 100', to: '101 × 100' }, true, true],
    `No baseline at ${join('Save Button', 'save--小-default.png')}. Run with updateBaseline=true to create one.`,
  ]);
});

test.each<[string, string]>([
  ['in the page', 'padding: 16px'],
  ["at the page's edge", ''],
  ['longer than the page', 'padding: 16px; height: 2000px'],
])(
  'the smallest change of a colour and a ring that has gone are found %s, also with a baseline from before',
  async (_, style) => {
    // An outline is drawn outside the button's box and takes no room in the layout. Without
    // padding, the ring would therefore lie beyond the edge of the page, which is what the second
    // case is about.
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
      // A missing percentage becomes NaN, which fails each of the comparisons below instead of
      // passing for 0.
      return (await runVisualTest(request, place)).stories[0]?.diffPercent ?? Number.NaN;
    };
    await runVisualTest({ componentName: 'save-button', states: ['default', 'focus'], updateBaseline: true }, place);
    expect([await compare('default'), await compare('focus')]).toEqual([0, 0]);
    // From #fafafa to #f5f5f5 each channel falls only from 250 to 245, yet the whole button has to
    // count as changed.
    expect(await compare('default', content('#f5f5f5'))).toBeGreaterThan(10);
    const withoutRing = await compare('focus', content('#fafafa', '0'));
    expect(withoutRing).toBeGreaterThan(0);
    // Only the ring differs here, so a share of half or more would mean that the unchanged fill
    // was counted too.
    expect(withoutRing).toBeLessThan(50);

    // As it would have been taken then.
    const path = project.at('.visual-baselines/save-button/One-default.png');
    const { data, width, height } = PNG.sync.read(await readFile(path));
    // Cuts 16 pixels off each side, which leaves a baseline without the strip. The comparison has
    // to line it up with the inner part of the new picture and find no difference, rather than
    // report a change in size.
    const before = new PNG({ width: width - 32, height: height - 32 });
    PNG.bitblt({ data, width, height } as PNG, before, 16, 16, before.width, before.height, 0, 0);
    await writeFile(path, PNG.sync.write(before));
    expect(await compare('default', content('#fafafa'))).toBe(0);
    // The step is larger than the one above: each channel falls from 250 to 237.
    expect(await compare('default', content('#ededed'))).toBeGreaterThan(10);
  },
);

test('a video at rest looks the same each time', async () => {
  const { place } = await storybookWith({
    'save--film': { name: 'Film', content: '<video controls src="film.mp4"></video>' },
  });
  const run = async (request: object) =>
    (await runVisualTest({ componentName: 'save-button', ...request }, place)).stories;
  // The story stays unchanged between the runs, so any difference would come from how the browser
  // draws the player and its controls.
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
  // From the baselines' folder, "../save button" would lead to a folder in the project itself,
  // which this listing would show.
  expect(await project.files()).toEqual([]);
});

test('asks the rendered elements, each selector for itself', async () => {
  const long = 'x'.repeat(300);
  const element = '<span><template shadowrootmode="open"><em class="inner"></em></template></span>';
  const { place } = await storybookWith({
    'save--one': { name: 'One', content: `${BUTTON}<p title="${long}">${element}</p>` },
    'save--two': { name: 'Two', content: BUTTON },
  });
  // The third selector matches an element longer than a sample may be, and the last one lies
  // inside an open shadow root, which a plain document query doesn't enter.
  const query = { componentName: 'save-button', selectors: ['.btn', '##', 'p', '.inner'], storyExport: 'One' };
  // A selector that can't be parsed gets -1, distinct from 0 for no match, and its error in place
  // of a sample; the others are still answered. The long paragraph is cut to 240 characters, that
  // is 10 of markup and 230 of the title, before the ellipsis.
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
  // Export names are compared exactly, so a different case is an unknown story.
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
  // The three failures go from a reachable index without the component, through a refusing server,
  // to none at all. Stopping the server has to come last, as the earlier cases need its answers.
  server.mood = { kind: 'refusing', answer: { status: 503 } };
  await expect(run()).rejects.toThrow(`Storybook responded with 503 at ${place.storybook.address}/index.json.`);
  await server.stop();
  await expect(run()).rejects.toThrow(/Start it with: cd platforms\/vue\/ds-lib && npm run storybook\. \(.+\)/);
});
