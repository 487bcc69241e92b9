/** The strip around a story in its picture: focus rings, shadows and labels lie outside of its own box. */
import { crc32 } from 'node:zlib';
import { PNG } from 'pngjs';
import type { Rectangle } from '../../common/desktop/desktop-shell.ts';

/** What Storybook leaves around a story, in pixels. */
export const MARGIN = 16;
/** Noted in the file, since a picture's size doesn't tell it from one that was taken before there were margins. */
const NOTE = 'tEXtMargin\0';
/** Where a PNG's first part ends, which says how large it is. */
const HEADER_END = 33;

/** Fills up what lies beyond the page, where nothing is drawn, and notes the margin in the file. */
export function withMargin(picture: Buffer, area: Rectangle): Buffer {
  const [width, height] = [picture.readUInt32BE(16), picture.readUInt32BE(20)];
  if (width === area.width && height === area.height) return noteMargin(picture, MARGIN);
  const whole = new PNG({ width: area.width, height: area.height });
  whole.data.fill(255);
  const [left, top] = [Math.max(0, -area.x), Math.max(0, -area.y)];
  PNG.bitblt(PNG.sync.read(picture), whole, 0, 0, width, height, left, top);
  return noteMargin(PNG.sync.write(whole), MARGIN);
}

export function noteMargin(picture: Buffer, margin: number): Buffer {
  const note = Buffer.from(NOTE + margin);
  const [length, checksum] = [Buffer.alloc(4), Buffer.alloc(4)];
  // Without the four letters of its kind.
  length.writeUInt32BE(note.length - 4);
  checksum.writeUInt32BE(crc32(note));
  return Buffer.concat([picture.subarray(0, HEADER_END), length, note, checksum, picture.subarray(HEADER_END)]);
}

/** Null for a picture from before. */
export function marginOf(picture: Buffer): number | null {
  const start = picture.indexOf(NOTE);
  return start === -1 ? null : Number.parseInt(picture.toString('latin1', start + NOTE.length, start + 20), 10);
}

export function withoutMargin(picture: PNG, margin: number): PNG {
  const [width, height] = [picture.width - 2 * margin, picture.height - 2 * margin];
  const inner = new PNG({ width, height });
  PNG.bitblt(picture, inner, margin, margin, width, height, 0, 0);
  return inner;
}
