import type { ImageMediaType } from '../project/project-files.ts';

const SIGNATURES: [ImageMediaType, RegExp][] = [
  ['image/png', /^\x89PNG\r\n.\n/s],
  ['image/jpeg', /^\xff\xd8\xff/],
  ['image/gif', /^GIF8[79]a/],
  ['image/webp', /^RIFF.{4}WEBP/s],
  ['image/svg+xml', /^(\xef\xbb\xbf)?\s*(<svg|<\?xml.*<svg)/is],
];

/** By the first bytes, since servers and file names label images wrongly. */
export function imageTypeOf(data: Uint8Array): ImageMediaType | null {
  const head = String.fromCharCode(...data.subarray(0, 512));
  return SIGNATURES.find(([, signature]) => signature.test(head))?.[0] ?? null;
}
