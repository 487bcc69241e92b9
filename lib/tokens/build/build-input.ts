import { copyFile, cp, mkdir, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { TokenLayout } from '../../../common/tokens/token-layout.ts';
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
import { mergeLegacyPrimitivesIntoShared } from './legacy-palette.ts';
import { applyModeOverlay, type ModeOrphan, type OverlaidTree } from './mode-overlay.ts';

/** What every library's build of a brand reads. Its folders hold one document a layer, under uniform names. */
export interface BuildInput {
  layout: TokenLayout;
  brand: string;
  dir: string;
  modes: ModeInput[];
}

export interface ModeInput {
  mode: string;
  dir: string;
  /** Number of tokens that the mode changes. */
  changes: number;
  orphans: ModeOrphan[];
}

export async function composeBuildInput(layout: TokenLayout, brand: string): Promise<BuildInput> {
  const dir = await composeBrandBuildDir(layout, brand);
  const modes: ModeInput[] = [];
  if (layerIds(layout).some((id) => layerHasModes(layout, id))) {
    for (const mode of overlayModes(layout)) modes.push(await composeModeBuildDir(layout, brand, mode));
  }
  return { layout, brand, dir, modes };
}

/** Answers the brand's own folder when the build can read it as it is, else a staged copy. */
export async function composeBrandBuildDir(layout: TokenLayout, brand: string): Promise<string> {
  const own = brandDirPath(layout, brand);
  if (!layout.requiresStaging) {
    if (!layout.modes && brand === layout.defaultBrand && (await holdsExactlyTheLayers(layout, own))) return own;
    await mergeLegacyPrimitivesIntoShared(layout, brand);
  }

  const staged = directoryBelow(layout.stagingDir, brand);
  await emptyFolder(layout, staged);
  for (const id of layerIds(layout)) {
    const path = tokenFilePath(layout, brand, id) as string;
    // A broken document is told here, since the build would name its copy.
    const document = await readTokenDocument(path, `Token layer "${id}"`);
    if (document) await writeJson(join(staged, stagedFileName(id)), document);
  }
  await copyFile(join(own, FONT_CONFIG_FILENAME), join(staged, FONT_CONFIG_FILENAME)).catch(passOver('ENOENT'));
  await cp(join(own, 'fonts'), join(staged, 'fonts'), { recursive: true }).catch(passOver('ENOENT'));
  return staged;
}

/** The layers' documents with a mode's overlays applied. */
async function composeModeBuildDir(layout: TokenLayout, brand: string, mode: string): Promise<ModeInput> {
  const dir = directoryBelow(join(directoryBelow(layout.stagingDir, brand), 'modes'), mode);
  await emptyFolder(layout, dir);
  const overlaid: (OverlaidTree & { layer: string; overlayPath: string | null })[] = [];
  for (const layer of layerIds(layout)) {
    const base = await readTokenDocument(tokenFilePath(layout, brand, layer) as string, `Token layer "${layer}"`);
    if (!base) continue;
    const overlayPath = modeFilePath(layout, brand, layer, mode);
    const overlay =
      overlayPath && (await readTokenDocument(overlayPath, `Token overlay "${layer}" for mode "${mode}"`));
    const merged = applyModeOverlay(base, overlay || {}, mode);
    overlaid.push({ ...merged, layer, overlayPath });
    await writeJson(join(dir, stagedFileName(layer)), merged.tree);
  }
  // Layers may have one file for their overrides.
  const isOfAnother = (path: string, file: string | null) =>
    overlaid.some(({ overlayPath, applied }) => overlayPath === file && applied.some((one) => isWithin(one, path)));
  return {
    mode,
    dir,
    changes: overlaid.reduce((sum, { applied }) => sum + applied.length, 0),
    orphans: overlaid.flatMap(({ layer, overlayPath, orphans }) =>
      orphans.filter((path) => !isOfAnother(path, overlayPath)).map((path) => ({ mode, layer, path })),
    ),
  };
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
