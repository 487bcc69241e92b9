import type { ModelImage } from '../../../common/agent/model-images.ts';
import { rgbToHex } from '../../../common/tokens/token-notation.ts';

export interface PaletteColor {
  /** "#rrggbb" in lower case. */
  hex: string;
  /** The share of the sampled pixels, from 0 to 1. */
  share: number;
}

type Pixel = [red: number, green: number, blue: number];

const PALETTE_SIZE = 8;
const PALETTE_SAMPLE_BUDGET = 10_000;
const PALETTE_ALPHA_THRESHOLD = 128;
/** Large enough that the edge of an area, a row of mixed pixels, is little of the picture. */
const LONGEST_SIDE = 512;
const CHANNELS = [0, 1, 2] as const;
/** The levels of a channel that fall into one of the cells in which pixels are counted. */
const CELL_LEVELS = 16;
/** Rarer than that are the edges between colours. */
const LEAST_SHARE = 0.005;

/** The images' dominant colours as text for the model, which then needn't guess them. Empty without any. */
export async function measuredPalettesSection(images: readonly ModelImage[]): Promise<string> {
  const lines = [];
  for (const [index, { media_type, data }] of images.entries()) {
    const palette = await measureImagePalette(media_type, data).catch(() => []);
    const entries = palette.map(({ hex, share }) => `${hex} (${Math.round(share * 100)}%)`);
    if (entries.length > 0) lines.push(`Image ${index + 1}: ${entries.join(', ')}`);
  }
  if (lines.length === 0) return '';
  return `\n\n${[
    'Measured color palettes (deterministic pixel quantization of the attached images, dominant first):',
    ...lines,
    'Treat these hex values as ground truth for the dominant colors and build the primitive color scales from them. Use the images themselves for mood, typography, spacing and shape.',
  ].join('\n')}`;
}

/** Fails when the image cannot be decoded. */
export async function measureImagePalette(
  mediaType: string,
  data: string,
  maxColors = PALETTE_SIZE,
): Promise<PaletteColor[]> {
  const bytes = Uint8Array.from(atob(data), (character) => character.charCodeAt(0));
  const image = await createImageBitmap(new Blob([bytes], { type: mediaType }));
  try {
    const scale = Math.min(1, LONGEST_SIDE / Math.max(image.width, image.height));
    const width = Math.max(1, Math.round(image.width * scale));
    const height = Math.max(1, Math.round(image.height * scale));
    const surface = new OffscreenCanvas(width, height).getContext('2d');
    if (!surface) return [];
    // Smoothed, the edges would be mixed from both sides.
    surface.imageSmoothingEnabled = false;
    surface.drawImage(image, 0, 0, width, height);
    return quantizePalette(surface.getImageData(0, 0, width, height).data, maxColors);
  } finally {
    image.close();
  }
}

/**
 * The most frequent colours of RGBA pixels, the largest share first. A flat colour comes out of a lossy file as a cloud
 * of near ones, and the edges between two as a little of everything: neither is a colour of its own.
 */
export function quantizePalette(pixels: ArrayLike<number>, maxColors = PALETTE_SIZE): PaletteColor[] {
  const samples = samplePixels(pixels);
  const cells = [...Map.groupBy(samples, cellOf).values()].sort((a, b) => b.length - a.length);
  const colors: { color: Pixel; samples: Pixel[] }[] = [];
  for (const cell of cells) {
    const color = middleOf(cell);
    const near = colors.find((one) => CHANNELS.every((channel) => isNear(one.color[channel], color[channel])));
    if (near) near.samples.push(...cell);
    else colors.push({ color, samples: [...cell] });
  }
  return colors
    .map((one) => ({ hex: rgbToHex(middleOf(one.samples)), share: one.samples.length / samples.length }))
    .filter(({ share }) => share >= LEAST_SHARE)
    .sort((a, b) => b.share - a.share)
    .slice(0, maxColors);
}

const cellOf = (pixel: Pixel) => CHANNELS.map((channel) => Math.floor(pixel[channel] / CELL_LEVELS)).join();

/** A flat colour may lie where two cells meet. */
const isNear = (one: number, other: number) => Math.abs(one - other) < CELL_LEVELS;

/** By channel, so that what a lossy file adds on either side doesn't count. */
function middleOf(pixels: Pixel[]): Pixel {
  const middle = Math.floor(pixels.length / 2);
  return CHANNELS.map((channel) => pixels.map((pixel) => pixel[channel]).sort((a, b) => a - b)[middle]) as Pixel;
}

function samplePixels(pixels: ArrayLike<number>): Pixel[] {
  const count = Math.floor(pixels.length / 4);
  const step = Math.max(1, Math.floor(count / PALETTE_SAMPLE_BUDGET));
  const samples: Pixel[] = [];
  for (let at = 0; at < count * 4; at += step * 4) {
    const byte = (offset: number) => pixels[at + offset] as number;
    if (byte(3) >= PALETTE_ALPHA_THRESHOLD) samples.push([byte(0), byte(1), byte(2)]);
  }
  return samples;
}
