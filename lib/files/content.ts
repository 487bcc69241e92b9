import { isUtf8 } from 'node:buffer';

/** A file's text where it holds one, and its bytes where it doesn't: only texts have line ends, and can be joined. */
export type Content = string | Buffer;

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
