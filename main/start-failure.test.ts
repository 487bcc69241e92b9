import { cpSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { runProcess } from '../lib/process/run-process.ts';
import { APPLICATION_ROOT } from './folders.ts';
import { logStartFailure, messageCommand } from './start-failure.ts';

let folder: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'corvalen-start-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
});

test('a failed start is told with the first program that the desktop has', () => {
  const env = { PATH: folder };
  const program = () => messageCommand('No browser', 'linux', env)?.[0];
  expect(program()).toBeUndefined();
  for (const name of ['notify-send', 'kdialog', 'zenity']) {
    writeFileSync(join(folder, name), '');
    expect(program()).toBe(name);
  }
  expect(messageCommand('No browser', 'linux', { ...env, XDG_CURRENT_DESKTOP: 'KDE' })?.[0]).toBe('kdialog');
});

test('a start also tells of parts that are missing', async () => {
  const parts = ['main/main.mjs', 'main/start-failure.ts', 'main/folders.ts', 'lib/process/search-path.ts'];
  for (const part of parts) cpSync(join(APPLICATION_ROOT, part), join(folder, part));
  writeFileSync(join(folder, 'release.json'), '{}');
  writeFileSync(join(folder, 'zenity'), `#!/bin/sh\necho "$*" > '${folder}/told'\n`, { mode: 0o755 });
  const env = { PATH: `${folder}:/bin`, HOME: folder };
  const start = runProcess(process.execPath, [join(folder, 'main/main.mjs')], { env });
  await expect(start).rejects.toMatchObject({ code: 1 });
  await vi.waitFor(() => expect(readFileSync(join(folder, 'told'), 'utf8')).toMatch(/missing or damaged.*run\.ts/s));
});

test('its log lies elsewhere when its own place is what can’t be written', () => {
  vi.stubEnv('TMPDIR', join(folder, 'temporary'));
  onTestFinished(() => void vi.unstubAllEnvs());
  mkdirSync(join(folder, 'temporary'));
  expect(logStartFailure('First', join(folder, 'logs'))).toBe(join(folder, 'logs', 'start.log'));
  writeFileSync(join(folder, 'file'), '');
  const elsewhere = logStartFailure('Second', join(folder, 'file', 'logs')) as string;
  expect(elsewhere).toContain(join(folder, 'temporary'));
  expect(readFileSync(elsewhere, 'utf8')).toMatch(/: Second\n$/);
});
