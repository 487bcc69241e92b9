/*
 * Calls the bridge from the page as the agent's tools would, first without a project and then with
 * one, and checks both results and refusals. The project is the home folder, in which a react
 * platform is laid out by hand.
 */
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { deskOf } from '../desktop/shell.ts';
import { startForTest } from './harness/application.ts';

test('the agent works on the library and runs scripts over the bridge', async () => {
  const { page, home, window: main } = await startForTest();
  // A rejection becomes its message, so refusals can be compared like results. The function runs
  // in the page and sees nothing of this scope, so both values travel in one array.
  const invoke = (name: string, argument?: unknown) =>
    page.evaluate(
      ([name, argument]) => window.loomDesk?.invoke(name as string, argument).catch((error: Error) => error.message),
      [name, argument],
    );
  const noProject = 'No project root configured. Open Settings to select your project directory.';
  expect(await invoke('listScripts')).toBe(noProject);
  expect(await invoke('readFile', { path: 'a' })).toBe(noProject);
  await invoke('saveSettings', { projectRoot: home });
  const platform = join(home, 'platforms/react');
  await mkdir(join(platform, 'ds-lib'), { recursive: true });
  // The bare name brings no command with it, so only the second entry turns up in the list.
  await writeFile(
    join(platform, 'platform.yml'),
    'scripts:\n  - lint\n  - {id: lint, command: sh, args: [-c, exit 2]}\n',
  );

  expect(await invoke('listScripts')).toEqual({ scripts: [{ id: 'lint', command: 'sh', args: ['-c', 'exit 2'] }] });
  // Not awaited yet, because the call stays open until the question in the window is answered by
  // the click below.
  const script = invoke('runScript', { id: 'lint' });
  await (await deskOf(main)).click('button:text-is("Run them")');
  expect(await script).toMatchObject({ id: 'lint', exitCode: 2, cwd: home });
  expect(await invoke('runScript')).toBe('run-script requires `id` or `command`');
  expect(await invoke('writeFile', { path: 'src/a.ts', content: 'a' })).toEqual({ ok: true, path: 'src/a.ts' });
  expect(await invoke('readFile', { path: 'src/a.ts' })).toEqual({ path: 'src/a.ts', content: 'a' });
  // Only src is listed although the project root also holds platforms, so these paths do not start
  // at the root.
  expect(await invoke('listDirectory')).toEqual({ path: '.', entries: [{ name: 'src', type: 'directory' }] });
  expect(await invoke('installDependency')).toBe('Missing or invalid packageName');
  expect(await invoke('fetchImage', { url: 'x', path: 'y' })).toBe('Not a valid URL: x');
  expect(await invoke('requestUpdateCheck')).toEqual({ ok: false, reason: 'not-packaged' });
  expect(await invoke('getCurrentVersion')).toBe('0.0.0-test');
});
