/*
 * Starts shell scripts in place of a real browser and checks which profile folder and which
 * message come of them. Before each test a fresh home gets a snap-like layout, and the tests point
 * the search at it through environment variables, which are restored afterwards.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { startBrowser } from './browser.ts';
import { profileFolder } from './browser-profile.ts';
import { findBrowser } from './find-browser.ts';

/**
 * Passes the version check, so the failure is read from stderr instead. The escaped "$" leaves the
 * option for the shell to expand, and the message then names the very profile folder that was
 * handed over.
 */
const CLOSED = `#!/bin/sh
for option; do case "$option" in
  --version) echo Chromium 150; exit;;
  --user-data-dir=*) echo "Failed to create \${option#*=}/SingletonLock: Permission denied (13)" >&2;;
esac; done
echo 'Failed to create a ProcessSingleton for your profile directory.' >&2
exit 21
`;

let home: string;

beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'corvalen-browser-'));
  onTestFinished(() => rmSync(home, { recursive: true }));
  onTestFinished(() => void vi.unstubAllEnvs());
  mkdirSync(join(home, 'snap', 'bin'), { recursive: true });
  writeFileSync(join(home, 'snap', 'snap'), CLOSED, { mode: 0o755 });
  // The target is relative to the link's own folder, so it leads to snap/snap.
  symlinkSync('../snap', join(home, 'snap', 'bin', 'chromium'));
  // A plain script outside of the snap folder that only hands over to it.
  writeFileSync(join(home, 'chromium-browser'), `#!/bin/sh\nexec ${home}/snap/bin/chromium "$@"\n`, { mode: 0o755 });
});

test.each(['snap/bin/chromium', 'chromium-browser'])('%s gets a profile where a snap may write', async (name) => {
  vi.stubEnv('CORVALEN_BROWSER', join(home, name));
  const profile = profileFolder({ home, userData: join(home, '.config') });
  expect(profile).toBe(join(home, 'snap', 'chromium', 'common', 'Corvalen'));
  const start = startBrowser({ profileFolder: profile, blankPage: '', hostRules: '', headless: true });
  await expect(start).rejects.toThrow(`can't write to ${profile}. It is a snap`);
});

test('a snap that refuses its user because of where the home lies is no strange program', async () => {
  const browser = join(home, 'snap/bin/chromium');
  // Overwriting keeps the file executable. Its exit code 1 fails the version check, which leads to
  // the question where the home lies.
  writeFileSync(join(home, 'snap', 'snap'), '#!/bin/sh\necho "Sorry, home directories outside of /home" >&2; exit 1\n');
  vi.stubEnv('CORVALEN_BROWSER', browser);
  vi.stubEnv('HOME', '/srv/ada');
  const start = startBrowser({ profileFolder: join(home, 'profile'), blankPage: '', hostRules: '', headless: true });
  await expect(start).rejects.toThrow(`${browser} serves nobody whose home lies outside of /home. It is a snap`);
});

test('any other browser is taken before a snap', () => {
  const chrome = join(home, 'google-chrome');
  vi.stubEnv('CORVALEN_BROWSER', '');
  vi.stubEnv('PATH', home);
  expect(findBrowser()).toBe(join(home, 'chromium-browser'));
  writeFileSync(chrome, '', { mode: 0o755 });
  expect(findBrowser()).toBe(chrome);
});
