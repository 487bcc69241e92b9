import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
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
