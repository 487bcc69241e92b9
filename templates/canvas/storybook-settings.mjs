/** What the library's Storybook is set up with, as far as the canvas goes by it. */
import { createRequire } from 'node:module';
import { dirname, resolve } from 'node:path';
import { loadConfigFromFile } from 'vite';
import { firstFile, messageOf } from './paths.mjs';

/**
 * @typedef {object} StorybookMain
 * @property {string | null} file
 * @property {StorybookSettings} settings Empty for a file that is missing or can't be loaded.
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
  try {
    const loaded = await loadConfigFromFile(env, file, configDir, 'silent');
    return { file, settings: /** @type {StorybookSettings} */ (loaded?.config ?? {}) };
  } catch (error) {
    console.warn(`[corvalen-canvas] Could not read ${file}: ${messageOf(error)}`);
    return { file, settings: {} };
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
 * Up to Storybook 9 packages export their presets for `require` only.
 * @param {string} frameworkPackage
 */
async function loadPreset(frameworkPackage) {
  const preset = `${frameworkPackage}/preset`;
  try {
    return await import(preset);
  } catch (error) {
    if (/** @type {NodeJS.ErrnoException} */ (error).code !== 'ERR_PACKAGE_PATH_NOT_EXPORTED') throw error;
    return createRequire(import.meta.url)(preset);
  }
}

/**
 * Lets Storybook's framework package and the project change Vite's settings, as they do for Storybook itself. From
 * there come the descriptions of a component's props, too.
 * @param {UserConfig} config
 * @param {StorybookSettings} settings
 * @param {string} frameworkPackage
 * @returns {Promise<UserConfig>}
 */
export async function withStorybookSettings(config, settings, frameworkPackage) {
  const options = {
    configType: 'DEVELOPMENT',
    presets: {
      apply: async (/** @type {string} */ name, /** @type {object} */ usual) =>
        name === 'typescript'
          ? { reactDocgen: 'react-docgen', .../** @type {object | undefined} */ (settings.typescript) }
          : (settings[name] ?? usual),
    },
  };
  const steps = [async () => (await loadPreset(frameworkPackage)).viteFinal, () => settings.viteFinal];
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
