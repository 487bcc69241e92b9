import { ACCEPTED_IMAGE_TYPES, MAX_IMAGE_EDGE, type ModelImage } from '../../common/agent/model-images.ts';
import { showNotice } from '../workspace/notice.ts';

export interface AttachedImage extends Pick<ModelImage, 'isCanvas'> {
  dataUrl: string;
  name: string;
}

export const ATTACHMENT_MAX_BYTES = 1024 * 1024;
export const ATTACHMENT_WEBP_QUALITY = 0.9;

const SVG = 'image/svg+xml';
/** A drawing has no size of its own: large enough to be read. */
const SVG_EDGE = 1024;
/** No provider takes drawings, so they are sent as pictures. */
export const ATTACHABLE_IMAGE_TYPES: readonly string[] = [...ACCEPTED_IMAGE_TYPES, SVG];

export const isAcceptedImage = ({ type }: { type: string }): boolean => ATTACHABLE_IMAGE_TYPES.includes(type);

/** Opens the images that can be opened; the other files are named to the designer. */
export async function openAttachedImages(files: readonly File[]): Promise<AttachedImage[]> {
  const pictures = files.filter(isAcceptedImage);
  const read = await Promise.all(
    pictures.map(async (file) => ({ name: file.name, dataUrl: await shrinkAttachedImage(file).catch(() => null) })),
  );
  const strange = files.filter((file) => !pictures.includes(file)).map(({ name }) => name);
  const damaged = read.filter(({ dataUrl }) => dataUrl === null).map(({ name }) => name);
  const told = [
    strange.length > 0 && `${strange.join(', ')} can’t be used here. Save it as a JPEG or PNG picture and take that.`,
    damaged.length > 0 && `${damaged.join(', ')} can’t be opened. Save the picture again, or take another.`,
  ].filter(Boolean);
  if (told.length > 0) showNotice(told.join(' '), 'Not attached');
  return read.filter((image): image is AttachedImage => image.dataUrl !== null);
}

/**
 * The data URL to keep for a file: scaled to fit, or as it is when it fits. Fails for a damaged one, for which a
 * provider would refuse the whole request.
 */
export async function shrinkAttachedImage(file: File): Promise<string> {
  return readFileAsDataUrl((await shrink(file)) ?? file);
}

/** Null when the file is the best there is. */
async function shrink(file: File): Promise<Blob | null> {
  const bitmap = await (file.type === SVG ? drawSvg(file) : createImageBitmap(file));
  try {
    const { width, height } = bitmap;
    const longSide = Math.max(width, height);
    if (file.type !== SVG && longSide <= MAX_IMAGE_EDGE && file.size <= ATTACHMENT_MAX_BYTES) return null;
    const scale = Math.min(1, MAX_IMAGE_EDGE / longSide);
    const scaled = (length: number) => Math.max(1, Math.round(length * scale));
    const drawn = await drawWebp(bitmap, scaled(width), scaled(height), ATTACHMENT_WEBP_QUALITY);
    // A scaled one is kept whatever its size: providers refuse a file of too many pixels.
    return file.type !== SVG && scale === 1 && drawn.size >= file.size ? null : drawn;
  } finally {
    bitmap.close();
  }
}

async function drawSvg(file: File): Promise<ImageBitmap> {
  const image = new Image();
  image.src = await readFileAsDataUrl(file);
  await image.decode();
  const { naturalWidth, naturalHeight } = image;
  const scale = Math.max(1, SVG_EDGE / Math.max(naturalWidth, naturalHeight));
  const canvas = new OffscreenCanvas(Math.ceil(naturalWidth * scale), Math.ceil(naturalHeight * scale));
  canvas.getContext('2d')?.drawImage(image, 0, 0, canvas.width, canvas.height);
  return canvas.transferToImageBitmap();
}

/** The picture at another size; the quality lies between 0 and 1. */
export async function drawWebp(picture: ImageBitmap, width: number, height: number, quality: number): Promise<Blob> {
  const canvas = new OffscreenCanvas(width, height);
  const drawing = canvas.getContext('2d');
  if (!drawing) throw new Error('No 2D canvas context');
  drawing.drawImage(picture, 0, 0, width, height);
  return canvas.convertToBlob({ type: 'image/webp', quality });
}

export function readFileAsDataUrl(file: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });
}

/** The attachments as a model takes them, in the same order. */
export function attachmentsToImageBlocks(images: readonly Pick<AttachedImage, 'dataUrl' | 'isCanvas'>[]): ModelImage[] {
  return images.map(({ dataUrl, isCanvas }) => {
    const comma = dataUrl.indexOf(',');
    const [, type = 'image/png'] = /^data:(.*);base64$/.exec(dataUrl.slice(0, comma)) ?? [];
    return { media_type: type, data: dataUrl.slice(comma + 1), ...(isCanvas && { isCanvas }) };
  });
}
