import type { Readable } from 'node:stream';
import { stripVTControlCharacters } from 'node:util';

/** Between two lines that only say how far npm is. */
const PROGRESS_MS = 2000;

/**
 * Banners, hints for a person at a terminal, and what npm thinks of the user's own settings. A line of the job itself
 * begins with ">" as well.
 */
const NOISE = /^(> |Scaffolding project in |npm (http|notice|warn install-scripts|warn Unknown \w+ config)\b)/;
/** From here on a scaffolder tells what to type next, which the job does by itself. */
const FAREWELL = /^Done\. Now run:/;
/** npm asks again after up to a minute, twice. */
const NO_ANSWER = /^npm http fetch .* attempt 1 failed with /;

/**
 * Hands on what a command writes as whole, plain lines, several at a time when they come together. npm is silent
 * while it works, so its requests (it names them at its log level "http") become a line on its progress now and then.
 */
export function followOutput(stream: Readable, write: (text: string) => void): void {
  let rest = '';
  let hasEnded = false;
  let requests = 0;
  let reported = 0;
  let hasWaited = false;
  const progress = setInterval(() => {
    if (requests > reported) write(`${requests} files fetched …`);
    reported = requests;
  }, PROGRESS_MS);

  const take = (text: string) => {
    const lines = stripVTControlCharacters(text)
      .split(/\r?\n|\r/)
      .map((line) => line.replace(/^[│◇└●▲■] */, ''));
    const farewell = lines.findIndex((line) => FAREWELL.test(line));
    const told = hasEnded ? [] : lines.slice(0, farewell === -1 ? undefined : farewell);
    hasEnded ||= farewell !== -1;
    const message = told.filter((line) => !NOISE.test(line)).join('\n');
    if (message.trim()) write(message.replace(/^\n+/, '').trimEnd());

    if (!hasWaited && lines.some((line) => NO_ANSWER.test(line))) {
      hasWaited = true;
      write('No answer from the package registry. Trying again …');
    }
    requests += lines.filter((line) => line.startsWith('npm http fetch GET 200')).length;
  };
  stream.setEncoding('utf8');
  stream.on('data', (chunk: string) => {
    const end = chunk.lastIndexOf('\n') + 1;
    if (end > 0) take(rest + chunk.slice(0, end));
    rest = end > 0 ? chunk.slice(end) : rest + chunk;
  });
  stream.on('end', () => {
    if (rest) take(rest);
  });
  stream.on('close', () => clearInterval(progress));
}
