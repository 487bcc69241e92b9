/*
 * Runs commands in a temporary project and checks what `runScript` makes of them. The tests share
 * one set of declared scripts and one project root, which `run` adds to a request; `sh` does the
 * same for a line of shell. A command that goes wrong is expected to give a result, a request that
 * may not run a rejection.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, onTestFinished, test, vi } from 'vitest';
import type { ScriptRequest } from '../../common/contract/scripts.ts';
import { declaredScripts, runScript } from './run-script.ts';

const folder = mkdtempSync(join(tmpdir(), 'corvalen-scripts-'));
const projectRoot = join(folder, 'ds');
mkdirSync(join(projectRoot, 'packages/ui'), { recursive: true });
// Its path begins with the whole path of the project, so comparing the two as plain text would
// take it for a folder inside.
mkdirSync(join(folder, 'ds-old'));
afterAll(() => rmSync(folder, { recursive: true }));

/**
 * Mixes mappings with a text and a null, a number among the arguments, and a time limit above the
 * maximum.
 */
const scripts = declaredScripts({
  scripts: [
    'lint',
    null,
    { id: 'lint', command: 'sh', args: ['-c', 'pwd; echo "$MODE $FORCE_COLOR"'], cwd: 'packages/ui' },
    { id: 'port', command: 'echo', args: ['--port', 3000] },
    { id: 'slow', command: 'true', timeout: 900_000 },
  ],
});
const run = (request: ScriptRequest) => runScript(request, { projectRoot, scripts });
const sh = (script: string, rest: ScriptRequest = {}) => run({ command: 'sh', args: ['-c', script], ...rest });

test('entries that are no mappings are not scripts', () => {
  expect(scripts.map(({ id }) => id)).toEqual(['lint', 'port', 'slow']);
  expect(declaredScripts({ scripts: { lint: 'x' } })).toEqual([]);
});

test('a declared script runs as declared, whatever else the request holds except variables', async () => {
  const cwd = join(projectRoot, 'packages/ui');
  // Each field beside `id` differs from the declaration. Only `env` gets through: MODE becomes
  // "ci", and FORCE_COLOR keeps its "0".
  const request = { id: 'lint', command: 'false', args: ['x'], cwd: '..', timeout: 1, env: { MODE: 'ci' } };
  expect(await run(request)).toMatchObject({ id: 'lint', command: 'sh', cwd, stdout: `${cwd}\nci 0\n`, exitCode: 0 });
  expect(await run({ id: 'port' })).toMatchObject({ stdout: '--port 3000\n' });
});

test.each<[string, ScriptRequest, object]>([
  [
    'exits with 2',
    { args: ['-c', 'echo out; echo why >&2; exit 2'] },
    { stdout: 'out\n', stderr: 'why\n', exitCode: 2 },
  ],
  ['is not installed', { command: 'no-such-tool' }, { stderr: expect.stringMatching(/^"no-such-tool" was not found/) }],
  [
    'has no folder to run in',
    { cwd: 'gone' },
    { stderr: expect.stringMatching(/^There is no folder .*gone/), exitCode: 1 },
  ],
  ['is refused before it starts', { args: ['a\0b'] }, { stderr: expect.stringContaining('null bytes'), exitCode: 1 }],
  ['overrides the colour setting', { args: ['-c', 'echo $FORCE_COLOR'], env: { FORCE_COLOR: '1' } }, { stdout: '1\n' }],
])('a command that %s gives a result', async (_, request, expected) => {
  // The command comes first, so that a row can replace it, as "no-such-tool" does.
  const result = await run({ command: 'sh', ...request });
  expect(result).toMatchObject(expected);
  expect(result).not.toHaveProperty('id');
});

test('a command that writes 6 MiB is stopped and keeps its output up to the cap', async () => {
  // 6291456 is 6 × 1024 × 1024, one more MiB than the cap. Every x is one byte, so the length of
  // the text is the number of bytes kept. The `sleep` would keep the command going if it were not
  // stopped.
  const { stdout, exitCode } = await sh('head -c 6291456 /dev/zero | tr "\\0" x; sleep 9');
  expect([stdout.length, exitCode]).toEqual([5 * 1024 * 1024, 1]);
});

test('after the time limit nothing that the command started is left', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  // The shell leads a group of its own, so `$$` is also the group's number. The file comes last,
  // when the helper is started and both lines are written.
  const run = sh('sleep 47 & echo $$; echo on; touch on; wait', { timeout: 300_000 });
  await vi.waitFor(() => expect(existsSync(join(projectRoot, 'on'))).toBe(true));
  vi.advanceTimersByTime(300_000);
  const { stdout, exitCode } = await run;
  const [group = '', line] = stdout.split('\n');
  expect([line, exitCode]).toEqual(['on', 1]);
  // Looks for the group's number at the start of each entry, after trimming the padding of `ps`.
  // Entries with "Z" have ended and only wait to be collected.
  const left = execFileSync('ps', ['-eo', 'pgid=,stat=,args='], { encoding: 'utf8' })
    .split('\n')
    .filter((entry) => entry.trim().startsWith(`${group} `) && !/^\s*\d+ Z/.test(entry));
  expect(left).toEqual([]);
});

// 900,000 is cut to the maximum, a missing limit and 0 get the default, and 5000 stays as it is.
test.each<[ScriptRequest, number]>([
  [{ id: 'slow' }, 600_000],
  [{ id: 'port' }, 120_000],
  [{ command: 'true', timeout: 0 }, 120_000],
  [{ command: 'true', timeout: 5000 }, 5000],
])('%j gets %i ms', async (request, timeout) => {
  const timers = vi.spyOn(globalThis, 'setTimeout');
  await run(request);
  // Other timers may be set during a run, so it is enough that the limit is among them.
  expect(timers.mock.calls.map(([, limit]) => limit)).toContain(timeout);
  timers.mockRestore();
});

// An empty `id` counts as none, which leads to the check of the command. The folder outside is
// refused as a relative and as an absolute path.
test.each<[ScriptRequest, string]>([
  [{ id: 'lints' }, 'Script not declared in platform.yml: lints'],
  [{ id: '', command: '' }, 'runScript requires either `id` or `command`'],
  [{ command: 'pwd', cwd: '../ds-old' }, 'Script cwd escapes project root: ../ds-old'],
  [{ command: 'pwd', cwd: join(folder, 'ds-old') }, `Script cwd escapes project root: ${join(folder, 'ds-old')}`],
])('%j is refused', async (request, sentence) => {
  await expect(run(request)).rejects.toThrow(sentence);
});
