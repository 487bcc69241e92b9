/*
 * Runs the agent against a real Node process that starts a child of its own, then aborts and
 * checks what is left. The scripted answer calls run_script, the parent reports both process ids
 * through a file, and the abort comes only once both are known.
 */
import { expect, it, vi } from 'vitest';
import { openInPage } from '../../../e2e/harness/page-services.ts';
import { answerEvents } from '../../../stand-ins/model-answers.ts';
import { runScript } from '../tools/script-tool.ts';
import { runAgent } from './run-agent.ts';

/**
 * Signal 0 delivers nothing and only tests that the process exists; kill throws when it is gone.
 */
const isAlive = (pid: number) => {
  try {
    return process.kill(pid, 0);
  } catch {
    return false;
  }
};

it('ends a sleeping command with the run, and all that it has started, after letting it clear up', async () => {
  // The child leaves its own mark a while after it is asked to end, when its parent is gone already.
  const child = `process.on('SIGTERM', () => setTimeout(() => {
    require('fs').writeFileSync('cleared', '');
    process.exit();
  }, 300)); console.log(process.pid); setInterval(() => {}, 1000)`;
  // The child prints its id after setting its SIGTERM handler, so once the file exists the handler
  // is in place.
  const parent = `const child = require('child_process').spawn(process.execPath, ['-e', ${JSON.stringify(child)}]);
    child.stdout.on('data', (pid) => require('fs').writeFileSync('pids', process.pid + ' ' + pid));`;
  const project = await openInPage();
  const stopping = new AbortController();
  const run = runAgent({
    system: '',
    userMessage: 'Sleep',
    tools: [runScript.definition],
    onEvent: () => {},
    signal: stopping.signal,
    toolCallbacks: { onScriptPermissionRequested: (_, answer) => answer({ status: 'allowed' }) },
    async createStreamResponse() {
      const input = { command: 'node', args: ['-e', parent] };
      const { words, end } = answerEvents('messages', { calls: [{ name: 'run_script', input }] });
      return new Response([...words, ...end].map((event) => `data: ${JSON.stringify(event)}\n\n`).join(''));
    },
  });
  // A file not yet there yields [0], of length 1, so the wait goes on.
  const pids = await vi.waitFor(async () => {
    const found = ((await project.text('pids')) ?? '').trim().split(' ').map(Number);
    expect(found).toHaveLength(2);
    return found;
  });
  expect(pids.map(isAlive)).toEqual([true, true]);
  stopping.abort();
  await expect(run).rejects.toMatchObject({ name: 'AbortError' });
  // Checked without waiting: both must have ended by the time the run rejects.
  expect(pids.map(isAlive)).toEqual([false, false]);
  expect(await project.text('cleared')).toBe('');
});
