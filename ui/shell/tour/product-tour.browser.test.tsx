/*
 * Tests the tour in a real browser, first the arithmetic of the card's place and then the whole
 * tour by keyboard, focus and window size. The start helper mounts a page with one visible and one
 * hidden target, focuses the opener and only then opens the tour. The tests share the fixed window
 * of 1200 by 700, on which the expected numbers rest.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { accessibilityFaults } from '../../kit/foundation/accessibility-faults.ts';
import { mount } from '../../kit/foundation/mount.ts';
import { ModalDialog } from '../../kit/kit.ts';
import '../theme.css';
import { placeTourCard } from './place-tour-card.ts';
import { ProductTour } from './product-tour.tsx';
import type { TourStep } from './tour-steps.ts';

beforeEach(() => page.viewport(1200, 700));

const target = (top: number, left: number, width = 100, height = 40) => ({ top, left, width, height });

// The first row, worked out: the lit area begins at 292/592 and is 116 by 56. The left side needs
// 340 + 14 + 16 = 370 and has 592, so the card's left is 592 - 14 - 340 = 238 and its top 292 + 28
// - 100 = 220. In the last row each side has just 92, so the card goes below at 622 and is pushed
// back to 700 - 200 - 16 = 484.
test.each([
  ['on the preferred side', target(300, 600), 'left', { top: 220, left: 238 }],
  ['above a target at the lower edge', target(640, 600), 'bottom', { top: 418, left: 480 }],
  ['beside a target as high as the window', target(0, 0, 60, 700), 'top', { top: 250, left: 82 }],
  [
    'below, held inside the window, where no side has room',
    target(100, 100, 1000, 500),
    undefined,
    { top: 484, left: 430 },
  ],
] as const)('the card stands %s', (_, lit, preferred, place) => {
  expect(placeTourCard(lit, { width: 340, height: 200 }, preferred)).toMatchObject(place);
});

test('a card taller than the window begins at its edge', () => {
  expect(placeTourCard(target(300, 600), { width: 340, height: 900 }, 'left').top).toBe(16);
});

/**
 * The middle step points at an element that is in the document but hidden, which has to count as
 * missing. Only the last step names a page.
 */
const STEPS: TourStep[] = [
  { id: 'hello', title: 'Hello', body: 'Three things.' },
  { id: 'gone', title: 'Gone', body: 'Not there.', target: '#gone' },
  { id: 'save', title: 'Save', body: 'It keeps your work.', page: 'tokens', target: '#save', placement: 'bottom' },
];

/** A page with the targets; "gone" is on a page that was visited before. */
function start() {
  const way = { steps: STEPS, onNavigate: vi.fn(), onClose: vi.fn() };
  const screen = (open: boolean, question = false) => (
    <>
      <button type="button" id="opener">
        Replay
      </button>
      <div hidden>
        <p id="gone">Hidden</p>
      </div>
      <button type="button" id="save" style={{ position: 'absolute', top: '40vh', left: '40vw' }}>
        Save
      </button>
      {question && <ModalDialog title="Rename brand" onClose={() => {}} />}
      <ProductTour open={open} {...way} />
    </>
  );
  const { render } = mount(screen(false));
  // Focused before the tour opens, so that there is a known place for the focus to return to.
  document.getElementById('opener')?.focus();
  render(screen(true));
  return { ...way, render: (open: boolean, question?: boolean) => render(screen(open, question)) };
}

const step = (name: string) => page.getByRole('dialog', { name, exact: true });
const focused = () => document.activeElement?.textContent;

test('the keys lead through the steps, past one whose target is missing, in both directions', async () => {
  const { onNavigate, onClose } = start();
  // There is nothing before the first step, so this has to change nothing.
  await userEvent.keyboard('{ArrowLeft}');
  await expect.element(step('Hello')).toBeVisible();
  // For as long as the missing target is waited for, which may be over once the key is reported.
  await Promise.all([expect.poll(() => page.getByRole('dialog').query()).toBeNull(), userEvent.keyboard('{Enter}')]);
  await expect.element(step('Save')).toBeVisible();
  // Neither of the first two steps has a page, so the only call comes from the third.
  expect(onNavigate.mock.calls).toEqual([['tokens']]);
  expect(await accessibilityFaults(document.querySelector('.product-tour') as HTMLElement)).toEqual([]);
  await userEvent.keyboard('{ArrowLeft}');
  await expect.element(step('Hello')).toBeVisible();
  expect(onClose).not.toHaveBeenCalled();
  // One press leaves the first step, one the missing step and one the last, which closes the tour.
  await userEvent.keyboard('{ArrowRight}{ArrowRight}{ArrowRight}');
  expect(onClose).toHaveBeenCalledOnce();
});

test('the focus stays with the tour, leaves for a dialog above it, and returns in the end', async () => {
  const { onClose, render } = start();
  await vi.waitFor(() => expect(focused()).toBe('Next'));
  await userEvent.keyboard('{Tab}');
  // The first step has no Back button, so Tab on Next, the last button, has to come round to the
  // first one.
  expect(document.activeElement).toBe(page.getByRole('button', { name: 'Close tour' }).element());
  document.getElementById('save')?.focus();
  // Read without waiting: the focus has to be back as soon as something outside the tour has taken
  // it.
  expect(focused()).toBe('Next');

  render(true, true);
  await expect.element(step('Rename brand')).toBeVisible();
  // While another dialog lies above, these keys must not reach the tour. Its own onClose does
  // nothing, so the dialog stays until the next render.
  await userEvent.keyboard('{Escape}{ArrowRight}');
  expect(onClose).not.toHaveBeenCalled();
  render(true);
  await vi.waitFor(() => expect(focused()).toBe('Next'));
  await userEvent.keyboard('{Escape}');
  expect(onClose).toHaveBeenCalledOnce();
  render(false);
  expect(focused()).toBe('Replay');
});

test('the light and the card follow the target when the window changes its size', async () => {
  start();
  await userEvent.keyboard('{ArrowRight}{ArrowRight}');
  await expect.element(step('Save')).toBeVisible();
  const box = (selector: string) => document.querySelector(selector)?.getBoundingClientRect() as DOMRect;
  for (const [width, height] of [
    [1400, 900],
    [1200, 700],
  ] as const) {
    // The target is placed in vh and vw, so a new window size moves it without any change in the
    // tour.
    await page.viewport(width, height);
    await vi.waitFor(() => {
      expect(box('.product-tour__spotlight').left).toBeCloseTo(box('#save').left - 8, 0);
      expect(box('.product-tour__spotlight').bottom).toBeCloseTo(box('#save').bottom + 8, 0);
      // The 22 are 8 of padding around the target and 14 of gap between the light and the card.
      expect(box('.product-tour__card').top).toBeCloseTo(box('#save').bottom + 22, 0);
    });
  }
});
