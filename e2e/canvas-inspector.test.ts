/*
 * Opens the canvas in a real browser over a small library and checks what it reports and draws
 * about elements: the styles behind them, distances, outlines, note markers and accessibility
 * findings. The tests share one browser and one server, and each opens its own page through
 * openParts. From there a test sends messages as the studio would, acts on the page in the frame,
 * and waits for a message back or for what is drawn. The expected texts and numbers follow from
 * STYLES and STORIES, so a change there has to be traced through the tests.
 */
import { type Browser, chromium } from 'playwright-core';
import { afterAll, beforeAll, expect, inject, test } from 'vitest';
import type { CanvasInspectedDeclaration, CanvasInspectResult } from '../common/canvas/protocol.ts';
import { type CanvasLibrary, canvasLibrary } from './harness/canvas-library.ts';
import { type CanvasPage, openCanvasPage } from './harness/canvas-page.ts';
import { untrueStyles } from './harness/untrue-styles.ts';

/**
 * These rules set up cases that compete: --a and --b refer to each other in a circle, the --s
 * chain has twenty links, --nowhere is not declared, and .chip is fought over by specificity,
 * order, layer and !important. Their order counts, as with the second .chip--flat, whose inherit
 * must follow the 20px.
 */
const STYLES = `
.night { --ink: #eee; }
:root {
  --ink: #111; --space: calc(2 * 4px); --gap: var(--space);
  --a: var(--b); --b: var(--a);
  ${Array.from({ length: 20 }, (_, place) => `--s${place}: var(--s${place + 1});`).join(' ')}
}
@media (max-width: 1px) { .chip { letter-spacing: 0; } }
button { opacity: 0.9; }
.chip, .other:is(.a, .b) {
  display: flex; gap: 0; margin: 0; border: 0 solid; border-radius: 0 0 0 0; color: inherit;
  padding: var(--gap) 12px; letter-spacing: 1px; background: var(--ink) !important; transition: color 1s;
  font-family: "A;B", serif; width: var(--s0); height: var(--a); order: var(--nowhere);
}
.chip:hover:not(:active) { background: teal !important; opacity: 0.5; }
#corvalen-canvas-root .chip { opacity: 0.9; }
.chip:focus-visible:hover { color: white; }
.chip::before { content: ''; margin: 4px; }
.chip--flat { font-size: 20px; padding-top: 3px; }
.chip--flat { font-size: inherit; }
.box { margin: 10px; padding: 12px; width: 100px; box-sizing: border-box; }
.box > * { color: #333; }
:where(.chip) { padding: 0; }
button { padding: 0; }
.nest {
  color: teal; margin: 1px;
  &.nest--on { color: var(--ink); @media (min-width: 1px) { margin: 6px; } }
  &:hover, .night & { color: white; }
  letter-spacing: 2px;
  fill: var(--nowhere, var(--ink)); stroke: var(--nowhere, rgb(1, 2, 3));
}
@media (max-width: 1px) { :root { --ink: #222; } }
@layer reset { #corvalen-canvas-root .chip { letter-spacing: 0; } }
:root { --space-sm: 8px; --space-lg: 1.5rem; --tile-inset: 24px; --tone: red; }
.tile { display: flex; gap: var(--space-sm); width: max-content; margin: 0 auto 0 0; padding: 24px 11px var(--tile-inset) 0; }
.tile > * { width: 60px; height: 40px; }
.far { margin-top: 1000px; }
`;
/**
 * All has two chips, a plain one first and one inside .night. The inputs of Nameless have no
 * label, and their ids come from useId.
 */
const STORIES = `import { useId } from 'react';
import './parts.css';
export default { title: 'Parts' };
const Chip = ({ name = '' }) => <button className={'chip ' + name}><span>Label</span></button>;
export const All = {
  render: () => (
    <main>
      <Chip /><div className="night"><Chip name="chip--flat" /></div>
      <div className="box"><i>Inside</i></div><p>Plain</p>
      <div className="nest nest--on">Nested</div>
    </main>
  ),
};
export const Tile = {
  render: () => <div className="tile"><b onClick={() => { document.title = 'pressed'; }} /><b /><b /></div>,
};
const Nameless = () => <><input id={useId()} /><input className="b" id={useId()} /></>;
export const Faulty = { render: () => <><Nameless /><p style={{ color: '#bbb', background: '#fff' }}>Pale</p></> };
export const Broken = { render: () => { throw new Error('No such part'); } };
export const Far = { render: () => <button className="box far">Far</button> };
`;

let browser: Browser;
let lab: CanvasLibrary;
let url: string;

beforeAll(async () => {
  browser = await chromium.connect(inject('browserEndpoint'));
  lab = await canvasLibrary('canvas-inspector', {
    'src/components/parts.css': STYLES,
    'src/components/Parts.stories.tsx': STORIES,
  });
  const state = await lab.start();
  expect(state.status, state.logs.join('\n')).toBe('running');
  url = state.url ?? '';
}, 180_000);

afterAll(async () => {
  await lab.close();
  await browser.close();
});

/**
 * Waits for the index with hasMore false, since an earlier one may hold just a part of the
 * stories, and selects after that.
 */
async function openParts(storyId = 'parts--all'): Promise<CanvasPage> {
  const canvas = await openCanvasPage(browser, url);
  await canvas.hears('index', { hasMore: false });
  await canvas.select(storyId);
  return canvas;
}

/** As it stands in the panel: `:hover color: var(--a) → var(--b) → red = red`. */
function inShort({ state, pseudo, property, rawValue, varName, chain, resolved }: CanvasInspectedDeclaration): string {
  const links = chain.map((link) => ` → ${link.rawValue}`).join('');
  // The resolved value is told where a custom property is involved. If it is empty, a bare = is
  // left, as in "order: var(--nowhere) =", because trim takes the space after it. Without state
  // and pseudo, trim takes the leading space as well.
  return `${state ?? ''}${pseudo ?? ''} ${property}: ${rawValue}${links}${varName ? ` = ${resolved}` : ''}`.trim();
}

test('tells of a clicked element what styles it, with every custom property on the way to the value', async () => {
  const canvas = await openParts();
  const click = async (selector: string): Promise<CanvasInspectResult> => {
    await canvas.forget();
    await canvas.canvas.locator(selector).first().click();
    return (await canvas.hears('inspect')).payload;
  };
  await canvas.send({ type: 'pointer-mode', mode: 'inspect' });
  await canvas.canvas.locator('body.corvalen-inspecting').waitFor();

  const { declarations, ...chip } = await click('.chip span');
  expect(chip).toMatchObject({ tag: 'button', className: 'chip', path: 'main > button.chip', climbed: true });
  // And that is what the pointer measures, too.
  const widthOf = async (selector: string) => (await canvas.canvas.locator(selector).first().boundingBox())?.width;
  await expect.poll(() => widthOf('.corvalen-hover-box')).toBe(await widthOf('.chip'));
  // Sorted by property, with the hover states last. What loses is left out: the 0.5 of :hover
  // yields to the 0.9 of the rule with the id, and the layered letter-spacing to the one outside a
  // layer. So are values like gap: 0 and color: inherit. The circle ends where --a comes up again
  // and the --s chain after twelve links; both resolve to nothing. Padding comes once by way of
  // --gap and once for its literal 12px.
  expect(declarations.map(inShort)).toEqual([
    'background: var(--ink) → #111 = #111',
    'font-family: "A;B", serif',
    `height: var(--a) → var(--b) → var(--a) =`,
    'letter-spacing: 1px',
    '::before margin: 4px',
    'opacity: 0.9',
    'order: var(--nowhere) =',
    'padding: var(--gap) 12px → var(--space) → calc(2 * 4px) = calc(2 * 4px)',
    'padding: var(--gap) 12px',
    `width: var(--s0)${Array.from({ length: 12 }, (_, place) => ` → var(--s${place + 1})`).join('')} =`,
    ':focus-visible:hover color: white',
    ':hover background: teal',
  ]);
  expect(declarations[0]?.source).toBe(lab.library.at('src/components/parts.css'));

  const flat = await click('.chip--flat span');
  expect(flat.ancestors.map(({ segment }) => segment)).toEqual(['div.night']);
  expect(flat.declarations.map(inShort)).toEqual(
    expect.arrayContaining(['background: var(--ink) → #eee = #eee', 'padding-top: 3px']),
  );
  // A later value that is none of a designer's choices took its place.
  expect(flat.declarations.map(({ property }) => property)).not.toContain('font-size');

  const nested = await click('.nest');
  // As --nowhere isn't declared, its fallback counts. For fill that leads on through --ink; for
  // stroke it is the value itself, with no link between. The 6px come from the media query nested
  // in .nest--on, which outranks the 1px of .nest.
  expect(nested.declarations.map(inShort)).toEqual([
    'color: var(--ink) → #111 = #111',
    'fill: var(--nowhere, var(--ink)) → #111 = #111',
    'letter-spacing: 2px',
    'margin: 6px',
    'stroke: var(--nowhere, rgb(1, 2, 3)) = rgb(1, 2, 3)',
    ':hover color: white',
  ]);
  expect(nested.declarations[0]?.selector).toBe('.nest.nest--on');

  // A rule for the class of something else doesn't make an element a styled one.
  expect(await click('.box i')).toMatchObject({ className: 'box', climbed: true });
  expect(await click('p')).toMatchObject({ tag: 'p', climbed: false, declarations: [] });
  expect(await untrueStyles(canvas)).toEqual([]);
});

test('tells what changes about the inspected element, whoever changes it, until there is another story', async () => {
  const canvas = await openParts('parts--tile');
  const outline = canvas.canvas.locator('.corvalen-selected-box');
  await canvas.send({ type: 'inspect', selector: TILE });
  await canvas.hears('inspect');
  const html = canvas.canvas.locator('html');
  // No message announces this rule or the class added below, so the canvas has to notice both by
  // itself.
  await html.evaluate(() => {
    document.head.insertAdjacentHTML('beforeend', '<style>.tile { font-size: 7px }</style>');
  });
  // Gives false for a message that is no update, and otherwise the declarations. toContain fails
  // on false and on a list without the new value, so poll asks again in either case.
  const told = async () => {
    const { isUpdate, payload } = await canvas.hears('inspect');
    return isUpdate && payload.declarations.map(inShort);
  };
  await expect.poll(told).toContain('font-size: 7px');
  await canvas.canvas.locator('.tile').evaluate((tile) => tile.classList.add('nest'));
  await expect.poll(told).toContain('letter-spacing: 2px');

  // The studio says it again after each index.
  await canvas.select('parts--tile');
  await outline.waitFor();
  expect(await html.evaluate(() => location.hash)).toBe('#Parts');
  await canvas.select('parts--far');
  await outline.waitFor({ state: 'hidden' });
});

test('measures in CSS pixels at every zoom', async () => {
  const canvas = await openParts();
  const selector = '#corvalen-canvas-root .box';
  // Sent in this order so that the box is measured at zoom 2, where its 100 pixels take up 200 on
  // the screen.
  await canvas.send({ type: 'zoom', zoom: 2 }, { type: 'inspect', selector });
  const { payload } = await canvas.hears('inspect');
  // The width includes the padding because of border-box. The height depends on the font, and the
  // gaps are null because the box is no flex container or grid.
  expect(payload.box).toEqual({
    width: 100,
    height: expect.any(Number),
    margin: [10, 10, 10, 10],
    border: [0, 0, 0, 0],
    padding: [12, 12, 12, 12],
    rowGap: null,
    columnGap: null,
  });
});

/**
 * A test further up uses this constant already. That works because Vitest runs the callbacks of
 * tests after the whole module has been evaluated.
 */
const TILE = '#corvalen-canvas-root .tile';
/**
 * Both --space-lg (1.5rem at a root size of 16px) and --tile-inset come to 24px. For a literal
 * 24px the labels offer the one with scale true, while the other is named just where it sets the
 * value.
 */
const TOKENS = [
  { varName: '--space-sm', path: 'space.sm', scale: true },
  { varName: '--space-lg', path: 'space.lg', scale: true },
  { varName: '--tile-inset', path: 'tile.inset', scale: false },
  { varName: '--tone', path: 'tone', scale: true },
];

test('names every distance by the token that sets it or has its value, at every zoom and for either key', async () => {
  const canvas = await openParts('parts--tile');
  const labels = () => canvas.canvas.locator('.corvalen-measure-layer > :not(:empty)').allTextContents();
  // Padding at the top, right and bottom, two gaps, then the size. A token after · sets the value,
  // one after ≈ merely equals it. The width is 3 × 60 + 2 × 8 + 11 = 207 and the height 24 + 40 +
  // 24 = 88.
  const spacing = ['24 ≈ space.lg', '11 · off-scale', '24 · tile.inset', '8 · space.sm', '8 · space.sm', '207 × 88'];
  await canvas.send({ type: 'spacing-tokens', tokens: TOKENS }, { type: 'hover', selector: TILE });
  for (const zoom of [1, 2]) {
    await canvas.send({ type: 'zoom', zoom }, { type: 'modifiers', alt: true, shift: true });
    // The margin is what was left beside the tile, and on no scale.
    await expect.poll(async () => (await labels()).filter((text) => /[^\d.]/.test(text))).toEqual(spacing);
    const top = canvas.canvas.locator('.corvalen-measure-padding').first();
    // The labels read the same at every zoom, and don't tell when it has changed.
    await expect.poll(async () => (await top.boundingBox())?.height).toBeCloseTo(24 * zoom, 0);
  }
  await canvas.send({ type: 'zoom', zoom: 1 }, { type: 'hover', selector: `${TILE} > :last-child` });
  // With Alt alone the labels tell distances to the tile's edges. To the left that is 60 + 8 + 60
  // + 8 = 136, across both siblings. The lower 24 now reads space.lg too, although tile.inset sets
  // that padding.
  await canvas.send({ type: 'modifiers', alt: true, shift: false });
  // Most of the first is as long as the part before, which is on no scale.
  const distances = ['136', '11 · off-scale', '24 ≈ space.lg', '24 ≈ space.lg', '60 × 40'];
  await expect.poll(labels).toEqual(distances);
  // A border is no part of a distance.
  await canvas.canvas.locator('.tile').evaluate((tile) => Object.assign(tile.style, { border: '3px solid' }));
  await canvas.canvas.locator('.tile[style]').waitFor();
  await expect.poll(labels).toEqual(distances);
  await canvas.send({ type: 'modifiers', alt: false, shift: false });
  await expect.poll(labels).toEqual([]);
});

test('Alt measures what is under the pointer, and is no key for the application’s menu meanwhile', async () => {
  const canvas = await openParts('parts--tile');
  const { keyboard, mouse } = canvas.page;
  const size = canvas.canvas.locator('.corvalen-measure-size');
  await canvas.canvas.locator('html').evaluate(() => {
    // Bubbling ends at window, so this listener sees whether anything before it prevented the
    // default action, and leaves the answer in the title.
    window.addEventListener('keydown', (event) => {
      document.title = String(event.defaultPrevented);
    });
  });
  const title = () => canvas.canvas.locator('title').textContent();
  // Gives the frame the keyboard at a spot with nothing to measure, where Alt must keep its
  // default action.
  await mouse.click(5, 600);
  await keyboard.press('Alt');
  await expect.poll(title).toBe('false');
  await canvas.canvas.locator('.tile b').first().hover();
  await keyboard.down('Alt');
  await size.getByText('60 × 40').waitFor();
  expect(await title()).toBe('true');
  // The studio may point elsewhere, until the pointer moves again.
  await canvas.send({ type: 'hover', selector: TILE });
  await size.getByText('207 × 88').waitFor();
  // The pointer is on this element already, so it goes to another point in it. Hovering over the
  // same point again need not count as a move.
  await canvas.canvas
    .locator('.tile b')
    .first()
    .hover({ position: { x: 9, y: 9 } });
  await size.getByText('60 × 40').waitFor();
  // Alt is still held down here. A window that has lost the focus hears no keyup, so blur has to
  // end the measuring.
  await canvas.canvas.locator('html').evaluate(() => window.dispatchEvent(new Event('blur')));
  await size.waitFor({ state: 'detached' });
});

test('what is drawn stays on its element while that moves, and its page scrolls, zooms and gets smaller', async () => {
  const canvas = await openParts('parts--far');
  const selector = '#corvalen-canvas-root .far';
  await canvas.send(
    { type: 'inspect', selector },
    { type: 'pins', pins: [{ id: 'a', selector, number: 3, active: false }] },
  );
  const far = canvas.canvas.locator('.far');
  /** The usual distance in the frames of half a second, each after it was drawn. A busy machine is late with a few. */
  const strays = () =>
    far.evaluate(async (element) => {
      const distances: number[] = [];
      const end = performance.now() + 500;
      while (performance.now() < end) {
        await new Promise(requestAnimationFrame);
        // An animation frame calls back before the frame is painted, and this timeout lets it
        // finish, so corrections made within the frame count.
        await new Promise((drawn) => setTimeout(drawn));
        const own = element.getBoundingClientRect();
        const strays = ['selected-box', 'pin-halo'].flatMap((name) => {
          const box = document.querySelector(`.corvalen-${name}`)?.getBoundingClientRect();
          // A drawing that isn't there counts as a billion pixels away and so can't pass for one
          // in its place.
          return [Math.abs((box?.x ?? 1e9) - own.x), Math.abs((box?.y ?? 1e9) - own.y)];
        });
        distances.push(Math.max(...strays));
      }
      return distances.sort((one, other) => one - other)[Math.floor(distances.length / 2)];
    });
  const isThere = () => expect.poll(strays).toBeLessThan(1);
  await isThere();
  await far.evaluate((element) => {
    element.style.marginTop = '0';
  });
  await isThere();
  expect(await canvas.canvas.locator('html').evaluate((html) => html.scrollHeight)).toBe(700);
  await far.evaluate((element) => {
    element.style.marginTop = '';
    // A running translate moves the element without changing its attributes or its size, so
    // neither a mutation nor a resize tells of it.
    element.animate({ translate: ['0 0', '300px -200px'] }, { duration: 400, iterations: Infinity });
  });
  await isThere();
  await canvas.page.mouse.move(600, 300);
  await canvas.page.mouse.wheel(0, -200);
  await isThere();
  await canvas.send({ type: 'zoom', zoom: 1.5 });
  await isThere();
  await canvas.page.setViewportSize({ width: 700, height: 500 });
  await isThere();
});

test('a note’s marker opens the note and leaves the story alone, also by keyboard', async () => {
  const canvas = await openParts('parts--tile');
  const pin = { id: 'a', selector: `${TILE} > b`, number: 3, active: false };
  // Both pins have the number 3, but .gone matches nothing. If it got a marker all the same, the
  // query for "Note 3" would find two and the click would fail.
  await canvas.send({ type: 'pins', pins: [{ ...pin, id: 'gone', selector: '.gone' }, pin] });
  const marker = canvas.canvas.getByRole('button', { name: 'Note 3' });
  await marker.click();
  await canvas.hears('pin-click', { id: 'a' });
  expect(await canvas.canvas.locator('title').textContent()).not.toBe('pressed');
  expect(await canvas.canvas.locator('.corvalen-pin').count()).toBe(1);

  await canvas.forget();
  // The marker has the focus when its pin arrives again as active. Enter reaches it just if the
  // redrawing keeps both the button and its focus.
  await marker.focus();
  await canvas.send({ type: 'pins', pins: [{ ...pin, active: true }] });
  await canvas.canvas.locator('.corvalen-pin--active').waitFor();
  await canvas.page.keyboard.press('Enter');
  await canvas.hears('pin-click', { id: 'a' });

  // A new page hears of the notes before the story is there.
  await canvas.forget();
  await canvas.send({ type: 'reload' });
  await canvas.hears('index', { hasMore: false });
  await canvas.send({ type: 'select', storyId: 'parts--tile', args: {}, globals: {} }, { type: 'pins', pins: [pin] });
  await marker.waitFor();
});

test('checks stories one after the other with the library’s axe-core, and then shows what was there', async () => {
  const canvas = await openParts('parts--tile');
  // Nothing that lies over a story may keep its colours from being seen.
  await canvas.send({ type: 'zoom', zoom: 2 }, { type: 'inspect', selector: TILE });
  await canvas.forget();
  await canvas.send({ type: 'a11y', storyIds: ['parts--faulty', 'parts--tile'] });
  const { results } = await canvas.hears('a11y-result');
  expect(await canvas.received('a11y-progress')).toMatchObject([0, 1].map((done) => ({ done, total: 2 })));
  expect(results).toMatchObject([
    { storyId: 'parts--faulty', storyName: 'Faulty', incompleteCount: 0 },
    { storyId: 'parts--tile', storyName: 'Tile', violations: [] },
  ]);
  const violations = results[0]?.violations ?? [];
  // The text #bbb on #fff has a contrast of about 1.9 to 1, where 4.5 to 1 is asked for, and the
  // two inputs have no label.
  expect(violations.map(({ id, impact }) => `${id} ${impact}`)).toEqual(['color-contrast serious', 'label critical']);
  await canvas.canvas.locator('.tile').waitFor();

  await canvas.select('parts--faulty');
  const targets = violations.flatMap(({ nodes }) => nodes.map(({ target }) => target));
  // These selectors are used on a later rendering of the story. An id from useId may be another
  // one by then, so the first input is named by its place under the root, and the second by its
  // class.
  expect(targets).toEqual(['p', expect.stringMatching(/^#corvalen-canvas-root > /), 'input.b']);
  for (const [index, found] of ['p', 'input:not(.b)', 'input.b'].entries()) {
    await canvas.send({ type: 'highlight', selector: targets[index] ?? '' });
    await canvas.canvas.locator(`${found}.corvalen-highlight`).waitFor();
  }
  await canvas.send({ type: 'a11y', storyIds: ['parts--broken'] });
  await canvas.hears('a11y-error', { message: 'No such part' });
  await canvas.canvas.getByText('Pale').waitFor();
});

test('a library without axe-core has no checks, which is no error', async () => {
  const canvas = await openParts();
  await canvas.page.route(/axe-core/, (route) => route.abort());
  await canvas.send({ type: 'a11y', storyIds: ['parts--all'] });
  await canvas.hears('a11y-unavailable');
  expect(await canvas.received('a11y-error')).toEqual([]);
});
