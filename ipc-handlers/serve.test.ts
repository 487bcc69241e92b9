/*
 * Checks that handlers refuse to work on a project folder that has gone, rather than create it
 * again. The project is opened through the settings, its folder is renamed, and one operation from
 * each of three services is then asked.
 */
import { existsSync } from 'node:fs';
import { rename } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { freshHome } from '../e2e/harness/project.ts';
import { writeSettings } from '../lib/settings/settings-store.ts';
import { registerComponentHandlers } from './components.ts';
import { registerPlatformHandlers } from './platforms.ts';
import type { Desktop } from './serve.ts';
import { registerTokenHandlers } from './tokens.ts';

test('a project that was moved away is not made anew in its old place', async () => {
  const home = await freshHome({ 'ds/platforms/platforms.json': { active: 'react', platforms: ['react'] } });
  const projectRoot = home.at('ds');
  await writeSettings({ projectRoot });
  const desktop = { shell: {}, window: {} } as Desktop;
  const services = [registerComponentHandlers, registerPlatformHandlers, registerTokenHandlers];
  // An operation name missing from this map would fail the test, as `rejects` needs a promise.
  const handlers = new Map(
    services.flatMap((register) => register(desktop)).map(({ operation, handler }) => [operation.name, handler]),
  );
  // The settings keep the old path, as when a user moves the folder by hand.
  await rename(projectRoot, home.at('moved'));
  for (const name of ['listAllPlatformComponents', 'listPlatforms', 'readTokenFiles']) {
    await expect(handlers.get(name)?.()).rejects.toThrow(`There is no folder ${projectRoot} any more.`);
  }
  expect(existsSync(projectRoot)).toBe(false);
});
