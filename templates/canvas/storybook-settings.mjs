/** What the library's Storybook is set up with, as far as the canvas goes by it. */
import { createRequire } from 'node:module';
import { dirname, isAbsolute, join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { loadConfigFromFile } from 'vite';
import { firstFile, messageOf, readText } from './paths.mjs';

/**
 * @typedef {object} StorybookMain
 * @property {string | null} file
 * @property {StorybookSettings} settings Empty for a file that is missing or can't be loaded.
 * @property {Error} [fault] Why it can't.
 */

/**
 * @typedef {Record<string, unknown> & { stories?: unknown, viteFinal?: ViteFinal }} StorybookSettings
 * @typedef {{ viteConfigPath?: string }} BuilderOptions
 * @typedef {import('vite').UserConfig} UserConfig
 * @typedef {(config: UserConfig, options: object) => UserConfig | Promise<UserConfig>} ViteFinal
 */

/**
 * @param {import('vite').ConfigEnv} env
 * @param {string} configDir
 * @returns {Promise<StorybookMain>}
 */
export async function readStorybookMain(env, configDir) {
  const file = firstFile(configDir, 'main', ['ts', 'mts', 'cts', 'js', 'mjs', 'cjs']);
  if (!file) return { file, settings: {} };
  // Storybook lends it to every such file. Up to version 9 its own set-up has modules call it, which have none.
  const lent = { configurable: true, value: createRequire(file) };
  Object.defineProperty(globalThis, 'require', lent);
  try {
    const loaded = await loadConfigFromFile(env, file, configDir, 'silent');
    return { file, settings: /** @type {StorybookSettings} */ (loaded?.config ?? {}) };
  } catch (error) {
    console.warn(`[corvalen-canvas] Could not read ${file}: ${messageOf(error)}`);
    return { file, settings: {}, fault: /** @type {Error} */ (error) };
  } finally {
    Reflect.deleteProperty(globalThis, 'require');
  }
}

/**
 * The Vite configuration that the project has its Storybook use in place of the library's own.
 * @param {StorybookSettings} settings
 * @param {string} configDir
 */
export function declaredViteConfig({ framework, core }, configDir) {
  const ofFramework = /** @type {{ options?: { builder?: BuilderOptions } } | undefined} */ (framework);
  const ofCore = /** @type {{ builder?: { options?: BuilderOptions } } | undefined} */ (core);
  const path = ofFramework?.options?.builder?.viteConfigPath ?? ofCore?.builder?.options?.viteConfigPath;
  return path ? resolve(dirname(configDir), path) : null;
}

/**
 * Of the framework that the project's Storybook names, by its package or by that package's folder. Up to Storybook 9 they
 * export it for `require` only.
 * @param {StorybookSettings} settings
 * @param {string} frameworkPackage
 * @param {string} from A file of the library.
 * @returns {Promise<{ viteFinal?: ViteFinal }>}
 */
async function loadPreset({ framework }, frameworkPackage, from) {
  const named = /** @type {{ name?: string } | undefined} */ (framework)?.name ?? framework;
  const name = typeof named === 'string' ? named : frameworkPackage;
  const folder = isAbsolute(name) ? join(name, 'package.json') : null;
  const packageName = folder ? JSON.parse(readText(folder)).name : name;
  const path = createRequire(folder ?? from).resolve(`${packageName}/preset`);
  const preset = await import(pathToFileURL(path).href);
  return preset.viteFinal ? preset : preset.default;
}

/**
 * Lets Storybook's framework package and the project change Vite's settings, as they do for Storybook itself. From
 * there come the descriptions of a component's props, too.
 * @param {UserConfig} config
 * @param {StorybookSettings} settings
 * @param {{ frameworkPackage: string, storybookConfigDir: string }} library
 * @returns {Promise<UserConfig>}
 */
export async function withStorybookSettings(config, settings, library, from = import.meta.url) {
  const { frameworkPackage, storybookConfigDir } = library;
  const options = {
    configType: 'DEVELOPMENT',
    configDir: storybookConfigDir,
    presets: {
      apply: async (/** @type {string} */ name, /** @type {object} */ usual) =>
        name === 'typescript'
          ? { reactDocgen: 'react-docgen', .../** @type {object | undefined} */ (settings.typescript) }
          : (settings[name] ?? usual),
    },
  };
  const steps = [async () => (await loadPreset(settings, frameworkPackage, from))?.viteFinal, () => settings.viteFinal];
  let result = config;
  for (const step of steps) {
    try {
      const viteFinal = await step();
      if (viteFinal) result = (await viteFinal(result, options)) ?? result;
    } catch (error) {
      console.warn(`[corvalen-canvas] Without some of Storybook's settings: ${messageOf(error)}`);
    }
  }
  return result;
}
