import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { inLineEndsOf } from '../../common/text/line-ends.ts';
import { renderStyleDictionaryConfig } from '../../common/tokens/css-prefix.ts';
import { updateFile, writeFileAtomic } from '../files/atomic-file.ts';
import { resolveTemplatePath } from '../settings/template-path.ts';

export const STYLE_DICTIONARY_CONFIG = 'style-dictionary.config.js';
export const FONT_BUILD_SCRIPT = 'build-font-assets.mjs';
/** Tells a font script that Corvalen wrote, and may replace, from the project's own. */
const FONT_BUILD_SCRIPT_MARKER = 'Generated from tokens/<brand>/fonts.json.';

/** SHA-256 of the template's text in each version that was handed out, and of the present one, which comes last. */
export const TEMPLATE_HASHES = [
  'f10997e0ae098b78e7dc8112937f33afa51162d48cebe9dc11abbb282aa6c0bc',
  'a91b6ec6a48149fd915ff6bfa2a8391046527777c44eaf06e85d8ad8d2c7afb1',
];

const BAKED_PREFIX = /(?<=process\.env\.SD_PREFIX \?\? ')[^']*(?=')/;

/** Gives a library the configuration of its token build, in place of any that it has. */
export function writeStyleDictionaryConfig(libraryDir: string, prefix: string): Promise<void> {
  return writeFromTemplate(configurationIn(libraryDir), prefix);
}

/** Gives a library the script that writes its fonts without Corvalen. */
export function writeFontBuildScript(libraryDir: string, prefix: string): Promise<void> {
  return writeFromTemplate(fontScriptIn(libraryDir), prefix);
}

/** Replaces an earlier version of the configuration, with its faults, unless anyone has changed so much as a blank. */
export function renewStyleDictionaryConfig(libraryDir: string, hashes = TEMPLATE_HASHES): Promise<void> {
  return renew(configurationIn(libraryDir), (text) => {
    // Git on Windows gives the files that it checks out other line ends.
    const plain = text.replace(BAKED_PREFIX, '{{cssPrefix}}').replaceAll('\r\n', '\n');
    return hashes.slice(0, -1).includes(hashOf(plain));
  });
}

/** Gives a library the present script for its fonts. The script itself says that changes in it are lost. */
export function renewFontBuildScript(libraryDir: string): Promise<void> {
  return renew(fontScriptIn(libraryDir), (text) => text.includes(FONT_BUILD_SCRIPT_MARKER));
}

const configurationIn = (libraryDir: string) => join(libraryDir, STYLE_DICTIONARY_CONFIG);
const fontScriptIn = (libraryDir: string) => join(libraryDir, 'scripts', FONT_BUILD_SCRIPT);

async function writeFromTemplate(path: string, prefix: string): Promise<void> {
  await writeFileAtomic(path, renderStyleDictionaryConfig(await templateOf(path), prefix));
}

/** The library keeps its prefix. */
function renew(path: string, isOurs: (text: string) => boolean): Promise<void> {
  return updateFile(path, async (text) => {
    if (text === null || !isOurs(text)) return null;
    const [prefix = ''] = BAKED_PREFIX.exec(text) ?? [];
    const template = await templateOf(path);
    const renewed = inLineEndsOf(
      text,
      template.replaceAll('{{cssPrefix}}', () => prefix),
    );
    return renewed === text ? null : renewed;
  });
}

const templateOf = (path: string) => readFile(resolveTemplatePath('platforms', basename(path)), 'utf8');

export const hashOf = (text: string): string => createHash('sha256').update(text).digest('hex');
