/*
 * Runs real shell commands through `runProcess` and `startProcess` and checks how they end: their
 * output, the code of a failure, and what is left of the processes they started. The scripts hand
 * over process ids on stdout or in a file, so that `ps` can be asked about helpers that are no
 * children of the test. Limits of minutes are reached with fake timers, moved on once a file shows
 * that the script is ready.
 */
import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import { freshProject } from '../../e2e/harness/project.ts';
import { closeEverything } from './quitting.ts';
import { runProcess, startProcess } from './run-process.ts';

const sh = (script: string, options = {}) => runProcess('sh', ['-c', script], options);

/** Nobody may have collected an orphan yet: "Z" is one that has ended. */
function isRunning(pid: number): boolean {
  try {
    return !execFileSync('ps', ['-o', 'stat=', '-p', String(pid)], { encoding: 'utf8' })
      .trim()
      .startsWith('Z');
  } catch {
    // `ps` exits with an error when no process has this id, and `execFileSync` throws then.
    return false;
  }
}

test('a command that does its work answers both streams', async () => {
  expect(await sh('printf grün; printf "note\\n" >&2')).toEqual({ stdout: 'grün', stderr: 'note\n' });
});

test.each([
  ['exits with another code', 'echo out; echo why >&2; exit 3', { code: 3, killed: false, stdout: 'out\n' }],
  ['is ended by a signal', 'kill -KILL $$', { code: 'SIGKILL', killed: false, signal: 'SIGKILL' }],
  ['writes too much', 'printf 1234567890; sleep 9', { code: 'ERR_CHILD_PROCESS_STDIO_MAXBUFFER', stdout: '12345678' }],
])('a command that %s fails', async (_, script, expected) => {
  // The cap of 8 bytes holds for each stream by itself: "out\n" and "why\n" take 4 each and pass,
  // while "1234567890" is cut after the 8.
  await expect(sh(script, { maxBuffer: 8 })).rejects.toMatchObject({ name: 'ProcessFailure', ...expected });
});

test('the reason of a failure is what the command says, not what npm thinks of the user’s settings', async () => {
  const warning = 'npm warn Unknown env config "x"';
  // The pattern is anchored at its end: the warning is removed from stderr, and "why" is all that
  // follows the code.
  await expect(sh(`echo '${warning}' >&2; echo why; exit 1`)).rejects.toThrow(/code 1: why$/);
});

test('a command that is not there fails with its reason', async () => {
  await expect(runProcess('no-such-command', [])).rejects.toMatchObject({
    code: 'ENOENT',
    message: 'spawn no-such-command ENOENT',
  });
});

test('what a command leaves running holds nobody up', async () => {
  // The `sleep` inherits stdout and keeps it open, so `close` does not come. The run ends by the
  // second of silence after the shell's exit.
  const { stdout } = await sh('sleep 60 & echo $!');
  process.kill(Number(stdout));
});

test('what a command writes late is heard, also by a caller that was busy meanwhile', async () => {
  const folder = await freshProject();
  // The shell exits at once, and the part in brackets writes 0.4 s later, within the second of
  // silence that is allowed.
  const run = sh('(sleep 0.4; echo late; touch written) &', { cwd: folder.root });
  // Time for the shell's exit to be noticed, which starts the silence timer, before the loop below
  // blocks everything.
  await sleep(200);
  // Goes on among what the loop reads, so that the command's timer comes before its output.
  await stat('.');
  const busyUntil = Date.now() + 1500;
  // Blocks the event loop for at least 1.5 s, past the 1000 ms of silence, and until the output
  // has surely been written. The timer is then due although "late" is still unread, and the run
  // must read it before it gives up.
  while (Date.now() < busyUntil || !existsSync(folder.at('written')));
  expect((await run).stdout).toBe('late\n');
});

/** How a command ends whose time is up as soon as it has made the file `on`, however long it took until then. */
async function outOfTime(script: string) {
  const folder = await freshProject();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  // The failure becomes the value, so it is handled from the start and the tests can look into it.
  const end = sh(script, { timeout: 300_000, cwd: folder.root }).catch((error) => error);
  // The scripts set their traps before they make `on`. A signal sent earlier would meet a shell
  // that does not handle it yet.
  await vi.waitFor(async () => expect(await folder.files()).toEqual(['on']));
  vi.advanceTimersByTime(300_000);
  return end;
}

test('a command that exits with 0 when its time is up fails', async () => {
  // The trap turns the signal into a normal exit: code 0, no signal. The failure rests on
  // `runProcess` having noted that it stopped the command.
  const failure = await outOfTime('trap "exit 0" TERM; touch on; while :; do sleep 0.02; done');
  expect(failure).toMatchObject({ name: 'ProcessFailure', code: 'ETIMEDOUT', signal: null });
});

/**
 * The shell and its helper both ignore SIGTERM, so SIGKILL is left. The helper makes `on` itself,
 * after its own trap, and the shell's trap is older still: once the file is there, both are deaf.
 */
const STUBBORN = 'trap "" TERM; sh -c \'trap "" TERM; touch on; while :; do sleep 0.1; done\' & echo $!; wait; exit 0';

test('the time limit also ends what the command started, though both refuse to go', async () => {
  const failure = await outOfTime(STUBBORN);
  expect(failure).toMatchObject({ code: 'ETIMEDOUT', killed: true, signal: 'SIGKILL' });
  expect(isRunning(Number(failure.stdout))).toBe(false);
});

test('cancelling stops a command, or keeps it from starting', async () => {
  const cancel = new AbortController();
  const run = sh('sleep 9', { signal: cancel.signal });
  // `runProcess` has no `await` before it listens to the signal, so cancelling right after the
  // call already reaches the child.
  cancel.abort();
  await expect(run).rejects.toMatchObject({ code: 'ABORT_ERR', killed: true });
  await expect(sh('exit 0', { signal: cancel.signal })).rejects.toMatchObject({ code: 'ABORT_ERR' });
});

test('quitting ends every child with all that it started', async () => {
  // Only the helper ignores SIGTERM, its shell does not. The shell can be gone first, and the
  // helper must still be found through the group.
  const stays = '(trap "" TERM; while :; do sleep 0.1; done) & echo $!; wait';
  const children = [startProcess('sh', ['-c', stays]), startProcess('sh', ['-c', 'sleep 9 & echo $!; wait'])];
  const helpers = await Promise.all(
    children.map(async ({ stdout }) => Number(String((await once(stdout as never, 'data'))[0]))),
  );
  // Without this, helpers that never started would pass the check at the end.
  expect(helpers.map(isRunning)).toEqual([true, true]);

  await closeEverything();

  expect([...helpers, ...children.map(({ pid }) => pid as number)].filter(isRunning)).toEqual([]);
});

test.each(['process.exit(0)', "process.kill(process.pid, 'SIGKILL')"])(
  'children do not outlive a process that ends by %s',
  async (end) => {
    // The program gets the module by its absolute path, as it has no file of its own to start
    // from. It ends itself only after passing on the helper's id.
    const program = `const { startProcess } = await import(${JSON.stringify(join(import.meta.dirname, 'run-process.ts'))});
      const { stdout } = startProcess('sh', ['-c', 'sleep 99 & echo $!; wait']);
      stdout.on('data', (pid) => {
        console.log(String(pid));
        ${end};
      });`;
    // The end by SIGKILL rejects, but a `ProcessFailure` holds `stdout` too, so both ends are read
    // alike.
    const { stdout } = await runProcess(process.execPath, ['--input-type=module', '--eval', program]).catch(
      (end) => end,
    );
    expect(Number(stdout)).toBeGreaterThan(0);
    await vi.waitFor(() => expect(isRunning(Number(stdout))).toBe(false));
  },
);

test('a guarded command ends with a process that was killed in the middle of it', async () => {
  const folder = await freshProject();
  // `$PPID` is the Node process that runs the program below. The command holds no quotes, because
  // it is put between single ones there.
  const command = 'echo $$ > pid; sleep 1; kill -KILL $PPID; sleep 99';
  const program = `const { runProcess } = await import(${JSON.stringify(join(import.meta.dirname, 'run-process.ts'))});
    await runProcess('sh', ['-c', '${command}'], { isGuarded: true });`;
  const run = runProcess(process.execPath, ['--input-type=module', '--eval', program], { cwd: folder.root });
  await expect(run).rejects.toMatchObject({ code: 'SIGKILL' });
  // The inner command is given no folder and inherits the one of the program, so its file lies in
  // the project.
  const pid = Number(await folder.text('pid'));
  await vi.waitFor(() => expect(isRunning(pid)).toBe(false));
});
