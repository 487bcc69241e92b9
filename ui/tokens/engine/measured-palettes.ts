import type { ModelImage } from '../../../common/agent/model-images.ts';
import { rgbToHex } from '../values/value-notation.ts';

export interface PaletteColor {
  /** "#rrggbb" in lower case. */
  hex: string;
  /** Of the sampled pixels, from 0 to 1. */
  share: number;
}

type Pixel = [red: number, green: number, blue: number];

const PALETTE_SIZE = 8;
const PALETTE_SAMPLE_BUDGET = 10_000;
const PALETTE_ALPHA_THRESHOLD = 128;
const LONGEST_SIDE = 128;
const CHANNELS = [0, 1, 2] as const;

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
    surface.drawImage(image, 0, 0, width, height);
    return quantizePalette(surface.getImageData(0, 0, width, height).data, maxColors);
  } finally {
    image.close();
  }
}

/** The dominant colours of RGBA pixels by median cut, the largest share first. */
export function quantizePalette(pixels: ArrayLike<number>, maxColors = PALETTE_SIZE): PaletteColor[] {
  const samples = samplePixels(pixels);
  if (samples.length === 0 || maxColors < 1) return [];
  const shares = new Map<string, number>();
  for (const box of cutIntoBoxes(samples, maxColors)) {
    const hex = rgbToHex(CHANNELS.map((channel) => box.reduce((sum, pixel) => sum + pixel[channel], 0) / box.length));
    shares.set(hex, (shares.get(hex) ?? 0) + box.length / samples.length);
  }
  return [...shares].map(([hex, share]) => ({ hex, share })).sort((a, b) => b.share - a.share);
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

/** Cuts the box with the widest channel until there are enough, or none can be cut. */
function cutIntoBoxes(samples: Pixel[], maxBoxes: number): Pixel[][] {
  const boxes = [samples];
  while (boxes.length < maxBoxes) {
    const widths = boxes.map((box) => widestChannel(box).range);
    const widest = widths.indexOf(Math.max(...widths));
    if (widths[widest] === 0) break;
    boxes.splice(widest, 1, ...cut(boxes[widest] as Pixel[]));
  }
  return boxes;
}

/** Cuts between two different values, as near to the middle as there are any. */
function cut(box: Pixel[]): [Pixel[], Pixel[]] {
  const { channel } = widestChannel(box);
  const sorted = box.toSorted((a, b) => a[channel] - b[channel]);
  const middle = Math.floor(sorted.length / 2);
  const edges = [...sorted.keys()].filter((at) => at > 0 && sorted[at]?.[channel] !== sorted[at - 1]?.[channel]);
  const at = edges.reduce((best, next) => (Math.abs(next - middle) < Math.abs(best - middle) ? next : best));
  return [sorted.slice(0, at), sorted.slice(at)];
}

/** Red before green before blue when they are equally wide. */
function widestChannel(box: Pixel[]): { channel: (typeof CHANNELS)[number]; range: number } {
  return CHANNELS.map((channel) => {
    const values = box.map((pixel) => pixel[channel]);
    return { channel, range: Math.max(...values) - Math.min(...values) };
  }).reduce((widest, next) => (next.range > widest.range ? next : widest));
}
