import { ACCEPTED_IMAGE_TYPES, MAX_IMAGE_EDGE, type ModelImage } from '../../../common/agent/model-images.ts';
import type { ImageBlock, TextBlock, ToolResultBlock } from '../../../common/agent/model-messages.ts';
import { imageTypeOf } from '../../../common/values/image-types.ts';
import { createBrowserImageCodec, type DecodedImage, type ImageCodec } from './image-codec.ts';

interface Size {
  width: number;
  height: number;
}

export interface ShrunkImage extends ModelImage {
  /** Only when the image has other pixels than before. */
  resized?: { from: Size; to: Size };
}

/** The length of the base-64 text. Providers take 5 MB an image, and a run sends several with every question. */
const MODEL_IMAGE_MAX_CHARS = 1.5 * 1024 * 1024;
/** For an image that this page can't look into. */
const UNDECODED_IMAGE_MAX_CHARS = 3 * 1024 * 1024;
const WEBP_QUALITY_STEPS = [0.9, 0.75, 0.6];
const SHRINK_REDUCTIONS = 4;
const SHRINK_SCALE_STEP = 0.7;
/** Enough for every signature. */
const HEAD_CHARS = 684;

/** What a tool answered, its images within the limits of the providers. What had to change is said beside it. */
export async function shrinkContentImages(
  content: ToolResultBlock['content'],
  codec?: ImageCodec | null,
): Promise<ToolResultBlock['content']> {
  if (typeof content === 'string' || !content.some(({ type }) => type === 'image')) return content;
  const blocks = [];
  // One after another: a decoded screenshot takes many times its file's room.
  for (const block of content) blocks.push(...(block.type === 'image' ? await shrinkBlock(block, codec) : [block]));
  return blocks;
}

async function shrinkBlock({ source }: ImageBlock, codec?: ImageCodec | null): Promise<(TextBlock | ImageBlock)[]> {
  const shrunk = await shrinkImageForModel(source, codec);
  if (shrunk === 'damaged') return [notice('Image left out: it is damaged, or no picture at all.')];
  if (!shrunk) {
    const size = ((source.data.length * 0.75) / 1024 / 1024).toFixed(1);
    return [
      notice(
        `Image omitted: at ${size} MB it is too large to send to the model and could not be shrunk. Capture a smaller area instead.`,
      ),
    ];
  }
  const { media_type, data, resized } = shrunk;
  const image: ImageBlock = { type: 'image', source: { type: 'base64', media_type, data } };
  if (!resized) return [image];
  const [from, to] = [resized.from, resized.to].map(({ width, height }) => `${width}×${height}`);
  return [image, notice(`Image downscaled from ${from} to ${to}px to fit the model's image limits.`)];
}

const notice = (text: string): TextBlock => ({ type: 'text', text: `[${text}]` });

/** Null when the image can't be sent. A single one that it can't read makes a provider refuse the whole conversation. */
export async function shrinkImageForModel(
  { media_type, data }: ModelImage,
  codec: ImageCodec | null = createBrowserImageCodec(),
): Promise<ShrunkImage | 'damaged' | null> {
  // The label counts only where nothing else can be known.
  const type = signatureOf(data) ?? (codec ? null : media_type);
  const unchanged = type && ACCEPTED_IMAGE_TYPES.includes(type) ? { media_type: type, data } : null;
  if (!codec) return data.length <= UNDECODED_IMAGE_MAX_CHARS ? unchanged : null;
  const decoded = await codec.decode(data, type ?? media_type).catch(() => null);
  if (!decoded) return 'damaged';
  try {
    const fits = Math.max(decoded.width, decoded.height) <= MAX_IMAGE_EDGE && data.length <= MODEL_IMAGE_MAX_CHARS;
    return (fits && unchanged) || (await redrawn(decoded));
  } finally {
    decoded.close();
  }
}

function signatureOf(data: string): string | null {
  try {
    return imageTypeOf(Uint8Array.from(atob(data.slice(0, HEAD_CHARS)), (character) => character.charCodeAt(0)));
  } catch {
    return null;
  }
}

/** The largest and best WebP that fits. */
async function redrawn(image: DecodedImage): Promise<ShrunkImage | null> {
  const from = { width: image.width, height: image.height };
  let scale = Math.min(1, MAX_IMAGE_EDGE / Math.max(from.width, from.height, 1));
  for (let size = 0; size <= SHRINK_REDUCTIONS; size += 1, scale *= SHRINK_SCALE_STEP) {
    const to = { width: scaled(from.width, scale), height: scaled(from.height, scale) };
    for (const quality of WEBP_QUALITY_STEPS) {
      const data = await image.encode(to.width, to.height, quality);
      if (data.length > MODEL_IMAGE_MAX_CHARS) continue;
      const isResized = to.width !== from.width || to.height !== from.height;
      return { media_type: 'image/webp', data, ...(isResized && { resized: { from, to } }) };
    }
  }
  return null;
}

const scaled = (length: number, scale: number) => Math.max(1, Math.round(length * scale));
