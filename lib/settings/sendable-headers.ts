import { validateHeaderValue } from 'node:http';

/** Fails with a sentence where `fetch` would repeat the whole value in its error, which may be a key. */
export function sendableHeaders(headers: Record<string, string>): Record<string, string> {
  for (const [name, value] of Object.entries(headers)) {
    try {
      validateHeaderValue(name, value);
    } catch {
      throw new Error(
        'The stored key holds a line break or another character that can’t be sent. Enter it again in Settings.',
      );
    }
  }
  return headers;
}
