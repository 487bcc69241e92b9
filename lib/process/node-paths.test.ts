/*
 * Follows the choice of a Node runtime from the login shell's environment to the command that is
 * started. Small shell scripts in a temporary folder play the login shell, the application's own
 * runtime and the system's Node.js. The modules keep the resources folder, the choice and the
 * Node.js found in process-wide variables, so the order of steps within a test matters, and some
 * state is put back after each one. The last tests pass the platform as an argument and so check
 * Windows and macOS rules on another system.
 */
import { chmodSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { interpreterArguments, needsShell } from './command-interpreter.ts';
import { validateNodeNpm } from './node-check.ts';
import {
  getBundledEnv,
  getNodeBin,
  getNpmBin,
  getUseSystemNode,
  runtimeFolder,
  runtimeLayout,
  setResourcesFolder,
  setUseSystemNode,
} from './node-paths.ts';
import { runProcess } from './run-process.ts';
import { candidatesOnPath, installedProgram, putFirstOnPath } from './search-path.ts';
import { captureShellEnvironment } from './shell-environment.ts';
import { execNode } from './spawn-utils.ts';

let folder: string;

/**
 * Takes a path relative to the temporary folder and returns the full one. Without the executable
 * bit the file could not be started as a program.
 */
function script(path: string, text: string): string {
  const file = join(folder, path);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, `#!/bin/sh\n${text}\n`);
  chmodSync(file, 0o755);
  return file;
}

beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), 'corvalen-node-'));
  // Each call adds a line to `runs`, which lets a test count them. The PATH it reports names a
  // folder that has no `node` until a later test puts one there.
  const shell = script('shell', `echo run >> ${folder}/runs; printf 'PATH=${folder}/system\\0FOO=1\\0=odd\\0'`);
  vi.stubEnv('SHELL', shell);
  vi.stubEnv('CORVALEN_DEV_URL', '');
});

afterEach(() => {
  setResourcesFolder(null);
  vi.stubEnv('CORVALEN_DEV_URL', '');
});

afterAll(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

test('children get the PATH of the login shell and what only the shell has; it is asked once', async () => {
  const program = ['--print', 'JSON.stringify([process.env.PATH, process.env.FOO])'];
  const seen = async (env?: NodeJS.ProcessEnv) =>
    JSON.parse((await runProcess(process.execPath, program, { env })).stdout);

  expect(await seen()).toEqual([`${folder}/system`, '1']);
  expect(await seen(getBundledEnv({ FOO: 'own', PATH: '/base' }))).toEqual([`${folder}/system`, 'own']);
  // A name held as undefined still counts as present in the base, so the shell's FOO=1 doesn't
  // fill it, and the child sees no FOO.
  expect(await seen(getBundledEnv({ FOO: undefined }))).toEqual([`${folder}/system`, null]);
  expect(getBundledEnv({ NODE_ENV: 'production' })).not.toHaveProperty('NODE_ENV');
  // Only a name with both the prefix and one of the secret endings is dropped: NPM_TOKEN lacks the
  // prefix, CORVALEN_TOKENS_DIR the ending.
  const secrets = { CORVALEN_FIGMA_MCP_CLIENT_SECRET: 'a', NPM_TOKEN: 'b', CORVALEN_TOKENS_DIR: 'c' };
  expect(getBundledEnv(secrets)).toMatchObject({ NPM_TOKEN: 'b', CORVALEN_TOKENS_DIR: 'c' });
  expect(getBundledEnv(secrets)).not.toHaveProperty('CORVALEN_FIGMA_MCP_CLIENT_SECRET');
  setResourcesFolder('/resources');
  expect((await seen())[0]).toBe(`${dirname(getNodeBin())}:${folder}/system`);
  expect(readFileSync(join(folder, 'runs'), 'utf8')).toBe('run\n');
});

test('a login shell that hangs costs its limit and leaves nothing running', async () => {
  // The ignored TERM passes on to the background process too, so a polite signal ends neither.
  // That process would write `alive` after 600 ms; the limit is 150 ms, and the wait of 700 ms
  // begins only after the call has returned.
  const shell = script('hanging', `trap "" TERM; sh -c 'sleep 0.6; echo alive > ${folder}/alive' & wait`);
  expect(captureShellEnvironment(shell, 150)).toEqual({});
  await new Promise((resolve) => setTimeout(resolve, 700));
  expect(() => readFileSync(join(folder, 'alive'))).toThrow('ENOENT');
});

test('the Node check names what is wrong with either runtime and leaves the choice alone', async () => {
  // Nothing lies in this folder yet. Both messages name the node file, because npm is started as a
  // script that node runs.
  const runtime = runtimeLayout(runtimeFolder(join(folder, 'resources')));
  setResourcesFolder(join(folder, 'resources'));
  expect((await validateNodeNpm(false)).errors).toEqual([
    `Bundled Node.js could not be launched (spawn ${runtime.node} ENOENT). The app's runtime may be missing; reinstall.`,
    `Bundled npm could not be launched (spawn ${runtime.node} ENOENT). The app's runtime may be missing; reinstall.`,
  ]);

  // For the npm probe the first argument is the path of npm-cli.js and not --version, so one
  // script answers for both: 16 is below the floor of 18, and 8 below that of 9.
  script(runtime.node.slice(folder.length), 'case "$1" in --version) echo v16.20.0;; *) echo 8.1.0;; esac');
  // Not awaited yet: the next two lines look at the choice while the check is under way.
  const checking = validateNodeNpm(true);
  expect(getUseSystemNode()).toBe(false);
  expect(getNodeBin()).toBe(runtime.node);
  expect((await checking).errors.map((sentence) => sentence.split(' (')[0])).toEqual([
    'Node.js not found in PATH',
    'npm not found in PATH',
  ]);
  expect(await validateNodeNpm(false)).toEqual({
    nodeVersion: 'v16.20.0',
    npmVersion: '8.1.0',
    nodeOk: false,
    npmOk: false,
    errors: [
      "Bundled Node.js reports v16.20.0 — version 18+ required. The app's runtime may be corrupt; reinstall.",
      "Bundled npm reports 8.1.0 — version 9+ required. The app's runtime may be corrupt; reinstall.",
    ],
  });

  // Installed in the meantime: choosing the runtime looks again.
  const node = script('system/node', 'test "$1" = --version && echo v18.0.0 || echo 9.0.0');
  // An empty file will do, since npm's script is only looked for and the fake node never reads it.
  const npm = script('system/node_modules/npm/bin/npm-cli.js', '');
  // The value stays the same, but the call also forgets the earlier search, which had found no
  // Node.js and would otherwise still hold.
  setUseSystemNode(false);
  expect(await validateNodeNpm(true)).toMatchObject({ nodeVersion: 'v18.0.0', npmVersion: '9.0.0', errors: [] });
  expect(getNpmBin({ useSystemNode: true })).toEqual([node, npm]);
  // With a development URL the own runtime is out of use although the resources folder is set, so
  // the answer is the system's v18.0.0 and not v16.20.0.
  vi.stubEnv('CORVALEN_DEV_URL', 'http://localhost:1');
  expect((await execNode(['--version'])).stdout).toBe('v18.0.0\n');
});

test('the own runtime lies where each system keeps it', () => {
  expect(runtimeLayout(runtimeFolder('/r', 'darwin', 'arm64'), 'darwin')).toMatchObject({
    node: '/r/node-runtime/darwin-arm64/bin/node',
    npm: '/r/node-runtime/darwin-arm64/lib/node_modules/npm/bin/npm-cli.js',
  });
  expect(runtimeLayout(runtimeFolder('C:\\r', 'win32', 'x64'), 'win32')).toEqual({
    node: 'C:\\r\\node-runtime\\node.exe',
    npm: 'C:\\r\\node-runtime\\node_modules\\npm\\bin\\npm-cli.js',
    npx: 'C:\\r\\node-runtime\\node_modules\\npm\\bin\\npx-cli.js',
    pathFolder: 'C:\\r\\node-runtime',
  });
});

test('on Windows PATH keeps the case of its name, and Node.js is also looked for where installers put it', () => {
  const [named, unnamed] = [{ Path: 'C:\\a' }, {}];
  putFirstOnPath('C:\\node', named, 'win32');
  putFirstOnPath('C:\\node', unnamed, 'win32');
  expect([named, unnamed]).toEqual([{ Path: 'C:\\node;C:\\a' }, { Path: 'C:\\node;' }]);

  // The name is found in any case, and the empty entries after "C:\a" yield no candidates: five
  // endings for that folder, then the installers' folder follows at once.
  const found = candidatesOnPath('node', { pAtH: 'C:\\a;;' }, 'win32', { ProgramFiles: 'C:\\Program Files' });
  expect(found.slice(0, 6)).toEqual([
    ...['.exe', '.cmd', '.bat', '.com', ''].map((ending) => `C:\\a\\node${ending}`),
    'C:\\Program Files\\nodejs\\node.exe',
  ]);
  // By its name, one in the working folder would be taken for it.
  expect(installedProgram('not-installed', {}, 'win32')).toBe(join(dirname(process.execPath), 'not-installed'));
});

test('a command file on Windows gets each argument as one, and none adds a command', () => {
  expect(['npm.CMD', 'node.exe', 'npm'].map((command) => needsShell(command, 'win32'))).toEqual([true, false, false]);
  expect(needsShell('npm.cmd', 'linux')).toBe(false);
  // A quote within an argument is doubled, each "%" gets an empty piece of `cd` before it, and the
  // backslash at the end is doubled so that it doesn't escape the closing quote. The empty
  // argument stays as a pair of quotes; the third one there closes the whole line.
  expect(interpreterArguments('C:\\a b\\npm.cmd', ['x" & calc', '%PATH%', 'dir\\', '']).at(-1)).toBe(
    '""C:\\a b\\npm.cmd" "x"" & calc" "%%cd:~,%PATH%%cd:~,%" "dir\\\\" """',
  );
  expect(() => interpreterArguments('npm.cmd', ['a\nb'])).toThrow('line break');
});
