import { isUtf8 } from 'node:buffer';
import { createHash } from 'node:crypto';
import type { FileContent, UnitContents } from '../../common/sync/components.ts';
import { imageTypeOf } from '../../common/values/image-types.ts';

/** A file's text where it holds one, and its bytes where it doesn't: only texts have line ends, and can be joined. */
export type Content = string | Buffer;

/** The name of a content wherever the cloud or this disk compares two. */
export function blobSha(content: string | Uint8Array): string {
  return createHash('sha256').update(content).digest('hex');
}

export function isBlobSha(value: unknown): value is string {
  return typeof value === 'string' && /^[\da-f]{64}$/.test(value);
}

export function contentFrom(bytes: Buffer): Content {
  return isText(bytes) ? bytes.toString('utf8') : bytes;
}

/** Leaves out what holds no text. */
export function textsOf(files: Readonly<Record<string, Content>>): Record<string, string> {
  return Object.fromEntries(
    Object.entries(files).filter((entry): entry is [string, string] => typeof entry[1] === 'string'),
  );
}

export function isText(bytes: Uint8Array): boolean {
  return !bytes.includes(0) && isUtf8(bytes);
}

/** What remains of bytes once somebody has read them as a text and written that, by its name. */
export function remainderSha(bytes: Buffer): string {
  return blobSha(bytes.toString('utf8'));
}

/** Whether a content is such a remainder: only there do both a character stand in that no text has, and a lost one. */
export function isRemainder(content: Content): boolean {
  if (typeof content !== 'string' && !isUtf8(content)) return false;
  const text = String(content);
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these tell.
  return text.includes('\ufffd') && /[\0-\x08\x0e-\x1f]/.test(text);
}

/** For the screens, which have no bytes. */
export function toAddress(content: Content): FileContent {
  if (typeof content === 'string') return content;
  const type = imageTypeOf(content) ?? 'application/octet-stream';
  return { address: `data:${type};base64,${content.toString('base64')}` };
}

export function toAddresses(files: Readonly<Record<string, Content>>): UnitContents {
  return Object.fromEntries(Object.entries(files).map(([key, content]) => [key, toAddress(content)]));
}

export function fromAddress(content: FileContent): Content {
  if (typeof content === 'string') return content;
  return Buffer.from(content.address.slice(content.address.indexOf(',') + 1), 'base64');
}
