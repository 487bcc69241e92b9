import { expect, test } from 'vitest';
import { project } from '../../workspace/project.ts';
import { createCanvasEdits } from './edits.ts';
import { declaration, standInSheet } from './stand-in-sheet.ts';
import type { CanvasEditError } from './token-tools.ts';

const padding = declaration({ property: 'padding', rawValue: '8px 16px', varName: null });
/**
 * `nth` counts from 0, so 1 is the second dimension of `8px 16px`.
 */
const SIDES = { kind: 'dimension', nth: 1, text: '16px' } as const;

test('each change is listed and can be taken back by itself, once', async () => {
  const sheet = standInSheet();
  const { state, swap, undo } = createCanvasEdits();
  // Both start without waiting for each other, and the sheet must still end up with both changes.
  await Promise.all([swap(declaration(), '--b'), swap(padding, '--space', SIDES)]);
  expect(sheet.content).toBe('.btn { color: var(--b); padding: 8px var(--space) }');
  const labels = state.get().edits.map(({ label }) => label);
  // The newest edit comes first in the list.
  expect(labels).toEqual(['padding in Button.css: 16px → --space', 'color in Button.css: --a → --b']);

  const [, first = { id: '' }] = state.get().edits;
  await undo(first.id);
  // The second call must neither fail nor touch the sheet again.
  await undo(first.id);
  expect(sheet.content).toBe('.btn { color: var(--a); padding: 8px var(--space) }');
  expect(state.get().edits.map(({ undone }) => undone)).toEqual([false, true]);
});

test('a change is taken back beside those of others, and stays when somebody has changed the same value', async () => {
  const sheet = standInSheet();
  const { state, swap, undo } = createCanvasEdits();
  await swap(declaration(), '--b');
  await swap(padding, '--space', SIDES);
  // Somebody else adds text at both ends, which shifts the positions, and replaces the colour that
  // the first swap wrote.
  sheet.content = `.new {} ${sheet.content.replace('--b', '--c')} .newer {}`;
  const [sides = { id: '' }, color = { id: '' }] = state.get().edits;
  await undo(sides.id);
  expect(sheet.content).toBe('.new {} .btn { color: var(--c); padding: 8px 16px } .newer {}');
  await expect(undo(color.id)).rejects.toThrow('Button.css has changed since, so it was left as it is.');
  // The refused edit stays in the list, marked as left and not as undone.
  expect(state.get().edits[1]).toEqual({ ...color, undone: false, isLeft: true });
});

test('the list holds the newest thirty', async () => {
  standInSheet();
  const { state, swap } = createCanvasEdits();
  // Makes 31 swaps, from `--a → --v1` to `--v30 → --v31`. The oldest drops out, so the list ends
  // with `--v1 → --v2`.
  for (let at = 0; at <= 30; at += 1) await swap(declaration({ varName: at ? `--v${at}` : '--a' }), `--v${at + 1}`);
  expect(state.get().edits).toHaveLength(30);
  expect(state.get().edits.at(-1)?.label).toContain('--v1 → --v2');
});

test('a text style that fails midway can be taken back as far as it came', async () => {
  // The weight uses `--other` where the second operation expects `--h-weight`, so the first
  // succeeds and the second fails.
  const sheet = standInSheet('.btn { font-size: var(--h-size); font-weight: var(--other) }');
  const { state, applyTextStyle, undo } = createCanvasEdits();
  const operations = ['size', 'weight'].map((name) => ({
    declaration: declaration({ property: `font-${name}`, varName: `--h-${name}` }),
    toVar: `--body-${name}`,
  }));
  await expect(applyTextStyle('Heading', { name: 'body', label: 'Body', operations })).rejects.toThrow('Not there.');
  expect(sheet.content).toContain('font-size: var(--body-size)');
  const [edit] = state.get().edits;
  // Although the call was rejected, the part already written is listed, or it couldn't be taken
  // back.
  expect(edit?.label).toBe('Text style Heading → Body (partly applied)');
  await undo(edit?.id ?? '');
  expect(sheet.content).toContain('font-size: var(--h-size)');
});

// The rows cover a scoped selector with a state, one part of a longer value, and a hard-coded
// value whose file is unknown.
test.each([
  [
    declaration({ state: ':hover', selector: '._btn_1omkl_3' }),
    undefined,
    'In ds/b.module.css, change the `color` declaration under `.btn` (its :hover state) to use `var(--b)` instead of `var(--a)`.',
  ],
  [
    padding,
    SIDES,
    'In ds/b.module.css, change the `padding` declaration under `.btn` to use `var(--b)` instead of the hard-coded 16px in `8px 16px` (keep the rest of the value).',
  ],
  [
    declaration({ varName: null, rawValue: 'red', source: null }),
    { kind: 'whole', nth: 0, text: 'red' } as const,
    "In the component's stylesheet, change the `color` declaration under `.btn` to use `var(--b)` instead of the hard-coded value `red`.",
  ],
])('what the canvas can’t change becomes a request to the agent', async (found, part, request) => {
  standInSheet('');
  project.set({ root: '/home/ana' });
  // A known source is moved below the project root, so that the request can show it shortened to
  // `ds/b.module.css`. Null stays null.
  const source = found.source && '/home/ana/ds/b.module.css';
  const failure = await createCanvasEdits()
    .swap({ ...found, source }, '--b', part)
    .catch((error) => error);
  expect((failure as CanvasEditError).agentPrompt).toBe(`${request}\nChange nothing else.`);
  // The message tells a rule that wasn't found in its file from one whose file isn't known.
  expect(failure.message).toBe(source ? 'Not there.' : "The canvas couldn't tell which file this rule comes from.");
});
