import { type Browser, chromium } from 'playwright-core';
import { afterAll, beforeAll, expect, inject, test } from 'vitest';
import type { CanvasInspectedDeclaration, CanvasInspectResult } from '../common/canvas/protocol.ts';
import { type CanvasLibrary, canvasLibrary } from './harness/canvas-library.ts';
import { type CanvasPage, openCanvasPage } from './harness/canvas-page.ts';
import { untrueStyles } from './harness/untrue-styles.ts';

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
  display: flex; gap: 0; margin: 0; border: 0; border-radius: 0 0 0 0; color: inherit;
  padding: var(--gap) 12px; letter-spacing: 1px; background: var(--ink) !important; transition: color 1s;
  font-family: "A;B", serif; width: var(--s0); height: var(--a); order: var(--nowhere);
}
.chip:hover:not(:active) { background: teal; }
.chip:focus-visible:hover { color: white; }
.chip::before { content: ''; margin: 4px; }
.chip--flat { font-size: 20px; padding-top: 3px; }
.chip--flat { font-size: inherit; }
.box { margin: 10px; padding: 12px; width: 100px; box-sizing: border-box; }
.box > * { color: #333; }
`;
const STORIES = `import './parts.css';
export default { title: 'Parts' };
const Chip = ({ name = '' }) => <button className={'chip ' + name}><span>Label</span></button>;
export const All = {
  render: () => (
    <main>
      <Chip /><div className="night"><Chip name="chip--flat" /></div>
      <div className="box"><i>Inside</i></div><p>Plain</p>
    </main>
  ),
};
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

async function openParts(): Promise<CanvasPage> {
  const canvas = await openCanvasPage(browser, url);
  await canvas.hears('index', { hasMore: false });
  await canvas.select('parts--all');
  return canvas;
}

/** As it stands in the panel: `:hover color: var(--a) → var(--b) → red = red`. */
function inShort({ state, pseudo, property, rawValue, varName, chain, resolved }: CanvasInspectedDeclaration): string {
  const links = chain.map((link) => ` → ${link.rawValue}`).join('');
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
  expect(declarations.map(inShort)).toEqual([
    'background: var(--ink) → #111 = #111',
    'font-family: "A;B", serif',
    `height: var(--a) → var(--b) → var(--a) =`,
    'letter-spacing: 1px',
    '::before margin: 4px',
    'opacity: 0.9',
    'order: var(--nowhere) =',
    'padding: var(--gap) 12px → var(--space) → calc(2 * 4px) = calc(2 * 4px)',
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

  // A rule for the class of something else doesn't make an element a styled one.
  expect(await click('.box i')).toMatchObject({ className: 'box', climbed: true });
  expect(await click('p')).toMatchObject({ tag: 'p', climbed: false, declarations: [] });
  expect(await untrueStyles(canvas)).toEqual([]);
});

test('measures in CSS pixels at every zoom', async () => {
  const canvas = await openParts();
  const selector = '#corvalen-canvas-root .box';
  await canvas.send({ type: 'zoom', zoom: 2 }, { type: 'inspect', selector });
  const { payload } = await canvas.hears('inspect');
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
