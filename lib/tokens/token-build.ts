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
import { declaredLibraryRoot, isScaffoldedLibraryDir } from '../layout/library-root.ts';
import { getActivePlatformContext, getPlatformContext } from '../layout/platform-context.ts';
import { readPlatformsManifest } from '../layout/platforms-manifest.ts';
import { requireTokenLayout, resolveTokenLayout } from '../layout/token-layout.ts';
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
import { findUnloadedFonts } from './build/unloaded-fonts.ts';
import { buildFontArtifacts, readBrandFontConfig } from './font-support.ts';
import { renewFontBuildScript, renewStyleDictionaryConfig, STYLE_DICTIONARY_CONFIG } from './library-configuration.ts';
import { readTokenDocumentLeniently } from './read-document.ts';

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
  return inBuildTurn(projectRoot, brand, async (layout, builtBrand) => {
    if (layout.build) {
      await runConfiguredTokenBuild(projectRoot, layout, builtBrand);
      const layers = await readLayersLeniently(layout, builtBrand);
      const warning = inParagraphs(await warnOfFaults(layout, builtBrand, layers), warnOfClashes(layout, layers));
      return { warning, leftOut: [], unloadedFonts: [] };
    }
    const found = await findLibraries(projectRoot);
    const unusable = found.filter((one) => 'failure' in one);
    const libraries = found.filter((one) => 'libraryDir' in one);
    if (libraries.length === 0) {
      if (unusable.length > 0) throw new Error(formatFailures(unusable));
      await noteBrokenReferences(projectRoot, []);
      return { warning: NO_LIBRARY, leftOut: [], unloadedFonts: [] };
    }
    await requirePrograms(projectRoot);
    const input = prepareInput(layout, builtBrand);
    const outcomes = await buildEach(libraries, input);
    const failures = [...unusable, ...outcomes.filter((outcome) => 'failure' in outcome)];
    if (failures.length > 0) {
      // One reference that leads nowhere fails the whole build, and others' work would never show.
      const sound = await composeBuildInput(layout, builtBrand, { withBrokenReferences: true }).catch(() => null);
      const broken = sound?.leftOut.filter(({ cause }) => cause === 'target') ?? [];
      if (sound && broken.length > 0) await buildEach(libraries, Promise.resolve({ ...sound, warning: null }));
      await noteBrokenReferences(projectRoot, broken);
      throw new Error(formatFailures(failures));
    }
    await noteBrokenReferences(projectRoot, []);
    const { warning, leftOut, documents } = await input;
    const unloadedFonts = await findUnloadedFonts(
      documents,
      await readBrandFontConfig(brandDirPath(layout, builtBrand)),
      libraries.map(({ libraryDir }) => libraryDir),
    );
    const remarks = warningsIn(outcomes.flatMap((outcome) => ('stderr' in outcome ? outcome.stderr : [])));
    return { warning: inParagraphs(warning, ...remarks), leftOut, unloadedFonts };
  });
}

interface Library {
  id: string;
  libraryDir: string;
}

interface Failure {
  id: string;
  failure: string;
}

const failureOf = (id: string, error: unknown): Failure => ({ id, failure: (error as Error).message });

/** Those that take the project's tokens, and the platforms that can't be read. */
async function findLibraries(projectRoot: string): Promise<(Library | Failure)[]> {
  const { platforms } = await readPlatformsManifest(projectRoot);
  const found = [...new Set(platforms)].map(async (id) => {
    try {
      const { dsLibDir, conventions } = await getPlatformContext(projectRoot, id);
      // A library at a declared place has a token build of its own; one without a configuration isn't set up.
      return declaredLibraryRoot(conventions) !== null || !isConfigured(dsLibDir) ? [] : { id, libraryDir: dsLibDir };
    } catch (error) {
      return failureOf(id, error);
    }
  });
  return (await Promise.all(found)).flat();
}

function buildEach(libraries: Library[], input: Promise<PreparedInput>): Promise<(ProcessOutput | Failure)[]> {
  return Promise.all(
    libraries.map(async ({ id, libraryDir }) => {
      try {
        return await buildLibrary(await input, libraryDir);
      } catch (error) {
        return failureOf(id, error);
      }
    }),
  );
}

/** A mistake in the tokens fails every library, and is told once. */
function formatFailures(failures: Failure[]): string {
  const byFailure = Map.groupBy(failures, ({ failure }) => failure);
  return [...byFailure].map(([text, all]) => `[${all.map(({ id }) => id).join(', ')}] ${text}`).join('\n\n');
}

const NO_LIBRARY =
  "No stylesheet was written, since no component library takes this project's tokens. Set up a platform, or name the project's own build as tokens.build in corvalen.yml.";

/** Whether there is anything to run for a library. One at a declared place builds its own, unless the project does it. */
export function hasTokenBuild(projectRoot: string, conventions: PlatformConventions): boolean {
  if (!managesTokens(conventions)) return false;
  return declaredLibraryRoot(conventions) === null || !!resolveTokenLayout(projectRoot).build;
}

/** Builds a brand's stylesheets into one library, by default the active platform's. */
export function runStyleDictionaryBuild(
  projectRoot: string,
  brand?: string,
  libraryDir?: string,
): Promise<ProcessOutput> {
  return inBuildTurn(projectRoot, brand, async (layout, builtBrand) => {
    if (layout.build) return runConfiguredTokenBuild(projectRoot, layout, builtBrand);
    const library = libraryDir ?? (await getActivePlatformContext(projectRoot)).dsLibDir;
    if (!isScaffoldedLibraryDir(projectRoot, library)) {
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
  return buildLibrary(await prepareInput(layoutOfBrand(layout, brand), brand), libraryDir);
}

type PreparedInput = BuildInput & { warning: string | null };

/** Builds of one project share its staging folders and libraries, so that each waits for those before it. */
function inBuildTurn<Result>(
  projectRoot: string,
  brand: string | undefined,
  build: (layout: TokenLayout, brand: string) => Promise<Result>,
): Promise<Result> {
  return inTurn(projectRoot, async () => {
    const layout = requireTokenLayout(projectRoot);
    const builtBrand = brand ?? (await readBrandsManifest(layout)).active;
    return build(layoutOfBrand(layout, builtBrand), builtBrand);
  });
}

async function prepareInput(layout: TokenLayout, brand: string): Promise<PreparedInput> {
  const input = await composeBuildInput(layout, brand);
  await writeBrandResolver(layout, brand);
  const orphans = input.modes.flatMap((mode) => mode.orphans);
  const warning = inParagraphs(
    formatLeftOut(input.leftOut),
    formatOrphanWarning(layout, brand, orphans),
    warnOfClashes(layout, input.documents),
  );
  if (warning) console.warn(`[tokens] ${warning}`);
  return { ...input, warning };
}

/** The project's own build reads the documents by itself, so nothing can be kept from it. */
async function warnOfFaults(layout: TokenLayout, brand: string, layers: TokenLayers): Promise<string | null> {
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
async function readLayersLeniently(layout: TokenLayout, brand: string, mode?: string): Promise<TokenLayers> {
  const read = async (id: string) => {
    const path = mode === undefined ? tokenFilePath(layout, brand, id) : modeFilePath(layout, brand, id, mode);
    return [id, (path && (await readTokenDocumentLeniently(path))) || {}] as const;
  };
  return new Map(await Promise.all(layerIds(layout).map(read)));
}

function warnOfClashes({ cssPrefix }: TokenLayout, layers: TokenLayers): string | null {
  const tokens = [...layers.values()].flatMap((document) => flattenTokens(document));
  // Another spelling of the token that it refers to has the same value.
  const own = tokens.filter(({ path, token }) => {
    const target = referenceTarget(token.$value);
    return target === null || tokenPathToCssVar(target) !== tokenPathToCssVar(path);
  });
  const paths = own.map(({ path }) => path);
  return formatNameClashes(findNameClashes(paths, cssPrefix));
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
