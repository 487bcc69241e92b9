/*
 * Runs visual tests on small made-up Storybooks whose stories break, lack a web font or are
 * reloaded during their picture, and checks the warnings, the pictures and whether a baseline is
 * saved. A test describes its pages to `storybookWith` and hands the place it gets to
 * `runVisualTest`. Routes and sockets that a page needs are added to the server between these two
 * calls, before the page can ask for them.
 */
import '../../e2e/harness/stood-in-browser.ts';
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { afterAll, expect, onTestFinished, test } from 'vitest';
import { BUTTON, box, readPicture, storybookWith } from '../../e2e/harness/plain-storybook.ts';
import { StandInServer } from '../../stand-ins/stand-in-server.ts';
import { closeEverything } from '../process/quitting.ts';
import { runVisualTest } from './visual-tests.ts';

// The browser that visual tests share would otherwise stay open for half a minute after its last
// use.
afterAll(() => closeEverything());

const FONT = fileURLToPath(import.meta.resolve('@fontsource/space-mono/files/space-mono-latin-400-normal.woff2'));

test('a story that breaks costs only its own picture', async () => {
  // Looks like Storybook's own error display: the class on the body says that the story failed,
  // the message says why.
  const failed = (message: string) => `<body class="sb-show-errordisplay"><div id="storybook-root" hidden></div>
    <div id="error-message">${message}</div>`;
  // The answers are expected in this order. Dialog has an empty root but draws beside it, which is
  // no failure. Uncompiled has its reason in the shadow tree of Vite's overlay, which goes before
  // the vaguer message about the import. Vue has no error class, just a root with nothing but a
  // comment in it. Late fails 50 ms after its script has run, so a look that didn't wait for the
  // story to settle would miss it.
  const { place } = await storybookWith({
    'save--dialog': { name: 'Dialog', page: `<div id="storybook-root"></div>${BUTTON}` },
    'save--throws': { name: 'Throws', page: failed('colour is not defined') },
    'save--uncompiled': {
      name: 'Uncompiled',
      page: `${failed('Failed to fetch dynamically imported module: /save.tsx')}<vite-error-overlay><template
        shadowrootmode="open"><p class="message-body">save.tsx: Unexpected token</p></template></vite-error-overlay>`,
    },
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
  // A story without a picture has an empty string here, and a warning takes the place of the
  // baseline's flag. Of the 132 pixels of the last one, 32 are the margin of 16 on either side.
  expect(
    stories.map(({ screenshot, warning, baselineUpdated }) => [
      screenshot && readPicture(screenshot).size,
      warning ?? baselineUpdated,
    ]),
  ).toEqual([
    ['1024 × 768', true],
    ['1024 × 768', 'The story failed to render: colour is not defined'],
    ['1024 × 768', 'The story failed to render: save.tsx: Unexpected token'],
    ['1024 × 768', 'The story failed to render: no size'],
    ['1024 × 768', 'The story failed to render: no reason given'],
    ['1024 × 768', 'The story failed to render: it is still being loaded'],
    ['', `Failed to load ${address}/iframe.html?id=save--gone&viewMode=story: net::ERR_CONNECTION_RESET`],
    ['', `No story has appeared at ${address}/iframe.html?id=save--rootless&viewMode=story.`],
    // With the strip around the story.
    ['132 × 132', true],
  ]);
});

// Each row has the test's title, the style and what the warning has to name. The patterns end in a
// dot because the sentence's full stop is caught along with the name. The font that comes too late
// is named by its family, the others by an address. Names under `.invalid` are reserved and never
// resolve.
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
  // Runs for all rows, though only the first one's style uses its address.
  const silent = new StandInServer();
  silent.mood = { kind: 'silent' };
  await silent.start();
  onTestFinished(() => silent.stop());
  const content = `${BUTTON}<script>
    document.head.appendChild(document.createElement('style')).textContent = ${JSON.stringify(style(silent.address))};
  </script>`;
  const { place, server, project } = await storybookWith({ 'save--one': { name: 'One', content } });
  server.on('GET', '/late.woff2', async () => {
    // With `font-display: optional` the browser waits about a tenth of a second at most and then
    // stays with the other font, so this answer arrives whole but too late to be used.
    await sleep(400);
    return { body: await readFile(FONT) };
  });
  const [story] = (await runVisualTest({ componentName: 'save-button', updateBaseline: true }, place)).stories;
  // Without a warning nothing matches, `font` is undefined and the next check fails.
  const [, font, rest] =
    /^A web font didn't come in time, so the picture shows another one: (\S+) (.+)$/.exec(story?.warning ?? '') ?? [];
  expect(font).toMatch(name);
  expect(rest).toMatch(/^It was not saved as the baseline\. Try again\./);
  expect(story).not.toHaveProperty('baselineUpdated');
  expect(await project.files()).toEqual([]);

  // From a time when another font was missing.
  const baseline = join('.visual-baselines', 'save-button', 'One-default.png');
  // Makes the folder and an empty file, which the bytes of the picture then replace.
  await project.lay({ [baseline]: '' });
  await writeFile(project.at(baseline), Buffer.from(story?.screenshot ?? '', 'base64'));
  const compared = await runVisualTest({ componentName: 'save-button', compareToBaseline: true }, place);
  // The baseline is the very picture from above, yet no difference may be given while a font is
  // missing.
  expect(compared.stories[0]).not.toHaveProperty('diffPercent');
});

test('a web font that only its second address has is no missing one', async () => {
  const content = `<style>
    @font-face { font-family: Moved; src: url(/gone.woff2), url(/here.woff2) } button { font-family: Moved }
  </style>${BUTTON}`;
  const { place, server } = await storybookWith({ 'save--one': { name: 'One', content } });
  // The request for the first address still fails, but `PageRequests` counts that only if the page
  // also says that a font has failed.
  server.on('GET', '/here.woff2', async () => ({ body: await readFile(FONT) }));
  const { stories } = await runVisualTest({ componentName: 'save-button', updateBaseline: true }, place);
  expect(stories).toMatchObject([{ baselineUpdated: true }]);
});

test('a page that is reloaded while its picture is taken, even twice, costs neither the answer nor its truth', async () => {
  // The first is before any picture, and somewhere among the others the browser takes it.
  const moments = [20, 180, 200, 220, 240, 260];
  // Listens as Vite's client does. The id in the socket's address tells the server which story is
  // calling.
  const page = (id: string, colour: string) => `<div id="storybook-root">${box(colour)}</div><script>
    new WebSocket('ws://' + location.host + '/news?${id}').onmessage = ({ data }) => {
      if (data.includes('full-reload')) location.reload();
    };
  </script>`;
  // The id carries the moment: `save--180` without its first six characters gives 180, the
  // milliseconds between a page's connection and the news.
  const names = moments.map((moment) => `save--${moment}`);
  const { place, server, stories } = await storybookWith(
    Object.fromEntries(names.map((id) => [id, { name: id, page: page(id, '#f00') }])),
  );
  const pages = new Map(names.map((id) => [id, [] as { send: (news: string) => void }[]]));
  server.onSocket('/news', (socket, { url }) => {
    const id = url?.split('?')[1] ?? '';
    const told = pages.get(id) ?? [];
    told.push(socket);
    socket.send('{"type":"connected"}');
    // Only a story's first two connections lead to a reload. With more, the page might use up its
    // tries and end in an error.
    if (told.length > 2) return;
    setTimeout(
      () => {
        // Has to be changed before the news goes out, or the reloaded page could still get the red
        // box.
        stories[id] = { name: id, page: page(id, '#00f') };
        // As Vite does: every page hears of it, also one that was opened meanwhile.
        for (const one of told) one.send('{"type":"full-reload"}');
      },
      Number(id.slice(6)),
    );
  });
  const { stories: seen } = await runVisualTest({ componentName: 'save-button' }, place);
  // A warning would stand in place of the colour and fail the checks below.
  const [first, ...others] = seen.map(({ screenshot, warning }) => warning ?? readPicture(screenshot).colour);
  expect(first).toBe('0 0 255');
  // A picture that was done before the change is none of a page that goes.
  for (const colour of others) expect(['0 0 255', '255 0 0']).toContain(colour);
});
