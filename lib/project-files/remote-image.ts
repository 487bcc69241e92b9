import type { ImageMediaType } from '../../common/project/project-files.ts';
import { imageTypeOf } from '../../common/values/image-types.ts';
import { readUpTo } from '../files/limited-body.ts';

const MEBIBYTE = 1024 * 1024;
const MAX_BYTES = 10 * MEBIBYTE;
const TIMEOUT_MS = 20_000;

/** Some image hosts refuse what doesn't look like a browser. */
const HEADERS = {
  'User-Agent':
    'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/126.0 Safari/537.36',
  Accept: 'image/*,*/*;q=0.8',
};

export interface RemoteImage {
  mediaType: ImageMediaType;
  data: Buffer;
}

/** The redirects that are followed one after the other. */
const MOST_HOPS = 10;

interface ImageClient {
  fetch: typeof fetch;
  /** Fails for an address that must not be asked. Hears of every one on the way, redirects included. */
  allow?(address: URL): Promise<void>;
  signal?: AbortSignal | undefined;
}

export async function fetchRemoteImage(url: string, { fetch, allow, signal }: ImageClient): Promise<RemoteImage> {
  let address = URL.parse(url);
  if (!address) throw new Error(`Not a valid URL: ${url}`);
  for (let hop = 0; hop <= MOST_HOPS; hop++) {
    if (address.protocol !== 'http:' && address.protocol !== 'https:') {
      throw new Error(`Only http(s) URLs are supported, got ${address.protocol}//`);
    }
    // Without a time limit: somebody may be asked.
    await allow?.(address);
    const exchange = new AbortController();
    try {
      const response = await fetch(address.href, {
        headers: HEADERS,
        redirect: 'manual',
        signal: AbortSignal.any([exchange.signal, AbortSignal.timeout(TIMEOUT_MS), ...(signal ? [signal] : [])]),
      });
      const next = [301, 302, 303, 307, 308].includes(response.status) && response.headers.get('location');
      if (!next) return await readImage(response, url);
      address = new URL(next, address);
    } finally {
      // An answer that is refused before its end would hold its connection.
      exchange.abort();
    }
  }
  throw new Error(`${url} only leads from one address to the next.`);
}

async function readImage(response: Response, url: string): Promise<RemoteImage> {
  if (!response.ok) throw new Error(`The server responded ${response.status} for ${url}`);
  const declared = Number(response.headers.get('content-length'));
  if (declared > MAX_BYTES) throw tooLarge(declared);

  const data = await readUpTo(MAX_BYTES, response);
  // The rest may never end, so nobody knows its size.
  if (data === null) throw new Error('The image is larger than the 10MB limit.');
  if (data.length === 0) throw new Error('The server returned an empty response.');
  const mediaType = imageTypeOf(data);
  if (!mediaType) {
    const contentType = response.headers.get('content-type') ?? 'unknown';
    throw new Error(
      `The URL did not return a recognisable image (content-type: ${contentType}). Supported: PNG, JPEG, GIF, WebP, SVG.`,
    );
  }
  return { mediaType, data };
}

function tooLarge(bytes: number): Error {
  return new Error(`The image is ${Math.round(bytes / MEBIBYTE)}MB — larger than the 10MB limit.`);
}

const EXTENSIONS: Record<string, string> = {
  'image/png': '.png',
  'image/jpeg': '.jpg',
  'image/gif': '.gif',
  'image/webp': '.webp',
  'image/svg+xml': '.svg',
} satisfies Record<ImageMediaType, string>;

export function extensionForMediaType(mediaType: string): string {
  return EXTENSIONS[mediaType] ?? '';
}
