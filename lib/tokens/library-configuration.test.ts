/*
 * Holds the configuration template to the hashes and the shared rules that it depends on. One test
 * pins the last listed hash to the template's text, one renews configurations in fresh projects,
 * and one looks in the template for code from common/tokens.
 */
import { readFile } from 'node:fs/promises';
import { expect, it } from 'vitest';
import { freshProject } from '../../e2e/harness/project.ts';
import { resolveTemplatePath } from '../settings/template-path.ts';
import {
  hashOf,
  renewStyleDictionaryConfig,
  STYLE_DICTIONARY_CONFIG,
  TEMPLATE_HASHES,
} from './library-configuration.ts';

const template = await readFile(resolveTemplatePath('platforms', STYLE_DICTIONARY_CONFIG), 'utf8');

it('knows the present template: add its hash when you change it, so that libraries get the next one', () => {
  expect(TEMPLATE_HASHES.at(-1)).toBe(hashOf(template));
});

it('replaces an earlier configuration with its prefix, but none that its owner has touched', async () => {
  const former = (prefix: string) => `const prefix = process.env.SD_PREFIX ?? '${prefix}';\n`;
  // Renewal passes over the last hash, so the former text counts as replaceable only because the
  // template's hash follows it.
  const hashes = [hashOf(former('{{cssPrefix}}')), hashOf(template)];
  const renewed = async (text: string) => {
    const project = await freshProject({ [STYLE_DICTIONARY_CONFIG]: text });
    await renewStyleDictionaryConfig(project.root, hashes);
    return project.text(STYLE_DICTIONARY_CONFIG);
  };
  expect(await renewed(former('acme'))).toBe(template.replace('{{cssPrefix}}', 'acme'));
  const onWindows = (text: string) => text.replaceAll('\n', '\r\n');
  expect(await renewed(onWindows(former('')))).toBe(onWindows(template.replace('{{cssPrefix}}', '')));
  // One more line end changes the hash, so the text has to come back as it was.
  const touched = `${former('acme')}\n`;
  expect(await renewed(touched)).toBe(touched);
});

it('writes the same stylesheet when a library builds by itself', async () => {
  for (const name of ['css-value', 'css-sum']) {
    // All that follows the signature, to the end of the file, must stand in the template letter
    // for letter.
    const rule = await readFile(`common/tokens/${name}.ts`, 'utf8');
    expect(template).toContain(rule.slice(rule.indexOf('): boolean {') + '): boolean {'.length));
  }
  const [opacity] = /\.replace\(.*\\brgba.*\)/.exec(await readFile('common/tokens/css-color.ts', 'utf8')) ?? [];
  expect(template).toContain(opacity);
});
