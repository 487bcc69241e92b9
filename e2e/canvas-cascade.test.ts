/*
 * Checks that the styles the canvas reports as in force are those the browser really applies. A
 * small library is built with style sheets full of competing rules, its stories are opened in a
 * canvas page, and each element is inspected. The first test compares the whole result with the
 * browser's own; the second spells out what is expected for shorthands that have partly lost. Both
 * use the one browser and library set up before them.
 */
import { type Browser, chromium } from 'playwright-core';
import { afterAll, beforeAll, expect, inject, test } from 'vitest';
import { type CanvasLibrary, canvasLibrary } from './harness/canvas-library.ts';
import { openCanvasPage } from './harness/canvas-page.ts';
import { differencesFromBrowser } from './harness/matched-styles.ts';
import { inspectAll } from './harness/untrue-styles.ts';

/**
 * Competing values each name a token of their own, so the token reported tells which rule won. For
 * .card, padding comes from --parts, since the later layer beats the more specific rule in reset.
 * With !important the order of layers turns round, so color comes from --reset. For .leaf, fill
 * comes from --heavy-parent: a nested rule weighs as much as the heaviest selector in its parent's
 * list, here .none#id, although the element matches only .nest.
 */
const STYLES = `
@layer reset, parts;
@layer parts {
  .card { padding: var(--parts); gap: var(--parts); color: var(--parts) !important; }
  @layer inner { .card.card { gap: var(--inner); } }
}
@layer reset {
  .card.card.card { padding: var(--reset); }
  .card { color: var(--reset) !important; }
}
main .card { border-radius: var(--heavier); }
.card {
  background: var(--light); border-radius: var(--lighter); margin: var(--below) var(--beside); margin-top: 0;
  border: var(--line) solid teal; border-top-width: 3px; opacity: var(--seen);
}
@media (max-width: 400px) { .card { background: var(--narrow); } }
@media (min-width: 401px) { .card { letter-spacing: var(--wide); } }
@media (prefers-color-scheme: dark) { .card { background: var(--dark); } }
@supports not (display: grid) { .card { background: var(--old); } }
.inline { font-size: var(--sheet); line-height: var(--sheet) !important; width: var(--sheet); }
.nest, .none#id {
  fill: var(--outer);
  & .leaf { fill: var(--heavy-parent); stroke: var(--inner); }
  .leaf { stroke: var(--later); }
  &:not(:hover) { stroke: var(--untouched); }
  stroke-width: var(--rest);
}
.nest .leaf.leaf { fill: var(--light-parent); }
.room { container-type: inline-size; width: 300px; }
.room.large { width: 600px; }
.guest { color: var(--small); }
@container (min-width: 500px) { .guest { color: var(--large); } }
@scope (.near) to (.hole) { p { color: var(--near); } }
@scope (.far) { p { color: var(--far); } .far { color: var(--self); } }
:where(.far) p { outline-color: var(--where); }
:is(.far, #none) p { outline-color: var(--is); }
.far p.p { outline-color: var(--weak); }
.start { padding: var(--all); padding-inline-start: var(--start); }
.back { color: var(--here); }
@layer parts { .back { font-size: var(--layered); } }
.back { font-size: revert-layer; }
`;
/** Shorthands of which a part has lost. */
const LOST = `
.lost {
  --line: teal; --thick: 3px; --fill: none;
  background: var(--line); background-color: red; border: var(--thick) solid var(--line); border-color: red;
  outline: var(--thick) solid var(--line, rgb(0 0 0)); outline-width: 1px;
  padding-inline: var(--thick); padding-left: 0; text-decoration: underline var(--line);
}
.plain { background: white; }
.plain.plain { background-color: red; }
`;
/**
 * Some elements appear twice so that one rule gives two results. Guest lies in rooms of 300 and
 * 600 pixels, so the container query for 500 gives --small in the first and --large in the second.
 * The start padding falls on the left, then with dir="rtl" on the right. In .inline the element's
 * own font size beats the sheet, but its line height loses to !important.
 */
const STORIES = `import './cascade.css';
export default { title: 'Cascade' };
const Guest = () => <i className="guest">Guest</i>;
export const All = () => (
  <main>
    <div className="card">Card</div>
    <div className="inline" style={{ fontSize: 'var(--own)', lineHeight: 'var(--own)', padding: 'var(--own)', paddingTop: 0 }} />
    <svg className="nest"><path className="leaf" /></svg>
    <div className="room"><Guest /></div><div className="room large"><Guest /></div>
    <div className="far"><div className="near"><p className="p">Near</p><div className="hole"><p className="p">Far</p></div></div></div>
    <div className="start">Left</div><div className="start" dir="rtl">Right</div><b className="back">Back</b>
  </main>
);
`;

let browser: Browser;
let lab: CanvasLibrary;

beforeAll(async () => {
  browser = await chromium.connect(inject('browserEndpoint'));
  lab = await canvasLibrary('canvas-cascade', {
    'src/components/cascade.css': STYLES,
    'src/components/Cascade.stories.tsx': STORIES,
    'src/components/lost.css': LOST,
    'src/components/Lost.stories.tsx': `import './lost.css';
export default { title: 'Lost' };
export const All = () => <p className="lost">Lost<b className="plain" /></p>;
`,
  });
});

afterAll(async () => {
  // The browser was only connected to, so closing it ends this connection and its pages, not the
  // shared browser.
  await lab.close();
  await browser.close();
});

test('names as in force what the browser applies, and nothing else', async () => {
  const { url, logs } = await lab.start();
  // If the library didn't start, its logs become the message of the failure.
  expect(url, logs.join('\n')).not.toBeNull();
  const canvas = await openCanvasPage(browser, url ?? '');
  // A story is selected only once the canvas has said that its index is complete.
  await canvas.hears('index', { hasMore: false });
  await canvas.select('cascade--all');
  // The canvas is a frame inside the opened page, recognised by the library's address. The
  // browser's own styles have to be read there.
  const frame = canvas.page.frames().find((one) => one.url().startsWith(url ?? ''));
  if (!frame) throw new Error('The page has no canvas.');
  const inspected = await inspectAll(canvas);
  expect(await differencesFromBrowser(frame, inspected)).toEqual([]);

  const all = inspected.flatMap(({ declarations }) => declarations);
  const margins = all.filter(({ property }) => property === 'margin');
  // 'margin: var(--below) var(--beside)' gives --below to top and bottom, but margin-top: 0 takes
  // the top away. So --below keeps only the bottom, and --beside both sides.
  expect(margins.map(({ varName, sides }) => [varName, sides?.join(' ')])).toEqual([
    ['--below', 'bottom'],
    ['--beside', 'right left'],
  ]);
});

test('a token whose part of a shorthand has lost isn’t named', async () => {
  const { url } = await lab.start();
  const canvas = await openCanvasPage(browser, url ?? '');
  await canvas.hears('index', { hasMore: false });
  await canvas.select('lost--all');
  const shown = (await inspectAll(canvas)).map(({ declarations }) =>
    declarations.map(({ property, varName }) => `${property} ${varName}`),
  );
  // The last two elements are the paragraph and the b within it. A null stands for a colour set
  // without a token. The paragraph's border still owes its width to --thick, but its colour has
  // lost to red, so --line isn't named. Its outline is the reverse: the width is overridden with
  // 1px and --line remains. 'background' is missing altogether, since its only token gave the
  // colour that background-color replaced.
  expect(shown.slice(-2)).toEqual([
    [
      'background-color null',
      'border --thick',
      'border-color null',
      'outline --line',
      'padding-inline --thick',
      'text-decoration --line',
    ],
    ['background-color null'],
  ]);
});
