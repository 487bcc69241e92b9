/*
 * Starts real servers and checks which of them killPort ends. What decides is the CORVALEN_STUDIO
 * mark in a server's environment: only one whose studio no longer runs has to go, and the others
 * must be reported and still listen afterwards.
 */
import { spawn, spawnSync } from 'node:child_process';
import { createServer } from 'node:http';
import { expect, onTestFinished, test, vi } from 'vitest';
import { freePort, isListening } from '../../e2e/harness/ports.ts';
import { endChild } from '../process/children.ts';
import { startProcess } from '../process/run-process.ts';
import { killPort } from './port-reaping.ts';

/**
 * With -e there is no script path, so the first argument of its own, the port, is argv[1].
 */
const SERVER = 'require("http").createServer().listen(process.argv[1], "127.0.0.1")';
const listens = (port: number) => vi.waitFor(async () => expect(await isListening(port)).toBe(true));

/** A server that nobody who lives has started. */
async function leaveBehind(env: NodeJS.ProcessEnv): Promise<{ port: number; pid: number }> {
  const port = await freePort();
  // The shell puts the server in the background, prints its process id and ends, which leaves the
  // server without the parent that started it. The server's own output is thrown away, so the id
  // is all that arrives on the pipe.
  const script = `"$0" -e '${SERVER}' "$1" >/dev/null 2>&1 & echo $!`;
  const shell = spawn('sh', ['-c', script, process.execPath, String(port)], { env: { ...process.env, ...env } });
  const pid = await new Promise<number>((resolve) => shell.stdout.once('data', (text) => resolve(Number(text))));
  onTestFinished(() => {
    try {
      process.kill(pid, 'SIGKILL');
    } catch {
      // The test was about ending it.
    }
  });
  await listens(port);
  return { port, pid };
}

test('ends the server of a studio that is gone, and nobody else', async () => {
  // spawnSync returns after the process has ended, so this id belongs to a studio that no longer
  // runs.
  const gone = spawnSync('true').pid;
  const left = await leaveBehind({ CORVALEN_STUDIO: String(gone) });
  expect(await killPort(left.port)).toEqual([]);
  expect(await isListening(left.port)).toBe(false);

  // Without a mark the server counts as the user's own. The parent of the test process is still
  // running, so a mark with its id names a living studio.
  for (const env of [{}, { CORVALEN_STUDIO: String(process.ppid) }]) {
    const other = await leaveBehind(env);
    expect(await killPort(other.port)).toEqual([{ pid: other.pid, program: 'node' }]);
    expect(await isListening(other.port)).toBe(true);
  }
});

test('leaves what it started for something else', async () => {
  const own = await freePort();
  const server = createServer().listen(own, '127.0.0.1');
  onTestFinished(() => void server.close());
  expect(await killPort(own)).toEqual([{ pid: process.pid, program: 'node' }]);

  const port = await freePort();
  const child = startProcess(process.execPath, ['-e', SERVER, String(port)]);
  onTestFinished(() => endChild(child));
  await listens(port);
  expect(await killPort(port)).toMatchObject([{ pid: child.pid }]);
  expect(await isListening(port)).toBe(true);
});
