import { drawWebp, readFileAsDataUrl } from '../../inspiration/attached-images.ts';

/** Decodes an image and draws it again at other sizes. */
export interface ImageCodec {
  /** Fails for what can't be decoded. */
  decode(data: string, mediaType: string): Promise<DecodedImage>;
}

export interface DecodedImage {
  width: number;
  height: number;
  /** The image at that size as a WebP in base 64. The quality lies between 0 and 1. */
  encode(width: number, height: number, quality: number): Promise<string>;
  close(): void;
}

/** A vector drawing has no pixels of its own, and its declared size is often that of an icon. */
const DRAWING_EDGE = 1024;

/** Null where the page can't decode images or draw out of sight. */
export function createBrowserImageCodec(): ImageCodec | null {
  if (typeof createImageBitmap !== 'function' || typeof OffscreenCanvas !== 'function') return null;
  return {
    async decode(data, mediaType) {
      const address = `data:${mediaType};base64,${data}`;
      const bitmap =
        mediaType === 'image/svg+xml'
          ? await drawingOf(address)
          : await createImageBitmap(await (await fetch(address)).blob());
      return {
        width: bitmap.width,
        height: bitmap.height,
        encode: async (width, height, quality) => {
          const dataUrl = await readFileAsDataUrl(await drawWebp(bitmap, width, height, quality));
          return dataUrl.slice(dataUrl.indexOf(',') + 1);
        },
        close: () => bitmap.close(),
      };
    },
  };
}

/** Only an image element reads SVG. It runs no script of it and loads nothing for it. */
async function drawingOf(address: string): Promise<ImageBitmap> {
  const image = new Image();
  image.src = address;
  await image.decode();
  const scale = DRAWING_EDGE / Math.max(image.naturalWidth, image.naturalHeight);
  return createImageBitmap(image, {
    resizeWidth: Math.max(1, Math.round(image.naturalWidth * scale)),
    resizeHeight: Math.max(1, Math.round(image.naturalHeight * scale)),
  });
}
