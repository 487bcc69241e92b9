import type { Readable } from 'node:stream';

/** As much of a program's last words is kept as the sentence takes that says why it ended. */
const KEPT_BYTES = 4000;
/** Logging costs the studio more than writing costs the program, which may write without end. */
const LOGGED_BYTES_A_SECOND = 50_000;
const NEWLINE = 10;
const NOTHING = Buffer.alloc(0);

export function withoutSecrets(text: string, secrets: readonly string[]): string {
  return secrets.reduce((shown, secret) => shown.replaceAll(secret, '•••'), text);
}

/**
 * Logs a program's error output as it comes, without the secrets that it was given. Answers how to read the last of
 * it.
 */
export function followErrorOutput(stream: Readable, log: (text: string) => void, secrets: string[]): () => string {
  const readable = (bytes: Buffer) => withoutSecrets(bytes.toString(), secrets).trimEnd();
  const say = (bytes: Buffer) => {
    const text = readable(bytes);
    if (text) log(text);
  };
  let kept = NOTHING;
  /** A line without its end yet: logged whole, it holds no half of a secret. */
  let begun = NOTHING;
  let second = 0;
  let left = 0;
  /** Some was left out, up to the middle of a line. */
  let isCut = false;

  stream.on('data', (chunk: Buffer) => {
    kept = Buffer.concat([kept, chunk.subarray(-KEPT_BYTES)]).subarray(-KEPT_BYTES);
    const now = Math.floor(Date.now() / 1000);
    if (now !== second) [second, left] = [now, LOGGED_BYTES_A_SECOND];
    if (left <= 0) return;
    left -= chunk.length;
    const output = Buffer.concat([begun, isCut ? chunk.subarray(chunk.indexOf(NEWLINE) + 1) : chunk]);
    const end = output.lastIndexOf(NEWLINE) + 1;
    say(output.subarray(0, end));
    isCut = left <= 0;
    begun = isCut ? NOTHING : output.subarray(end);
    if (isCut) log('(writes more than can be logged)');
  });
  stream.on('end', () => say(begun));
  // What was cut off at its front may be half a secret.
  return () => readable(kept.length < KEPT_BYTES ? kept : kept.subarray(kept.indexOf(NEWLINE) + 1)).trim();
}
