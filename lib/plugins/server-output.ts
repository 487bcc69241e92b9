import type { Readable } from 'node:stream';
import { StringDecoder } from 'node:string_decoder';

/** Of a server's last words, for the sentence that says why it ended. */
const KEPT_CHARS = 2000;
/** A server that writes without end would keep the studio busy with its log. */
const LOGGED_CHARS_A_SECOND = 50_000;

/**
 * Logs a program's error output as it comes, without the secrets that it was given. Answers how to read the last of
 * it.
 */
export function followErrorOutput(stream: Readable, log: (text: string) => void, secrets: string[]): () => string {
  const decoder = new StringDecoder('utf8');
  let kept = '';
  let unfinished = '';
  let budget = { until: 0, left: 0 };

  const say = (text: string) => {
    const words = withoutSecrets(text, secrets).trimEnd();
    if (!words) return;
    kept = `${kept}${words}\n`.slice(-KEPT_CHARS);
    if (Date.now() > budget.until) budget = { until: Date.now() + 1000, left: LOGGED_CHARS_A_SECOND };
    if (budget.left <= 0) return;
    budget.left -= words.length;
    log(budget.left > 0 ? words : `${words.slice(0, LOGGED_CHARS_A_SECOND)}\n(more than can be logged)`);
  };
  stream.on('data', (chunk: Buffer) => {
    const text = unfinished + decoder.write(chunk);
    // Whole lines, so that no secret is cut in two; one without an end is not waited for.
    const end = text.length > KEPT_CHARS ? text.length : text.lastIndexOf('\n') + 1;
    unfinished = text.slice(end);
    say(text.slice(0, end));
  });
  stream.on('end', () => say(unfinished + decoder.end()));
  return () => kept.trim();
}

function withoutSecrets(text: string, secrets: string[]): string {
  return secrets.reduce((rest, secret) => rest.replaceAll(secret, '•••'), text);
}
