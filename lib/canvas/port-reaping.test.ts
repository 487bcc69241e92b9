import { spawn } from 'node:child_process';
import { copyFile, link, mkdtemp, rm } from 'node:fs/promises';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { freePort, isListening } from '../../e2e/harness/ports.ts';
import { endChild } from '../process/children.ts';
import { startProcess } from '../process/run-process.ts';
import { execNode } from '../process/spawn-utils.ts';
import { killPort } from './port-reaping.ts';

const SERVER = 'require("http").createServer().listen(process.argv[1], "127.0.0.1")';
const listens = (port: number) => vi.waitFor(async () => expect(await isListening(port)).toBe(true), { timeout: 5000 });

/** A server that nobody who lives has started, as a crash leaves it. */
async function leaveBehind(program: string): Promise<number> {
  const port = await freePort();
  const shell = spawn('sh', ['-c', `"$0" -e '${SERVER}' "$1" >/dev/null 2>&1 & echo $!`, program, String(port)]);
  shell.stdout.once('data', (pid) => {
    onTestFinished(() => {
      try {
        process.kill(Number(pid), 'SIGKILL');
      } catch {
        // The test was about ending it.
      }
    });
  });
  await listens(port);
  return port;
}

test('ends a Node server that an earlier session left, and no other program', async () => {
  const left = await leaveBehind(process.execPath);
  expect(await killPort(left)).toEqual([]);
  expect(await isListening(left)).toBe(false);

  const folder = await mkdtemp(join(tmpdir(), 'corvalen-program-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const program = join(folder, 'database');
  await link(process.execPath, program).catch(() => copyFile(process.execPath, program));
  const other = await leaveBehind(program);
  expect(await killPort(other)).toMatchObject([{ program: 'database' }]);
  expect(await isListening(other)).toBe(true);
});

test('ends neither this process, nor what it was started by, nor what it started itself', async () => {
  const own = await freePort();
  const server = createServer().listen(own, '127.0.0.1');
  onTestFinished(() => void server.close());
  expect(await killPort(own)).toEqual([{ pid: process.pid, program: 'node' }]);

  const module = new URL('./port-reaping.ts', import.meta.url);
  const script = `import { killPort } from '${module}'; console.log(JSON.stringify(await killPort(${own})));`;
  const { stdout } = await execNode(['--input-type=module', '-e', script]);
  expect(JSON.parse(stdout)).toMatchObject([{ pid: process.pid }]);

  const port = await freePort();
  const child = startProcess(process.execPath, ['-e', SERVER, String(port)]);
  onTestFinished(() => endChild(child));
  await listens(port);
  expect(await killPort(port)).toMatchObject([{ pid: child.pid }]);
  expect(await isListening(port)).toBe(true);
});
