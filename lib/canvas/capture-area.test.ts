/*
 * Calls captureArea with a stub in place of a shell window and compares the data address, or the
 * null, that comes back for usable and unusable areas.
 */
import { expect, test } from 'vitest';
import type { Rectangle, ShellWindow } from '../../common/desktop/desktop-shell.ts';
import { captureArea } from './capture-area.ts';

const area = { x: 10, y: 20, width: 100, height: 50 };

test.each<[string, Partial<Rectangle> | undefined, Partial<ShellWindow>, string | null]>([
  ['a part of the window', area, {}, 'data:image/png;base64,UE5H'],
  ['a closed window', area, { isClosed: true }, null],
  ['an area without a height', { x: 10, y: 20, width: 100 }, {}, null],
  ['an empty area', { ...area, width: 0 }, {}, null],
  ['nothing', undefined, {}, null],
])('takes the picture of %s: %#', async (_, wanted, window, picture) => {
  // The bytes of the text PNG are UE5H in base64, which the first row expects. A row's own fields
  // are spread last, so isClosed: true replaces the default.
  const shown = { isClosed: false, capture: async () => Buffer.from('PNG'), ...window } as unknown as ShellWindow;
  expect(await captureArea(shown, wanted as Rectangle)).toBe(picture);
});
