import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { managesTokens, type PlatformConventions } from '../../common/platforms/platform-conventions.ts';
import { formatLeftOut, type LeftOutToken, leaveOutFaults } from '../../common/tokens/left-out-tokens.ts';
import { overlayTokenTree, type TokenLayers } from '../../common/tokens/token-layers.ts';
import type { TokenLayout } from '../../common/tokens/token-layout.ts';
import { tokenPathToCssVar } from '../../common/tokens/token-names.ts';
import { findNameClashes, formatNameClashes } from '../../common/tokens/token-places.ts';
import { flattenTokens, referenceTarget } from '../../common/tokens/token-tree.ts';
import { inTurn } from '../files/atomic-file.ts';
import { readBrandsManifest } from '../layout/brands-manifest.ts';
import { requireReadableConfig } from '../layout/corvalen-config.ts';
import { declaredLibraryRoot, isScaffoldedLibraryDir } from '../layout/library-root.ts';
import { getActivePlatformContext, getPlatformContext } from '../layout/platform-context.ts';
import { readPlatformsManifest } from '../layout/platforms-manifest.ts';
import { type ProjectPaths, resolveProjectPaths } from '../layout/project-paths.ts';
import {
  brandDirPath,
  layerIds,
  layoutOfBrand,
  modeFilePath,
  overlayModes,
  stagedFileName,
  tokenFilePath,
} from '../layout/token-paths.ts';
import { requirePrograms } from '../permissions/approved-commands.ts';
import type { ProcessOutput } from '../process/run-process.ts';
import { noteBrokenReferences } from './broken-references.ts';
import { writeBrandResolver } from './build/brand-resolver.ts';
import { type BuildInput, composeBuildInput } from './build/build-input.ts';
import { runConfiguredTokenBuild } from './build/configured-build.ts';
import { buildStylesheets } from './build/library-stylesheets.ts';
import { formatOrphanWarning } from './build/mode-overlay.ts';
import { warningsIn } from './build/style-dictionary.ts';
import { buildFontArtifacts, readBrandFontConfig } from './font-support.ts';
import { renewFontBuildScript, renewStyleDictionaryConfig, STYLE_DICTIONARY_CONFIG } from './library-configuration.ts';
import { readTokenDocumentLeniently } from './read-document.ts';
import { findUnloadedFonts } from './unloaded-fonts.ts';

export interface TokenBuildReport {
  /** What the tokens themselves give reason to warn of, those that are left out among it; null for nothing. */
  warning: string | null;
  leftOut: LeftOutToken[];
  /** Fonts that the tokens name and nothing loads. */
  unloadedFonts: string[];
}

/**
 * Builds a brand's stylesheets, the active brand's by default, into every library of the project. Tries them all and
 * then fails with what went wrong in each.
 */
export function rebuildTokensAllPlatforms(projectRoot: string, brand?: string): Promise<TokenBuildReport> {
  return inBuildTurn(projectRoot, brand, async (paths, builtBrand) => {
    const { tokenLayout: layout } = paths;
    if (layout.build) {
      await runConfiguredTokenBuild(projectRoot, layout, builtBrand);
      const warning = inParagraphs(await warnOfFaults(layout, builtBrand), await warnOfClashes(layout, builtBrand));
      return { warning, leftOut: [], unloadedFonts: [] };
    }
    const { platforms } = await readPlatformsManifest(paths.platformsManifestPath);
    let input: Promise<PreparedInput> | undefined;
    let allowed: Promise<void> | undefined;
    const buildAll = async (prepare: () => Promise<PreparedInput>) => {
      input = undefined;
      const outcomes = await Promise.all(
        [...new Set(platforms)].map(async (id) => {
          try {
            const { dsLibDir, conventions } = await getPlatformContext(projectRoot, id);
            // A library at a declared place has a token build of its own; one without a configuration isn't set up.
            if (declaredLibraryRoot(conventions) !== null || !isConfigured(dsLibDir)) return [];
            allowed ??= requirePrograms(projectRoot);
            await allowed;
            input ??= prepare();
            return [{ ...(await buildLibrary(await input, dsLibDir)), libraryDir: dsLibDir }];
          } catch (error) {
            return [{ id, failure: (error as Error).message }];
          }
        }),
      );
      return outcomes.flat();
    };
    const outcomes = await buildAll(() => prepareInput(layout, builtBrand));
    const failures = outcomes.filter((outcome) => 'failure' in outcome);
    // The tokens are no reason, whatever may be wrong with them.
    await allowed;
    if (failures.length > 0) {
      // One reference that leads nowhere fails the whole build, and others' work would never show.
      const sound = await composeBuildInput(layout, builtBrand, { withBrokenReferences: true }).catch(() => null);
      const broken = sound?.leftOut.filter(({ cause }) => cause === 'target') ?? [];
      if (sound && broken.length > 0) await buildAll(async () => ({ ...sound, warning: null }));
      await noteBrokenReferences(projectRoot, broken);
      throw new Error(formatFailures(failures));
    }
    await noteBrokenReferences(projectRoot, []);
    if (!input) return { warning: NO_LIBRARY, leftOut: [], unloadedFonts: [] };
    const built = outcomes.filter((outcome) => 'stderr' in outcome);
    const { warning, leftOut } = await input;
    const brandLayout = layoutOfBrand(layout, builtBrand);
    const unloadedFonts = await findUnloadedFonts(
      await readLayersLeniently(layout, builtBrand),
      await readBrandFontConfig(brandDirPath(brandLayout, builtBrand)),
      built.map(({ libraryDir }) => libraryDir),
    );
    return {
      warning: inParagraphs(warning, ...warningsIn(built.map(({ stderr }) => stderr))),
      leftOut,
      unloadedFonts,
    };
  });
}

/** A mistake in the tokens fails every library, and is told once. */
function formatFailures(failures: { id: string; failure: string }[]): string {
  const byFailure = Map.groupBy(failures, ({ failure }) => failure);
  return [...byFailure].map(([text, all]) => `[${all.map(({ id }) => id).join(', ')}] ${text}`).join('\n\n');
}

const NO_LIBRARY =
  "No stylesheet was written, since no component library takes this project's tokens. Set up a platform, or name the project's own build as tokens.build in corvalen.yml.";

/** Whether there is anything to run for a library. One at a declared place builds its own, unless the project does it. */
export function hasTokenBuild(projectRoot: string, conventions: PlatformConventions): boolean {
  if (!managesTokens(conventions)) return false;
  return declaredLibraryRoot(conventions) === null || !!resolveProjectPaths(projectRoot).tokenLayout.build;
}

/** Builds a brand's stylesheets into one library, by default the active platform's. */
export function runStyleDictionaryBuild(
  projectRoot: string,
  brand?: string,
  libraryDir?: string,
): Promise<ProcessOutput> {
  return inBuildTurn(projectRoot, brand, async ({ tokenLayout: layout, platformsDir }, builtBrand) => {
    if (layout.build) return runConfiguredTokenBuild(projectRoot, layout, builtBrand);
    const library = libraryDir ?? (await getActivePlatformContext(projectRoot)).dsLibDir;
    if (!isScaffoldedLibraryDir(platformsDir, library)) {
      throw new Error(
        `No token build for this platform: its library at ${library} is not one Corvalen scaffolded. Declare the project's own build as tokens.build in corvalen.yml.`,
      );
    }
    if (!isConfigured(library)) {
      throw new Error(
        `No token build for this platform: ${join(library, STYLE_DICTIONARY_CONFIG)} does not exist. This project builds its tokens itself; run its own build to regenerate the stylesheets.`,
      );
    }
    await requirePrograms(projectRoot);
    return buildLibrary(await prepareInput(layout, builtBrand), library);
  });
}

/** Builds a brand of a copy of the documents into a copy of a library, also where the project has a build of its own. */
export async function buildCopiedTokens(
  layout: TokenLayout,
  brand: string,
  libraryDir: string,
): Promise<ProcessOutput> {
  return buildLibrary(await prepareInput(layout, brand), libraryDir);
}

type PreparedInput = BuildInput & { warning: string | null };

/** Builds of one project share its staging folders and libraries, so that each waits for those before it. */
function inBuildTurn<Result>(
  projectRoot: string,
  brand: string | undefined,
  build: (paths: ProjectPaths, brand: string) => Promise<Result>,
): Promise<Result> {
  return inTurn(projectRoot, async () => {
    requireReadableConfig(projectRoot);
    const paths = resolveProjectPaths(projectRoot);
    return build(paths, brand ?? (await readBrandsManifest(paths.tokenLayout)).active);
  });
}

async function prepareInput(project: TokenLayout, brand: string): Promise<PreparedInput> {
  const layout = layoutOfBrand(project, brand);
  const input = await composeBuildInput(layout, brand);
  await writeBrandResolver(layout, brand);
  const orphans = input.modes.flatMap((mode) => mode.orphans);
  const warning = inParagraphs(
    formatLeftOut(input.leftOut),
    formatOrphanWarning(layout, brand, orphans),
    await warnOfClashes(layout, brand),
  );
  if (warning) console.warn(`[tokens] ${warning}`);
  return { ...input, warning };
}

/** The project's own build reads the documents by itself, so nothing can be kept from it. */
async function warnOfFaults(layout: TokenLayout, brand: string): Promise<string | null> {
  const layers = await readLayersLeniently(layout, brand);
  const valuesAt = (documents: TokenLayers) =>
    leaveOutFaults(documents).leftOut.filter(({ cause }) => cause === 'value');
  const faults = valuesAt(layers);
  for (const mode of overlayModes(layout)) {
    const overlays = await readLayersLeniently(layout, brand, mode);
    const shown = [...layers].map(([id, base]) => [id, overlayTokenTree(base, overlays.get(id))] as const);
    const changed = valuesAt(new Map(shown.map(([id, { tree }]) => [id, tree])));
    const isOwn = ({ layer, path }: LeftOutToken) => new Map(shown).get(layer)?.overridden.has(path);
    faults.push(...changed.filter(isOwn).map((token) => ({ ...token, mode })));
  }
  return formatLeftOut(faults, "Warning: the project's own build was given values that can ruin a stylesheet:");
}

/** Whoever reads or builds a broken document tells of it. */
async function readLayersLeniently(project: TokenLayout, brand: string, mode?: string): Promise<TokenLayers> {
  const layout = layoutOfBrand(project, brand);
  const read = async (id: string) => {
    const path = mode === undefined ? tokenFilePath(layout, brand, id) : modeFilePath(layout, brand, id, mode);
    return [id, (path && (await readTokenDocumentLeniently(path))) || {}] as const;
  };
  return new Map(await Promise.all(layerIds(layout).map(read)));
}

async function warnOfClashes(layout: TokenLayout, brand: string): Promise<string | null> {
  const tokens = [...(await readLayersLeniently(layout, brand)).values()].flatMap((document) =>
    flattenTokens(document),
  );
  // Another spelling of the token that it refers to has the same value.
  const own = tokens.filter(({ path, token }) => {
    const target = referenceTarget(token.$value);
    return target === null || tokenPathToCssVar(target) !== tokenPathToCssVar(path);
  });
  return formatNameClashes(
    findNameClashes(
      own.map(({ path }) => path),
      layout.cssPrefix,
    ),
  );
}

const inParagraphs = (...texts: (string | null)[]) => texts.filter(Boolean).join('\n\n') || null;

async function buildLibrary(input: PreparedInput, libraryDir: string): Promise<ProcessOutput> {
  const { layout, dir, warning } = input;
  await renewStyleDictionaryConfig(libraryDir);
  await renewFontBuildScript(libraryDir);
  const { stdout, stderr } = await buildStylesheets(input, libraryDir);
  const shared = layout.layers.find((layer) => layer.shared);
  await buildFontArtifacts(dir, libraryDir, stagedFileName(shared?.id ?? 'primitive'), layout.cssPrefix);
  return { stdout, stderr: [stderr, warning].filter(Boolean).join('\n') };
}

function isConfigured(libraryDir: string): boolean {
  return existsSync(join(libraryDir, STYLE_DICTIONARY_CONFIG));
}
