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

/** SHA-256 of every text that the template has had, the present one last. */
export const TEMPLATE_HASHES = [
  '52e0843991abedf7160b2666dba1b9cca137f5818102864d082b7620eccd2d7b',
  'ffe53a38c0fb104679d485a81cb7e98043179ef64b5123fc5084636c9d45fce2',
  '61cfb99366a175b1a4e2f854918592a1c23709a783e2ac498af36de4aecd4187',
  '9417e47baf1871a5f1cf20a1008060fc973613a89361a0f73cf2eed728892fc1',
  'c17ebb90958ff5bbb14708135ab757c5307a71c1a9a5216fcb979899e4d222f3',
  'de316e3f1e8ce81337cae9055071cbca88d8fe0677f1ad6004aa4a66ea70f2e4',
  '61c3ce176a9a9424cd7fd8419ef3dad4cd3347e6219665928095f9add9a7b406',
  'e6a7eaed5254da62e2788bf2a76280b50da410e53f6585958f091d1c03f62e70',
  'a7e8c7a3531a9916eb389eb821e44950df78227d4cc75f77ab685c8c2db43b85',
  '50d4f926d56026664998a8164e87842927e707f023b21bd800b32514fbddc76f',
  '79800035472346cbd6cabc2ae3f623122dbeb0195206938ddc5b0bab63cb86fd',
  'f10997e0ae098b78e7dc8112937f33afa51162d48cebe9dc11abbb282aa6c0bc',
  '1635a175deda60870a24741e5f7540e5e7e6e301c6f492223ebd4e91f6fdd6b4',
  '5f6e7c5100163c47f8fdb65b9adb2ff1c08e974bbd999d8657e76084470da8d7',
  'c60d534811357caae1b8f119af7d0ef1b892950a52890e713e7b44b3ae95dbd1',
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
