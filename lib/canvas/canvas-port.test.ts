/*
 * Checks the choice of a canvas port against made-up lists of taken ports, and the probe behind it
 * against a real socket.
 */
import { once } from 'node:events';
import { createServer } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { freePort } from '../../e2e/harness/ports.ts';
import { chooseCanvasPort, isPortFree } from './canvas-port.ts';

const pinned = 'is already in use by another program.';

// The last column is a port, or the message of the failure. A text that is no URL, or one with
// port 0, falls back to the search from 6010.
test.each<[string | undefined, number[], number | string]>([
  [undefined, [], 6010],
  [undefined, [6010, 6011], 6012],
  [
    undefined,
    Array.from({ length: 40 }, (_, index) => 6010 + index),
    'No free port for the canvas between 6010 and 6049.',
  ],
  [' http://localhost:7000/canvas ', [], 7000],
  ['http://localhost:7000', [7000], `Port 7000 (canvas.baseUrl in platform.yml) ${pinned}`],
  ['https://canvas.test', [443], `Port 443 (canvas.baseUrl in platform.yml) ${pinned}`],
  ['canvas', [6010], 6011],
  ['http://localhost:0', [], 6010],
])('with canvas.baseUrl %s and %j taken', async (baseUrl, taken, expected) => {
  const chosen = chooseCanvasPort({ canvas: { baseUrl } }, async (port) => !taken.includes(port));
  expect(await chosen.catch((error: Error) => error.message)).toBe(expected);
});

test.each(['127.0.0.1', '::1'])('a port that is taken on %s alone is not free', async (host) => {
  const port = await freePort();
  expect(await isPortFree(port)).toBe(true);
  const server = createServer().listen(port, host);
  onTestFinished(() => void server.close());
  // Listening starts asynchronously, so without this wait the second probe could still find the
  // port free.
  await once(server, 'listening');
  expect(await isPortFree(port)).toBe(false);
});
