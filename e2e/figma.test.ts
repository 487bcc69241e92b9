/*
 * Plays a Figma plugin against the real bridge, from the first greeting to the import of
 * variables. The bridge runs in the process of the test, so the test can move it to a free port
 * before the plugin connects. The plugin has to be allowed in Settings before its file can be
 * offered in the Tokens tab.
 */
import { expect, test } from 'vitest';
import { figmaPluginBridge } from '../lib/figma/plugin-bridge.ts';
import { FigmaPlugin } from '../stand-ins/figma-plugin.ts';
import { startForTest } from './harness/application.ts';
import { freePort } from './harness/ports.ts';
import { freshProject } from './harness/project.ts';

test('a plugin that is allowed in Settings brings the variables of its file to the tokens', async () => {
  const { root } = await freshProject({
    'tokens/brands.json': { active: 'default', brands: ['default'] },
    'tokens/default/primitive.tokens.json': { color: { brand: { $type: 'color', $value: '#2563eb' } } },
  });
  const { page } = await startForTest({ termsAcceptedVersion: '2.0', apiKey: 'sk-test', projectRoot: root });
  // Another studio of this machine may hold the plugin's own port.
  const port = await freePort();
  // The bridge is one shared object: it has to let go of its present port before it can listen on
  // the new one.
  await figmaPluginBridge.stop();
  figmaPluginBridge.start(undefined, port);

  await page.getByRole('button', { name: 'Settings' }).click();
  await page.getByRole('link', { name: 'Figma' }).click();
  // The text 'null' is what browsers send as the origin of a page that has an opaque one.
  const plugin = new FigmaPlugin({ port, origin: 'null' });
  await plugin.greet({ name: 'Harbour tickets' });
  await page.getByText('A Figma plugin running in “Harbour tickets” wants to connect to Corvalen.').waitFor();
  await page.getByRole('button', { name: 'Allow' }).click();
  // The state is sent only after the bridge has confirmed the connection.
  await plugin.heard('connected');
  plugin.send({ type: 'state', name: 'Harbour tickets', selection: [] });
  await page.getByText('Connected — Harbour tickets').waitFor();

  await page.getByRole('tab', { name: 'Tokens' }).click();
  await page.getByRole('button', { name: 'Import from Figma' }).click();
  await page.getByRole('button', { name: 'Import from open file: Harbour tickets' }).click();
  await page.getByText('Found 2 variables').waitFor();
  // The number of rows has to agree with the count in the message above.
  expect(await page.getByRole('dialog').getByRole('listitem').allInnerTexts()).toHaveLength(2);
});
