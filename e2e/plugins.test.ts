/*
 * Follows a plugin from the moment its manifest is laid into the home folder: it is found by a
 * rescan, switched on, connected, offered as a provider, and called as a tool.
 */
import { expect, onTestFinished, test } from 'vitest';
import { startForTest } from './harness/application.ts';
import { pluginFile, pluginWithServer, runningServers } from './harness/plugins.ts';
import { freshProject, Project } from './harness/project.ts';

test('a plugin that is dropped into its folder serves the agent until the studio quits', async () => {
  const { root } = await freshProject({ 'tokens/colour.json': {} });
  const noted = await freshProject();
  // These hooks run in reverse order, so whatever startForTest registers later is cleaned up
  // before the servers are counted.
  onTestFinished(async () => expect(await runningServers(noted)).toEqual([]));
  const settings = { termsAcceptedVersion: '2.0', apiKey: 'sk-stand-in', projectRoot: root };
  const { page, home } = await startForTest(settings);
  const aiProviders = [{ id: 'local', name: 'Local', type: 'openai', models: ['small'] }];
  const manifest = { ...pluginWithServer('acme', 'stubborn', { PIDS: noted.at('pids') }), name: 'Acme', aiProviders };
  await new Project(home).lay({ [pluginFile('acme')]: manifest });

  await page.getByRole('button', { name: 'Settings' }).click();
  await page.getByRole('link', { name: 'Plugins' }).click();
  await page.getByText('No plugins installed.').waitFor();
  // The manifest arrived after the start, so the list stays empty until this rescan.
  await page.getByRole('button', { name: 'Rescan' }).click();
  await page.getByRole('switch', { name: 'Acme' }).click({ force: true });
  await page.getByText('Connected').waitFor();
  expect(await runningServers(noted)).toHaveLength(1);
  await page.getByRole('link', { name: 'AI Provider' }).click();
  // An option in a closed list doesn't count as visible, so the wait is only for an enabled one in
  // the page.
  await page.getByRole('option', { name: 'Acme: Local', disabled: false }).waitFor({ state: 'attached' });
  const answer = await page.evaluate(() =>
    window.loomDesk?.invoke('callPluginTool', { name: 'acme__echo', input: { words: 'hello' } }),
  );
  expect(answer).toMatchObject({ content: [{ text: '{"name":"echo","input":{"words":"hello"}}' }] });
});
