/*
 * Checks the arithmetic of `popoverPlace`, then takes one fix through the mounted layer, from
 * pinned note to reverted file. There the disk is a single css string, and canvas messages are
 * applied straight to the bridge's state. A mock plays the agent and ends only when the test
 * resolves `work`, so the running state can be looked at first.
 */
import { createRef } from 'react';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { MakeChange } from '../../agent/request-change.ts';
import { agentRun } from '../../agent/run.ts';
import { standInDesktop } from '../../bridge/stand-in-desktop.ts';
import { accessibilityFaults } from '../../kit/foundation/accessibility-faults.ts';
import { mount } from '../../kit/foundation/mount.ts';
import { afterMessage } from '../frame/bridge-state.ts';
import { createCanvasBridge } from '../frame/canvas-bridge.ts';
import { indexOf } from '../frame/stand-in-canvas.ts';
import { standInStory } from '../frame/stand-in-story.ts';
import { popoverPlace } from './popover-place.ts';
import { createQuickFix } from './quick-fix.ts';
import { QuickFixLayer } from './quick-fix-layer.tsx';

const story = standInStory('Primary');

// Each row gives the anchor's corner and the expected place, for an anchor of 80 by 20 and a
// popover of 200 by 100.
test.each([
  ['below the element', { x: 50, y: 40 }, { left: 50, top: 68 }],
  ['above one at the foot', { x: 50, y: 260 }, { left: 50, top: 152 }],
  ['inside at the edges', { x: -20, y: 500 }, { left: 8, top: 392 }],
  ['inside at the right', { x: 390, y: 40 }, { left: 192, top: 68 }],
  ['beside one on a low stage', { x: 50, y: 70 }, { left: 138, top: 42 }],
])('a popover stands %s', (_, at, place) => {
  // Most rows use a height of 300. The anchor at y 70 gets a low stage of 150, and the one at 500
  // a stage of 600.
  const stage = { width: 400, height: { 70: 150, 500: 600 }[at.y] ?? 300 };
  // On the low stage the lowest top is 150 − 100 − 8 = 42. Below would be 98 and above −38, so
  // neither fits. The right side starts at 50 + 80 + 8 = 138 and hides nothing of the anchor,
  // hence 138 and 42.
  expect(popoverPlace({ ...at, width: 80, height: 20 }, { width: 200, height: 100 }, stage)).toEqual(place);
});

test('a fix is asked for, reviewed and reverted by keyboard', async () => {
  // Reads and writes both go through this variable, so assigning to it is how the test edits the
  // file.
  let css = '.a {\n  color: red;\n}\n';
  standInDesktop({
    readComponent: () => ({ tsx: 'x', css }),
    writeComponentFiles: (files: { css: string }) => {
      css = files.css;
      return { ok: true };
    },
  });
  const [frame, stage] = [createRef<HTMLDivElement>(), createRef<HTMLDivElement>()];
  const bridge = createCanvasBridge({ current: null });
  const work = Promise.withResolvers<boolean>();
  const change = vi.fn<MakeChange>(async (_, manner) => {
    // `prepare` takes the snapshot from before the fix, so it has to finish before the css
    // changes.
    await manner?.prepare?.();
    return work.promise;
  });
  const quickFix = createQuickFix(bridge, change);
  const say = (message: Parameters<typeof afterMessage>[1]) =>
    bridge.state.set(afterMessage(bridge.state.get(), message));
  const { host } = mount(
    <div ref={stage} data-surface="inverse" style={{ position: 'relative', width: 700, height: 500 }}>
      <div ref={frame} style={{ height: '100%' }} />
      <QuickFixLayer {...{ frame, stage, bridge, quickFix }} />
    </div>,
  );
  say(indexOf([story]));
  bridge.selectStory(story.id);
  const rect = { x: 30, y: 20, width: 90, height: 30 };
  say({ type: 'annotate', payload: { selector: '.a', label: 'button.a “Save”', rect } });

  const field = page.getByRole('textbox', { name: 'What should change' });
  await expect.element(field).toHaveFocus();
  // The first Enter meets a blank note and neither sends it nor adds a line. Shift and Enter break
  // the line.
  await userEvent.keyboard('{Enter}Blue{Shift>}{Enter}{/Shift}please');
  await expect.element(field).toHaveValue('Blue\nplease');
  expect(await accessibilityFaults(host)).toEqual([]);
  // While the agent is busy, Enter leaves the note unsent and the field open.
  agentRun.set({ isRunning: true });
  await userEvent.keyboard('{Enter}');
  expect(change).not.toHaveBeenCalled();
  agentRun.set({ isRunning: false });
  await userEvent.keyboard('{Enter}');
  expect(field.query()).toBeNull();
  // "Fixing" appears only after the first snapshot, so waiting for it ensures that the edit below
  // counts as the fix's.
  await expect.element(page.getByRole('status')).toHaveTextContent('Fixing button.a “Save”…');
  css = css.replace('red', 'blue');
  work.resolve(true);
  await expect.element(page.getByRole('button', { name: 'Review 1 change' })).toBeVisible();
  await userEvent.keyboard('{Tab}{Enter}');
  const review = page.getByRole('region', { name: 'Changes made by the quick fix' });
  await expect.element(review).toHaveFocus();
  // The last row is the empty text after the file's final newline, shown as context.
  expect(review.element().querySelector('pre')?.textContent).toBe(
    '  .a {\n−   color: red;\n+   color: blue;\n  }\n  \n',
  );
  expect(await accessibilityFaults(host)).toEqual([]);
  // The next note isn't buried under it.
  say({ type: 'annotate', payload: { selector: '.a', label: 'Save', rect: { ...rect, y: 240 } } });
  await page.getByRole('button', { name: 'Add to notes' }).click();
  // The click moved the focus away. From the section, one Tab reaches Revert, which comes before
  // Keep.
  (review.element() as HTMLElement).focus();
  await userEvent.keyboard('{Tab}{Enter}');
  // Reverting reads the files again before it writes, so the result has to be waited for.
  await vi.waitFor(() => expect(css).toContain('red'));
  await expect.element(review).not.toBeInTheDocument();
});
