/*
 * Tries the image comparison in a real browser, since the line's place depends on layout, pointer
 * coordinates and computed styles. The first test goes through presses and keys step by step, each
 * step starting from the position the last one left; the second covers a position set from
 * outside.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { mount } from '../foundation/mount.ts';
import { ImageComparison } from '../kit.ts';

/**
 * A plain SVG of 400 by 200 in a data address: it needs no server, and its proportions are known.
 */
const picture = (color: string) =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="400" height="200"><rect width="400" height="200" fill="${color}"/></svg>`)}`;
const images = { beforeSrc: picture('gray'), beforeAlt: 'Old card', afterSrc: picture('teal'), afterAlt: 'New card' };

test('a press anywhere and the arrow keys move the line, and each label stands on its own image', async () => {
  const onPositionChange = vi.fn();
  // Both numbers are out of range on purpose: -5 has to start at 0, and a step of 0 has to act as
  // 1, which the arrow key shows below.
  mount(
    <ImageComparison
      {...images}
      style={{ width: 400 }}
      defaultPosition={-5}
      step={0}
      onPositionChange={onPositionChange}
    />,
  );
  const slider = page.getByRole('slider', { name: 'Image comparison position' });
  await expect.element(slider).toHaveAttribute('aria-valuetext', '0% after image revealed');
  // Waits until the pictures give the figure its height, because the press that follows is aimed
  // at a point inside it.
  await expect.poll(() => slider.element().getBoundingClientRect().height).toBe(200);

  // 300 of 400 px is 75%, and a y of 20 lies well above the middle, so the whole height has to
  // take the press.
  await slider.click({ position: { x: 300, y: 20 } });
  await expect.element(slider).toHaveValue('75');
  await userEvent.keyboard('{ArrowLeft}');
  expect(onPositionChange).toHaveBeenLastCalledWith(74);
  const layer = document.querySelector('.image-comparison__after-layer') as HTMLElement;
  // At 74 the after image loses the remaining 26% on its right side.
  expect(getComputedStyle(layer).clipPath).toBe('inset(0px 26% 0px 0px)');

  const left = (label: string) => page.getByText(label, { exact: true }).element().getBoundingClientRect().left;
  expect(left('After')).toBeLessThan(left('Before'));
});

test('a position out of range is held inside it', async () => {
  mount(<ImageComparison {...images} position={130} beforeLabel={null} />);
  await expect.element(page.getByRole('slider')).toHaveAttribute('aria-valuetext', '100% after image revealed');
  // The null label is left out, so only "After" remains.
  expect(document.querySelectorAll('.image-comparison__label')).toHaveLength(1);
});
