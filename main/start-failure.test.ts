/*
 * Checks what a user gets when the application can't start: a message, a return to the version
 * before, and a log. Two tests run the real `main.mjs` in a child process, from a copy that lacks
 * most of its parts; the others call the functions directly. Each test works in its own temporary
 * folder, which also serves as PATH, home or installation, so nothing touches the real ones.
 */
import { cpSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { runProcess } from '../lib/process/run-process.ts';
import { Installation } from '../lib/updates/installation.ts';
import { APPLICATION_ROOT } from './folders.ts';
import { logStartFailure, messageCommand } from './start-failure.ts';

let folder: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'corvalen-start-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
});

test('a failed start is told with the first program that the desktop has', () => {
  const env = { PATH: folder };
  // PATH holds nothing but the test's folder, so a program counts as present once its file is
  // written. The loop goes from the least preferred to the most, and each new file must win over
  // those before it.
  const program = () => messageCommand('No browser', 'linux', env)?.[0];
  expect(program()).toBeUndefined();
  for (const name of ['notify-send', 'kdialog', 'zenity']) {
    writeFileSync(join(folder, name), '');
    expect(program()).toBe(name);
  }
  // All three files exist by now, so zenity would be chosen if KDE didn't move kdialog to the
  // front.
  expect(messageCommand('No browser', 'linux', { ...env, XDG_CURRENT_DESKTOP: 'KDE' })?.[0]).toBe('kdialog');
});

/** What a start needs to fail in good order, and no more. */
const PARTS = ['main.mjs', 'version-before.mjs', 'start-failure.ts', 'folders.ts', '../lib/process/search-path.ts'];

/**
 * Leaves out `run.ts`, so the import in `main.mjs` fails and its catch block runs.
 */
function writeBrokenRelease(release: string): void {
  for (const part of PARTS) cpSync(join(APPLICATION_ROOT, 'main', part), join(release, 'main', part));
}

test('a start also tells of parts that are missing', async () => {
  writeBrokenRelease(folder);
  // Without this file the copy counts as a checkout, and the failure is logged but not shown.
  writeFileSync(join(folder, 'release.json'), '{}');
  writeFileSync(join(folder, 'zenity'), `#!/bin/sh\necho "$*" > '${folder}/told'\n`, { mode: 0o755 });
  const env = { PATH: `${folder}:/bin`, HOME: folder };
  const start = runProcess(process.execPath, [join(folder, 'main/main.mjs')], { env });
  await expect(start).rejects.toMatchObject({ code: 1 });
  // The message program runs detached and may write its file only after the start has exited.
  await vi.waitFor(() => expect(readFileSync(join(folder, 'told'), 'utf8')).toMatch(/missing or damaged.*run\.ts/s));
});

test('an update that fails gives way to the version before, until that one has started', async () => {
  const [before, update] = ['1.3.0', '1.4.0'].map((version) => join(folder, 'versions', version)) as [string, string];
  writeBrokenRelease(update);
  // Going back copies this file to `failed-archive` first; if it were missing, the copy would
  // throw and `current` would stay at 1.4.0.
  writeFileSync(join(update, '.archive'), 'digest');
  mkdirSync(join(before, 'main'), { recursive: true });
  writeFileSync(
    join(before, 'main', 'main.mjs'),
    "import fs from 'node:fs'; fs.writeFileSync('started', process.argv[2]);",
  );
  const installation = new Installation(folder);
  // The version before writes `started` into its working folder, which it inherits from here.
  const start = () =>
    runProcess(process.execPath, [join(update, 'main/main.mjs'), '--flag'], { cwd: folder, env: { HOME: folder } });

  installation.activate('1.4.0', '1.3.0');
  await expect(start()).rejects.toMatchObject({ code: 1 });
  await vi.waitFor(() => expect(readFileSync(join(folder, 'started'), 'utf8')).toBe('--flag'));
  expect(installation.current()).toBe('1.3.0');
  expect(installation.isOnTrial('1.3.0')).toBe(false);
  expect(await installation.hasFailed('digest')).toBe(true);

  installation.activate('1.4.0', '1.3.0');
  // Once the update is kept, the same failure no longer switches back.
  await installation.keep('1.4.0');
  await expect(start()).rejects.toMatchObject({ code: 1 });
  expect(installation.current()).toBe('1.4.0');
});

test('its log lies elsewhere when its own place is what can’t be written', () => {
  vi.stubEnv('TMPDIR', join(folder, 'temporary'));
  onTestFinished(() => void vi.unstubAllEnvs());
  mkdirSync(join(folder, 'temporary'));
  expect(logStartFailure('First', join(folder, 'logs'))).toBe(join(folder, 'logs', 'start.log'));
  // A plain file where a parent folder should be makes `mkdirSync` fail.
  writeFileSync(join(folder, 'file'), '');
  const elsewhere = logStartFailure('Second', join(folder, 'file', 'logs')) as string;
  expect(elsewhere).toContain(join(folder, 'temporary'));
  expect(readFileSync(elsewhere, 'utf8')).toMatch(/: Second\n$/);
});
