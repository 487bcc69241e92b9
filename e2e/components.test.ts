/*
 * Opens one project twice and answers the question about its commands first with a refusal, then
 * with consent. Each command leaves a file behind, so the folder itself shows which of them ran.
 * The calls go through the desktop bridge in the page, as those of the interface do, and the
 * question is read and answered through the desk of the main window.
 */
import { expect, test } from 'vitest';
import { deskOf } from '../desktop/shell.ts';
import { startForTest } from './harness/application.ts';
import { freePort } from './harness/ports.ts';
import { freshProject } from './harness/project.ts';

test('the commands of a folder that is new here wait for the user, all in one question', async () => {
  const touch = (file: string) => ({ command: 'touch', args: [file] });
  const project = await freshProject({
    'corvalen.yml': { tokens: { build: touch('tokens-built') } },
    'platforms/platforms.json': { active: 'react', platforms: ['react'] },
    'platforms/react/platform.yml': {
      storybook: { startCommand: 'touch storybook-started', baseUrl: `http://localhost:${await freePort()}` },
      hooks: { postWrite: ['echo formatted > done.txt'] },
      scripts: [{ id: 'lint', ...touch('linted') }],
    },
    'platforms/react/ds-lib/.storybook/main.ts': '',
  });
  const { page, window: main } = await startForTest();
  // A rejected call comes back as data, for example { failure: '"touch linted" did not run, …' },
  // so that an expectation can compare it like any other result.
  const invoke = (name: string, argument?: object) =>
    page.evaluate(
      ([name, argument]) =>
        window.loomDesk?.invoke(name as string, argument).catch((error: Error) => ({ failure: error.message })),
      [name, argument] as const,
    );
  /** As the interface does it: each project begins with a new page. */
  const open = async () => {
    await invoke('saveSettings', { projectRoot: project.root });
    await page.reload();
  };
  const write = () => invoke('writeComponentFiles', { name: 'Button', tsx: 'x', css: '', stories: '' });
  // Filters by the names that the commands create, so files of the project itself don't count, and
  // keeps only the last part of each path.
  const made = async () =>
    (await project.files())
      .filter((path) => /built|started|done|linted/.test(path))
      .map((path) => path.split('/').at(-1));

  await open();
  const question = await deskOf(main);
  const text = await question.textContent('[role=alertdialog]');
  for (const line of ['touch tokens-built', 'touch storybook-started', 'echo formatted > done.txt', 'touch linted']) {
    expect(text).toContain(line);
  }
  await question.click('button:text-is("Don\'t run")');
  // The refusal holds back the hook after the write, not the write itself: the call succeeds, yet
  // done.txt must not exist below.
  expect(await write()).toMatchObject({ ok: true });
  expect(await invoke('runScript', { id: 'lint' })).toEqual({
    failure: expect.stringMatching(/^"touch linted" did not run, since it is not approved on this machine/),
  });
  expect(await invoke('rebuildTokens')).toEqual({ failure: expect.stringContaining('Open the project again') });
  expect(await made()).toEqual([]);

  await open();
  await (await deskOf(main)).click('button:text-is("Allow")');
  await write();
  expect(await invoke('runScript', { id: 'lint' })).toMatchObject({ exitCode: 0 });
  expect(await invoke('rebuildTokens')).toMatchObject({ ok: true });
  // Polled, since a command may still be running when its call has returned. The order is that in
  // which files() lists the paths, not the order of the runs.
  await expect.poll(made).toEqual(['linted', 'done.txt', 'storybook-started', 'tokens-built']);
});
