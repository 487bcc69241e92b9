import type { CDPSession } from 'playwright-core';
import { PNG } from 'pngjs';
import type { Rectangle } from '../common/desktop/desktop-shell.ts';
import { evaluate } from './page-frames.ts';

/**
 * What a part of the page shows, as a PNG in the screen's own pixels. The browser could cut it out by itself, but moves the whole
 * page for it, which the user sees.
 */
export async function pictureOf(session: CDPSession, area: Rectangle): Promise<Uint8Array> {
  const [{ data }, pageWidth] = await Promise.all([
    session.send('Page.captureScreenshot', { format: 'png' }),
    evaluate<number>(session, 'innerWidth'),
  ]);
  const page = PNG.sync.read(Buffer.from(data, 'base64'));
  const scale = page.width / pageWidth;
  const [left, right] = [area.x, area.x + area.width].map((x) => within(x * scale, page.width)) as [number, number];
  const [top, bottom] = [area.y, area.y + area.height].map((y) => within(y * scale, page.height)) as [number, number];
  if (right === left || bottom === top) return new Uint8Array();
  const part = new PNG({ width: right - left, height: bottom - top });
  PNG.bitblt(page, part, left, top, part.width, part.height, 0, 0);
  return PNG.sync.write(part);
}

const within = (place: number, length: number) => Math.min(Math.max(Math.round(place), 0), length);
