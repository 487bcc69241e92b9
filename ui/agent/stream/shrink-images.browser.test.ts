/*
 * Runs `shrinkContentImages` with the browser's own codec, since no test hands one over. `picture`
 * draws an image and gives its base-64 text, `image` wraps it in a block under any label, and
 * `sizeOf` decodes what came back. So type and size are compared, not the bytes of an encoder.
 */
import { expect, test } from 'vitest';
import type { ImageBlock } from '../../../common/agent/model-messages.ts';
import { readFileAsDataUrl } from '../../inspiration/attached-images.ts';
import { shrinkContentImages } from './shrink-images.ts';

const image = (media_type: string, data: string): ImageBlock => ({
  type: 'image',
  source: { type: 'base64', media_type, data },
});

async function picture(type: string, width: number, height: number): Promise<string> {
  const canvas = new OffscreenCanvas(width, height);
  const drawing = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
  drawing.fillRect(0, 0, width / 2, height);
  const dataUrl = await readFileAsDataUrl(await canvas.convertToBlob({ type }));
  // A block holds only what follows the comma of the data URL.
  return dataUrl.split(',')[1] as string;
}

async function sizeOf({ source }: ImageBlock) {
  const blob = await (await fetch(`data:${source.media_type};base64,${source.data}`)).blob();
  const { width, height } = await createImageBitmap(blob);
  return [source.media_type, width, height];
}

test('a picture that is too wide is drawn smaller, and the model is told', async () => {
  const wide = image('image/png', await picture('image/png', 9000, 900));
  const [shrunk, said] = (await shrinkContentImages([wide])) as [ImageBlock, unknown];
  // The longer edge sets the scale: 1568 / 9000 is about 0.174, and 900 times that is 156.8,
  // rounded to 157.
  expect(await sizeOf(shrunk)).toEqual(['image/webp', 1568, 157]);
  expect(said).toEqual({
    type: 'text',
    text: "[Image downscaled from 9000×900 to 1568×157px to fit the model's image limits.]",
  });
});

test('what fits goes out as it is, under its true name', async () => {
  const jpeg = await picture('image/jpeg', 40, 30);
  const text = { type: 'text' as const, text: 'Here it is.' };
  // The signature in the data decides the type, not the label. The data must be the same text, so
  // nothing was encoded again.
  expect(await shrinkContentImages([text, image('image/png', jpeg)])).toEqual([text, image('image/jpeg', jpeg)]);
});

const BITMAP = [
  ...[0x42, 0x4d, 58, 0, 0, 0, 0, 0, 0, 0, 54, 0, 0, 0, 40, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 24, 0],
  ...new Array(24).fill(0),
  ...[255, 0, 0, 0],
];
const ICON = '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 12"><path d="M0 0h9v9z"/></svg>';

// The drawing is twice as wide as high, so with its longer edge at 1024 the other is 512.
test.each([
  ['a BMP that calls itself a PNG', 'image/png', btoa(String.fromCharCode(...BITMAP)), [1, 1]],
  ['a drawing, large enough to be seen', 'image/svg+xml', btoa(ICON), [1024, 512]],
])('providers don’t take %s: it becomes a WebP', async (_, type, data, size) => {
  const [shrunk, ...rest] = (await shrinkContentImages([image(type, data)])) as [ImageBlock];
  // No notice follows: the codec already reports the drawing at 1024 by 512, so redrawing changes
  // no size.
  expect([await sizeOf(shrunk), rest]).toEqual([['image/webp', ...size], []]);
});

test('what can’t be read to its end is left out, and the model is told', async () => {
  const whole = await picture('image/png', 400, 300);
  // The second is a real picture cut off halfway: its beginning looks right, and only decoding
  // shows the damage.
  const damaged = [btoa('\x89PNG, or so it says'), whole.slice(0, (whole.length / 8) * 4), 'AAAA', '%'];
  const text = '[Image left out: it is damaged, or no picture at all.]';
  for (const data of damaged) {
    expect(await shrinkContentImages([image('image/png', data)])).toEqual([{ type: 'text', text }]);
  }
});
