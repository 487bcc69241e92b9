import { expect, it } from 'vitest';
import { measuredPalettesSection, quantizePalette } from './measured-palettes.ts';

/** A PNG of upright stripes of equal width. */
async function striped(size: number, ...colors: string[]) {
  const canvas = document.createElement('canvas');
  canvas.width = canvas.height = size;
  const surface = canvas.getContext('2d') as CanvasRenderingContext2D;
  colors.forEach((color, index) => {
    surface.fillStyle = color;
    surface.fillRect((index * size) / colors.length, 0, size / colors.length, size);
  });
  return { media_type: 'image/png', data: canvas.toDataURL('image/png').split(',')[1] as string };
}

it('lists the dominant colours of every image that can be measured', async () => {
  const section = await measuredPalettesSection([
    await striped(100, 'transparent'),
    await striped(100, '#f00', '#00f'),
    { media_type: 'image/png', data: btoa('no picture') },
    await striped(1000, '#0a0b0c'),
  ]);
  expect(section.split('\n').slice(0, -1)).toEqual([
    '',
    '',
    'Measured color palettes (deterministic pixel quantization of the attached images, dominant first):',
    'Image 2: #0000ff (50%), #ff0000 (50%)',
    'Image 4: #0a0b0c (100%)',
  ]);
  expect(await measuredPalettesSection([await striped(100, 'transparent')])).toBe('');
});

it('cuts between colours, not through one', () => {
  const pixels = (...greys: number[]) => greys.flatMap((grey) => [grey, grey, grey, 255]);
  expect(quantizePalette(pixels(0, 0, 0, 9), 8)).toEqual([
    { hex: '#000000', share: 0.75 },
    { hex: '#090909', share: 0.25 },
  ]);
  expect(quantizePalette(pixels(0, 2, 100, 102), 2)).toEqual([
    { hex: '#010101', share: 0.5 },
    { hex: '#656565', share: 0.5 },
  ]);
  expect(quantizePalette(pixels(1, 2), 0)).toEqual([]);
});
