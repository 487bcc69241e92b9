import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { inLineEndsOf } from '../../common/text/line-ends.ts';
import { renderStyleDictionaryConfig } from '../../common/tokens/css-prefix.ts';
import { readTextFile, updateFile, writeFileAtomic } from '../files/atomic-file.ts';
import { resolveTemplatePath } from '../settings/template-path.ts';

export const STYLE_DICTIONARY_CONFIG = 'style-dictionary.config.js';
export const FONT_BUILD_SCRIPT = 'build-font-assets.mjs';
/** Tells a font script that Corvalen wrote, and may replace, from the project's own. */
export const FONT_BUILD_SCRIPT_MARKER = 'Generated from tokens/<brand>/fonts.json.';

/** SHA-256 of the template's text in each version that was handed out, and of the present one, which comes last. */
export const TEMPLATE_HASHES = [
  'f10997e0ae098b78e7dc8112937f33afa51162d48cebe9dc11abbb282aa6c0bc',
  'a91b6ec6a48149fd915ff6bfa2a8391046527777c44eaf06e85d8ad8d2c7afb1',
];

const BAKED_PREFIX = /(?<=process\.env\.SD_PREFIX \?\? ')[^']*(?=')/;

/** Gives a library the configuration of its token build, in place of any that it has. */
export async function writeStyleDictionaryConfig(libraryDir: string, prefix: string): Promise<void> {
  await writeFileAtomic(
    join(libraryDir, STYLE_DICTIONARY_CONFIG),
    renderStyleDictionaryConfig(await template(), prefix),
  );
}

/** Replaces an earlier version of the configuration, with its faults, unless anyone has changed so much as a blank. */
export async function renewStyleDictionaryConfig(libraryDir: string, hashes = TEMPLATE_HASHES): Promise<void> {
  const path = join(libraryDir, STYLE_DICTIONARY_CONFIG);
  const text = (await readTextFile(path)) ?? '';
  const [prefix = ''] = BAKED_PREFIX.exec(text) ?? [];
  // Git on Windows gives the files that it checks out other line ends.
  const hash = hashOf(text.replace(BAKED_PREFIX, '{{cssPrefix}}').replaceAll('\r\n', '\n'));
  if (!hashes.slice(0, -1).includes(hash)) return;
  const renewed = (await template()).replaceAll('{{cssPrefix}}', () => prefix);
  await writeFileAtomic(path, inLineEndsOf(text, renewed));
}

/** Gives a library the present script for its fonts. The script itself says that changes in it are lost. */
export async function renewFontBuildScript(libraryDir: string): Promise<void> {
  const script = await readFile(resolveTemplatePath('platforms', FONT_BUILD_SCRIPT), 'utf8');
  await updateFile(join(libraryDir, 'scripts', FONT_BUILD_SCRIPT), (text) => {
    if (!text?.includes(FONT_BUILD_SCRIPT_MARKER)) return null;
    const [prefix = ''] = BAKED_PREFIX.exec(text) ?? [];
    const renewed = inLineEndsOf(
      text,
      script.replaceAll('{{cssPrefix}}', () => prefix),
    );
    return renewed === text ? null : renewed;
  });
}

export const hashOf = (text: string): string => createHash('sha256').update(text).digest('hex');

const template = () => readFile(resolveTemplatePath('platforms', STYLE_DICTIONARY_CONFIG), 'utf8');
