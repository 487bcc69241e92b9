/*
 * Draws pictures on a canvas and checks which colours are measured in them, so it needs a browser
 * that can encode and decode images. The stripes test the text for the model, bare pixel arrays
 * test the counting alone, and the brand sheet takes the way of a real attachment: JPEG,
 * shrinking, image block, measuring.
 */
import { expect, it } from 'vitest';
import { attachmentsToImageBlocks, shrinkAttachedImage } from '../../inspiration/attached-images.ts';
import { measuredPalettesSection, measureImagePalette, quantizePalette } from './measured-palettes.ts';

/** A PNG of upright stripes of equal width. */
async function striped(size: number, ...colors: string[]) {
  const canvas = document.createElement('canvas');
  canvas.width = canvas.height = size;
  const surface = canvas.getContext('2d') as CanvasRenderingContext2D;
  colors.forEach((color, index) => {
    surface.fillStyle = color;
    // With 'transparent' nothing is painted, so the alpha of the pixels stays 0 and none is
    // sampled.
    surface.fillRect((index * size) / colors.length, 0, size / colors.length, size);
  });
  // Only the base64 behind the comma is kept, because `atob` would reject the prefix of a data
  // URL.
  return { media_type: 'image/png', data: canvas.toDataURL('image/png').split(',')[1] as string };
}

// Images 1 and 3 yield no line, one without a visible pixel and one that can't be decoded, yet the
// others keep their own numbers.
it('lists the dominant colours of every image that can be measured', async () => {
  const section = await measuredPalettesSection([
    await striped(100, 'transparent'),
    await striped(100, '#f00', '#00f'),
    { media_type: 'image/png', data: btoa('no picture') },
    await striped(1000, '#0a0b0c'),
  ]);
  // The two line breaks at the start give two empty strings; the cut last line is the advice to
  // the model.
  expect(section.split('\n').slice(0, -1)).toEqual([
    '',
    '',
    'Measured color palettes (deterministic pixel quantization of the attached images, dominant first):',
    'Image 2: #ff0000 (50%), #0000ff (50%)',
    'Image 4: #0a0b0c (100%)',
  ]);
  expect(await measuredPalettesSection([await striped(100, 'transparent')])).toBe('');
});

it('counts the shades of one colour as one', () => {
  const pixels = (...greys: number[]) => greys.flatMap((grey) => [grey, grey, grey, 255]);
  // Two of them lie on either side of a cell's end.
  expect(quantizePalette(pixels(15, 15, 16, 200))).toEqual([
    { hex: '#0f0f0f', share: 0.75 },
    { hex: '#c8c8c8', share: 0.25 },
  ]);
  // Shares are taken before the list is cut, so the one colour left has 2/3 and not 1.
  expect(quantizePalette(pixels(1, 100, 100), 1)).toEqual([{ hex: '#646464', share: 2 / 3 }]);
  expect(quantizePalette(pixels(1, 2), 0)).toEqual([]);
});

it.each([1000, 3000])('names the colours of a brand sheet of %i pixels, and no others', async (width) => {
  const colors = ['#ffffff', '#0f172a', '#2563eb', '#f59e0b', '#e2e8f0'];
  const canvas = document.createElement('canvas');
  [canvas.width, canvas.height] = [width, width / 2];
  const surface = canvas.getContext('2d') as CanvasRenderingContext2D;
  surface.scale(width / 1000, width / 1000);
  colors.forEach((color, index) => {
    surface.fillStyle = color;
    // The first colour fills the whole sheet, the others are bars upon it. The smallest covers 600
    // × 70 of 1000 × 500 units, or 8.4%.
    surface.fillRect(0, index === 0 ? 0 : index * 90 + 50, 1000 - index * 100, index === 0 ? 500 : 70);
    surface.fillStyle = '#0f172a';
    surface.font = '20px sans-serif';
    surface.fillText('A colour and what it is for', 700, index * 90 + 40);
  });
  const jpeg = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/jpeg', 0.8));
  const dataUrl = await shrinkAttachedImage(new File([jpeg as Blob], 'brand.jpg', { type: 'image/jpeg' }));
  const [image] = attachmentsToImageBlocks([{ dataUrl }]);
  const palette = await measureImagePalette(image?.media_type ?? '', image?.data ?? '');
  const channels = (hex: string) => [1, 3, 5].map((at) => Number.parseInt(hex.slice(at, at + 2), 16));
  const isSame = (one: string, other: string) =>
    channels(one).every((level, index) => Math.abs(level - (channels(other)[index] ?? 0)) <= 3);
  // A colour that matches none keeps its hex, so a failure shows which one was too many.
  const named = palette.map(({ hex }) => colors.find((color) => isSame(color, hex)) ?? hex);
  expect(named.sort()).toEqual([...colors].sort());
});
