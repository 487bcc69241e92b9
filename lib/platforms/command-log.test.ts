/*
 * Feeds raw command output in awkward chunks through `followOutput`, with a fake clock for its
 * progress timer, and compares everything that reaches the log.
 */
import { PassThrough } from 'node:stream';
import { finished } from 'node:stream/promises';
import { expect, test, vi } from 'vitest';
import { followOutput } from './command-log.ts';

test('a log gets whole plain lines, and now and then how far npm is', async () => {
  vi.useFakeTimers();
  const stream = new PassThrough();
  const log: string[] = [];
  followOutput(stream, (text) => log.push(text));
  const write = async (...chunks: (string | Buffer)[]) => {
    for (const chunk of chunks) {
      stream.write(chunk);
      await vi.advanceTimersByTimeAsync(1);
    }
  };
  // The "é" takes two bytes in UTF-8, and the cut after byte 3 falls between them.
  const [head, tail] = [Buffer.from('pré').subarray(0, 3), Buffer.from('pré').subarray(3)];

  await write(
    '\n> npx\nnpm warn Unknown user config "x". This will stop working.\n\u001b[32m◇\u001b[39m  one\ntwo',
    head,
    tail,
    '\r\nthree',
  );
  await write('\nnpm http fetch GET 200 https://r/a 1ms\nnpm http fetch GET 404 https://r/b 1ms\n');
  for (const attempt of [1, 1, 2])
    await write(`npm http fetch GET https://r/c attempt ${attempt} failed with ENOTFOUND\n`);
  // Several progress ticks pass, but only the first finds a new request: the 404 doesn't count.
  await vi.advanceTimersByTimeAsync(9000);
  await write('└  Done. Now run:\n\n  npm install\n', 'npm run dev');
  stream.end();
  await finished(stream);
  expect(log).toEqual([
    'one',
    'twopré',
    'three',
    'No answer from the package registry. Trying again …',
    '1 files fetched …',
  ]);
  // A timer left over here would mean that the closed stream didn't clear its interval.
  expect(vi.getTimerCount()).toBe(0);
  vi.useRealTimers();
});
