/*
 * Asks portHolder about a free port, one that the test's own process holds and one that a child
 * process holds.
 */
import { createServer } from 'node:http';
import { expect, onTestFinished, test, vi } from 'vitest';
import { freePort, isListening } from '../../e2e/harness/ports.ts';
import { endChild } from '../process/children.ts';
import { startProcess } from '../process/run-process.ts';
import { portHolder } from './port-holder.ts';

test('names who listens on a port, and leaves it', async () => {
  const own = await freePort();
  expect(await portHolder(own)).toBeNull();
  const server = createServer().listen(own, '127.0.0.1');
  onTestFinished(() => void server.close());
  // The server runs inside the test, so the holder is the test's own process.
  expect(await portHolder(own)).toEqual({ pid: process.pid, program: 'node' });

  const port = await freePort();
  const script = `require("http").createServer().listen(${port}, "127.0.0.1")`;
  const child = startProcess(process.execPath, ['-e', script]);
  onTestFinished(() => endChild(child));
  // The child opens its port some time after it was started; asked too early, portHolder would
  // answer null.
  await vi.waitFor(async () => expect(await isListening(port)).toBe(true));
  expect(await portHolder(port)).toEqual({ pid: child.pid, program: 'node' });
  expect(await isListening(port)).toBe(true);
});
