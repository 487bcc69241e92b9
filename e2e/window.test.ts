import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { APPLICATION_ROOT } from '../main/folders.ts';
import { homeWith } from './harness/application.ts';
import { processesWith } from './harness/processes.ts';
import { VirtualDesktop } from './harness/virtual-desktop.ts';

test('the application shows the splash, then its window, and leaves nothing running when it is ended', async ({
  skip,
}) => {
  const desktop = await VirtualDesktop.start();
  if (!desktop) return skip('Real windows need Xvfb, openbox and xwininfo.');
  // The system's Node.js is looked for with the PATH of the login shell, which can take long to answer.
  const home = await homeWith({ useSystemNode: true });
  const [loginShell, asked] = [join(home, 'shell'), join(home, 'asked')];
  writeFileSync(loginShell, `#!/bin/sh\nsleep 3; touch '${asked}'; env -0\n`, { mode: 0o755 });
  const { XDG_CONFIG_HOME: _, ...env } = process.env;
  const application = spawn(process.execPath, [join(APPLICATION_ROOT, 'main', 'main.ts')], {
    env: { ...env, HOME: home, SHELL: loginShell, DISPLAY: desktop.display },
  });
  onTestFinished(() => void application.kill('SIGKILL'));
  let output = '';
  for (const stream of [application.stdout, application.stderr]) stream.on('data', (text) => (output += text));

  const splash = { size: '420x300', isShown: true };
  const main = { size: '1400x900', isShown: true };
  const look = () => [desktop.window('Corvalen — Design System'), desktop.window('Corvalen')];
  await vi.waitFor(() => expect(look()[1]).toEqual(splash), 20_000);
  expect(existsSync(asked)).toBe(false);
  const seen: string[] = [];
  await vi.waitFor(() => {
    seen.push(JSON.stringify(look()));
    expect(look()).toEqual([main, null]);
  }, 20_000);
  // The system takes a moment to take a closed window away.
  const together = seen.filter((one) => one === JSON.stringify([main, splash]));
  expect(together.length).toBeLessThan(3);
  expect(existsSync(asked)).toBe(true);
  // The page's own ground, where a window that its page never reached is white.
  await vi.waitFor(() => expect(Math.max(...desktop.colour(300, 500))).toBeLessThan(100), 5000);

  application.kill('SIGTERM');
  expect(await once(application, 'exit')).toEqual([0, null]);
  await vi.waitFor(() => expect(processesWith(`HOME=${home}`)).toEqual([]), 2000);
  expect(output).toBe('');
});
