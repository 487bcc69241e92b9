/*
 * Checks what the bridge lets a page do and see, by calling operations from inside the page of a
 * running application.
 */
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { startForTest } from './harness/application.ts';

test('an operation outside the contract fails in the page', async () => {
  const { page } = await startForTest();
  // Caught within the page, so the bare message comes back without what Playwright adds to errors
  // from evaluate.
  const answer = await page.evaluate(() => window.loomDesk?.invoke('nope').catch((error: Error) => error.message));
  expect(answer).toBe('IPC channel "nope" is not allowed');
});

test('the page learns that there are credentials, never the credentials', async () => {
  const { page } = await startForTest({ apiKey: 'sk-secret-1', corvalenSessionToken: 'session-secret-2' });
  const reply = await page.evaluate(() => window.loomDesk?.invoke('getSettings'));
  expect(reply).toMatchObject({ hasApiKey: true, corvalenSignedIn: true });
  // Both credentials contain the word 'secret', so one search over the whole reply finds either of
  // them in any field.
  expect(JSON.stringify(reply)).not.toMatch(/secret/);
});

test('saving a folder that is no project yet leaves it empty', async () => {
  const { page, home } = await startForTest();
  const answer = await page.evaluate(
    (projectRoot) => window.loomDesk?.invoke('saveSettings', { projectRoot, gitEnabled: true }),
    home,
  );
  expect(answer).toEqual({ ok: true });
  const stored = JSON.parse(await readFile(join(home, '.loom-desk', 'settings.json'), 'utf8'));
  expect(stored).toMatchObject({ projectRoot: home, recentProjects: [{ path: home }] });
  // The call succeeds, yet the git choice isn't stored for a folder without a project.
  expect(stored).not.toHaveProperty('gitEnabled');
  await expect(readFile(join(home, 'platforms', 'platforms.json'))).rejects.toThrow('ENOENT');
  // Passes if the write doesn't reject.
  await writeFile(join(home, 'still-writable'), '');
});
