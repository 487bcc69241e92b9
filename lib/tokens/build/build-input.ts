import { copyFile, cp, mkdir, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import {
  type LeaveOutOptions,
  type LeftOutToken,
  leaveOutFaults,
  type SoundTokens,
} from '../../../common/tokens/left-out-tokens.ts';
import type { TokenLayers } from '../../../common/tokens/token-layers.ts';
import type { TokenLayout } from '../../../common/tokens/token-layout.ts';
import type { TokenDocument } from '../../../common/tokens/token-tree.ts';
import { passOver } from '../../files/expected-failure.ts';
import { rm } from '../../files/held-files.ts';
import { writeJson } from '../../files/json-file.ts';
import { resolveInsideThroughLinks } from '../../files/resolve-inside.ts';
import {
  brandDirPath,
  directoryBelow,
  layerHasModes,
  layerIds,
  modeFilePath,
  overlayModes,
  stagedFileName,
  tokenFilePath,
} from '../../layout/token-paths.ts';
import { FONT_CONFIG_FILENAME } from '../font-support.ts';
import { isDtcgDocument, readTokenDocument } from '../read-document.ts';
import { asRead } from './as-read.ts';
import { mergeLegacyPrimitivesIntoShared } from './legacy-palette.ts';
import { applyModeOverlay, type ModeOrphan, type OverlaidTree } from './mode-overlay.ts';

/** What every library's build of a brand reads. Its folders hold one document a layer, under uniform names. */
export interface BuildInput {
  layout: TokenLayout;
  dir: string;
  /** What the layers' files hold. */
  documents: TokenLayers;
  modes: ModeInput[];
  /** What the documents hold and no stylesheet gets. */
  leftOut: LeftOutToken[];
}

export interface ModeInput {
  mode: string;
  dir: string;
  /** Number of tokens that the mode changes. */
  changes: number;
  orphans: ModeOrphan[];
}

export async function composeBuildInput(
  layout: TokenLayout,
  brand: string,
  options: Pick<LeaveOutOptions, 'withBrokenReferences'> = {},
): Promise<BuildInput> {
  if (!layout.requiresStaging) await mergeLegacyPrimitivesIntoShared(layout, brand);
  const layers = await readLayers(layout, brand);
  const sound = leaveOutFaults(layers, options);
  const dir = await composeBrandBuildDir(layout, brand, layers, sound);
  const modes: ModeInput[] = [];
  const leftOut = [...sound.leftOut];
  if (layerIds(layout).some((id) => layerHasModes(layout, id))) {
    for (const mode of overlayModes(layout)) {
      const composed = await composeModeBuildDir(layout, brand, mode, layers, { ...options, instead: sound.layers });
      modes.push(composed.input);
      leftOut.push(...composed.leftOut);
    }
  }
  return { layout, dir, documents: layers, modes, leftOut };
}

/** A broken document is told here, since the build would name its copy. Missing ones are left out. */
async function readLayers(layout: TokenLayout, brand: string): Promise<TokenLayers> {
  const layers = new Map<string, TokenDocument>();
  for (const id of layerIds(layout)) {
    const document = await readTokenDocument(tokenFilePath(layout, brand, id) as string, `Token layer "${id}"`);
    if (document) layers.set(id, document);
  }
  return layers;
}

/** Answers the brand's own folder when the build can read it as it is, else a staged copy. */
async function composeBrandBuildDir(
  layout: TokenLayout,
  brand: string,
  layers: TokenLayers,
  sound: SoundTokens,
): Promise<string> {
  const own = brandDirPath(layout, brand);
  const toRead = asRead(sound.layers);
  const isAsItWas = [...layers].every(([id, document]) => toRead.get(id) === document);
  const isDefault = !layout.requiresStaging && !layout.modes && brand === layout.defaultBrand;
  if (isDefault && isAsItWas && (await holdsExactlyTheLayers(layout, own))) return own;

  const staged = directoryBelow(layout.stagingDir, brand);
  await emptyFolder(layout, staged);
  await writeLayers(staged, toRead);
  await copyFile(join(own, FONT_CONFIG_FILENAME), join(staged, FONT_CONFIG_FILENAME)).catch(passOver('ENOENT'));
  await cp(join(own, 'fonts'), join(staged, 'fonts'), { recursive: true }).catch(passOver('ENOENT'));
  return staged;
}

async function writeLayers(folder: string, layers: TokenLayers): Promise<void> {
  for (const [id, document] of layers) {
    await writeJson(join(folder, stagedFileName(id)), document, { isLasting: false });
  }
}

/** The layers' documents with a mode's overlays applied. Where one of those is at fault, the default value stays. */
async function composeModeBuildDir(
  layout: TokenLayout,
  brand: string,
  mode: string,
  layers: TokenLayers,
  options: LeaveOutOptions,
): Promise<{ input: ModeInput; leftOut: LeftOutToken[] }> {
  const dir = directoryBelow(join(directoryBelow(layout.stagingDir, brand), 'modes'), mode);
  await emptyFolder(layout, dir);
  const overlaid: (OverlaidTree & { layer: string; overlayPath: string | null })[] = [];
  for (const [layer, base] of layers) {
    const overlayPath = modeFilePath(layout, brand, layer, mode);
    const overlay =
      overlayPath && (await readTokenDocument(overlayPath, `Token overlay "${layer}" for mode "${mode}"`));
    overlaid.push({ ...applyModeOverlay(base, overlay || {}, mode), layer, overlayPath });
  }
  const merged = leaveOutFaults(new Map(overlaid.map(({ layer, tree }) => [layer, tree])), options);
  await writeLayers(dir, asRead(merged.layers));
  const isChanged = ({ layer, path }: LeftOutToken) =>
    overlaid.some((one) => one.layer === layer && one.applied.includes(path));
  // The others are told of already.
  const leftOut = merged.leftOut.filter(isChanged).map((token) => ({ ...token, mode }));
  // Layers may have one file for their overrides.
  const isOfAnother = (path: string, file: string | null) =>
    overlaid.some(({ overlayPath, applied }) => overlayPath === file && applied.some((one) => isWithin(one, path)));
  const input = {
    mode,
    dir,
    changes: overlaid.reduce((sum, { applied }) => sum + applied.length, -leftOut.length),
    orphans: overlaid.flatMap(({ layer, overlayPath, orphans }) =>
      orphans.filter((path) => !isOfAnother(path, overlayPath)).map((path) => ({ mode, layer, path })),
    ),
  };
  return { input, leftOut };
}

const isWithin = (path: string, group: string) => path === group || path.startsWith(`${group}.`);

/** The build reads every `*.tokens.json` of its folder: none may be missing and none may be another's. */
async function holdsExactlyTheLayers(layout: TokenLayout, folder: string): Promise<boolean> {
  const ids = layerIds(layout);
  if (ids.some((id) => tokenFilePath(layout, layout.defaultBrand, id) !== join(folder, stagedFileName(id)))) {
    return false;
  }
  const names = await readdir(folder).catch(() => []);
  const expected = new Set(ids.map(stagedFileName));
  const documents = names.filter((name) => name.endsWith('.tokens.json'));
  if (!documents.every((name) => expected.has(name))) return false;
  return (await Promise.all(documents.map((name) => isDtcgDocument(join(folder, name))))).every(Boolean);
}

/** Names of brands and modes come from files, and so may a link on the way. */
async function emptyFolder(layout: TokenLayout, folder: string): Promise<void> {
  const owner = layout.hostOwned ? layout.projectRoot : layout.baseDir;
  if ((await resolveInsideThroughLinks(folder, owner)) === null) {
    throw new Error(`${folder} leads out of this project, so no tokens are built there. Remove the link on its way.`);
  }
  await rm(folder, { recursive: true, force: true });
  await mkdir(folder, { recursive: true });
}
