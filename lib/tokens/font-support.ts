import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { FontConfig } from '../../common/tokens/font-config.ts';
import type { TokenLayout } from '../../common/tokens/token-layout.ts';
import { isRecord, isSameValue } from '../../common/values/records.ts';
import { isFolder } from '../files/folders.ts';
import { InvalidJsonError, passOverInvalidJson, readJson, readJsonLeniently, updateJson } from '../files/json-file.ts';
import { leadsOut, requireWritable } from '../files/outward-links.ts';
import { openActiveBrand } from '../layout/brands-manifest.ts';
import { readCorvalenConfig } from '../layout/corvalen-config.ts';
import { brandDirPath } from '../layout/token-paths.ts';
import { resolveTemplatePath } from '../settings/template-path.ts';
import { FONT_BUILD_SCRIPT } from './library-configuration.ts';

export const FONT_CONFIG_FILENAME = 'fonts.json';

/** The script that libraries carry: the one place that knows how fonts.css is written. */
interface FontScript {
  readFontAssets(from: { brandDir: string; stackDocument: string; prefix: string }): Promise<FontAssets>;
  writeFontAssets(outputDir: string, assets: FontAssets): Promise<void>;
  normalizeFontConfig(stored: unknown): FontConfig;
}

interface FontAssets {
  css: string;
  /** `path` as configured, `source` on disk. */
  files: { path: string; source: string; asset: string }[];
}

const SCRIPT_PATH = resolveTemplatePath('platforms', FONT_BUILD_SCRIPT);
const fontScript = (): Promise<FontScript> => import(pathToFileURL(SCRIPT_PATH).href);

/** Never fails: a missing or broken file names no fonts. */
export async function readBrandFontConfig(brandDir: string): Promise<FontConfig> {
  const { normalizeFontConfig } = await fontScript();
  return normalizeFontConfig(await readJsonLeniently(join(brandDir, FONT_CONFIG_FILENAME)));
}

/** Saves the active brand's fonts. Keeps a file that holds no JSON: it may have taken its owner some work. */
export async function saveFonts(projectRoot: string, config: FontConfig): Promise<void> {
  const { layout, brand } = await openActiveBrand(projectRoot);
  const path = join(brandDirPath(layout, brand), FONT_CONFIG_FILENAME);
  await updateJson(path, (stored) => {
    if (isOtherContent(stored)) {
      throw new Error(
        `${path} holds something else than this brand's fonts, so they can't be saved. Rename that file.`,
      );
    }
    return config;
  });
}

/** The brand's fonts. In a token tree of Corvalen's own, a missing file is created and an untidy one put in order. */
export async function ensureBrandFontConfig(brandDir: string, layout: TokenLayout): Promise<FontConfig> {
  const isOurs = !layout.hostOwned && readCorvalenConfig(layout.projectRoot).fault === null;
  if (isOurs && (await isFolder(brandDir))) {
    const { normalizeFontConfig } = await fontScript();
    await updateJson(join(brandDir, FONT_CONFIG_FILENAME), (stored) => {
      const normal = normalizeFontConfig(stored);
      return isOtherContent(stored) || isSameValue(normal, stored) ? undefined : normal;
    }).catch(passOverInvalidJson);
  }
  return readBrandFontConfig(brandDir);
}

/** Why a brand seems to have no fonts: its file holds no JSON. Null when all is well. */
export async function fontConfigFault(brandDir: string): Promise<string | null> {
  return readJson(join(brandDir, FONT_CONFIG_FILENAME)).then(
    () => null,
    (error) => (error instanceof InvalidJsonError ? error.message : null),
  );
}

/** Whether a brand's `fonts.json`, if there is one, is what Corvalen calls so. */
export async function hasOwnFontConfig(brandDir: string): Promise<boolean> {
  return !isOtherContent(await readJsonLeniently(join(brandDir, FONT_CONFIG_FILENAME)));
}

/** Token trees of others have documents of this name too, with their font tokens. */
function isOtherContent(stored: unknown): boolean {
  return isRecord(stored) && Object.keys(stored).length > 0 && !('imports' in stored) && !('faces' in stored);
}

/** Writes a library's fonts.css and the font files beside it. */
export async function buildFontArtifacts(
  brandDir: string,
  libraryDir: string,
  stackDocument: string,
  prefix: string,
): Promise<void> {
  const { readFontAssets, writeFontAssets } = await fontScript();
  const assets = await readFontAssets({ brandDir, stackDocument, prefix });
  const stylesheets = join(libraryDir, 'src', 'tokens');
  // The script knows of no links, and empties this folder of other fonts.
  requireWritable(join(stylesheets, 'fonts'));
  for (const { path, source } of assets.files) {
    if (leadsOut(source)) {
      throw new Error(`The font ${path} is a link that leads out of the project. Put the file itself in its place.`);
    }
    if (!(await stat(source).catch(() => null))?.isFile()) throw new Error(`Missing font source: ${path}`);
  }
  await writeFontAssets(stylesheets, assets);
}
