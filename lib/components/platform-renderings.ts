/** The same components on every platform of a project. */
import { access } from 'node:fs/promises';
import { join, relative } from 'node:path';
import { parse } from 'yaml';
import { isFlatComponentLayout } from '../../common/components/component-file-names.ts';
import type { Deviation, PlatformComponentListing, RenderingSource } from '../../common/components/components.ts';
import { thirdPartyImports } from '../../common/components/outside-packages.ts';
import { isValidPlatformId, requirePlatformId } from '../../common/platforms/platform-ids.ts';
import { contractOf, type SpecContract } from '../../common/specs/spec-contract.ts';
import { yamlMistake } from '../../common/text/yaml-mistake.ts';
import { readTextLeniently } from '../files/atomic-file.ts';
import { portableRelative } from '../files/portable-path.ts';
import { componentIdOf } from '../layout/conformance-record.ts';
import { isPlatformInitialized, platformSourceDirs } from '../layout/library-root.ts';
import { readConventions, readPlatformYaml } from '../layout/platform-context.ts';
import { readPlatformsManifest } from '../layout/platforms-manifest.ts';
import { specsFolder } from '../layout/project-paths.ts';
import { platformLabel, sourceDirsOrNull } from '../platforms/platform-summary.ts';
import { readImplementationMetadata, summarizeConformance } from './component-metadata.ts';
import { collectExtraComponentFiles } from './extra-component-files.ts';
import { componentsIn, listedNames } from './library-components.ts';
import { packageFrameworks } from './package-frameworks.ts';
import { readRenderingTexts, recordRendering, renderingFiles, requireOwnTexts, textPaths } from './rendering-files.ts';
import { findSpecFile, readSpecForComponent, readSpecIndex } from './spec-files.ts';

/**
 * Records that a rendering follows the spec, as that stands or as `knownSpec` has it, or only what the designer approves
 * of it; answers its folder.
 */
export async function recordComponentConformanceForPlatform(
  projectRoot: string,
  platformId: string,
  name: string,
  componentId?: string | null,
  { knownSpec, approved }: { knownSpec?: string | undefined; approved?: readonly Deviation[] | undefined } = {},
): Promise<string> {
  const { conventions, componentsDir } = await namedPlatform(projectRoot, platformId);
  const files = renderingFiles(conventions, componentsDir, name);
  // Rejects when the component has no folder, before anything is recorded.
  await access(files.directory);
  // Any list of approved deviations, even an empty one, makes isCompared false; only leaving it
  // out records a full comparison.
  await recordRendering(projectRoot, files, { componentId, knownSpec, approved, isCompared: approved === undefined });
  return files.directory;
}

export async function readComponentFrom(projectRoot: string, platform: string, name: string): Promise<RenderingSource> {
  const { conventions, componentsDir, dsLibDir, text } = await namedPlatform(projectRoot, platform);
  const files = renderingFiles(conventions, componentsDir, name);
  const paths = Object.values(textPaths(files));
  // Awaited before any of the texts is read, so a refusal here ends the call with nothing
  // returned.
  await requireOwnTexts(projectRoot, paths);
  // Read ahead of the rest, because the component's id, which the search for its spec needs, comes
  // from this record.
  const metadata = await readImplementationMetadata(files.record);
  const componentId = componentIdOf(metadata, name);
  // These reads don't depend on each other. Under a flat layout no extra files are gathered;
  // otherwise the paths already covered by the texts are handed over relative to the component's
  // folder, without the ones that are absent.
  const [texts, spec, extraFiles] = await Promise.all([
    readRenderingTexts(files),
    readSpecForComponent(specsFolder(projectRoot), name, componentId),
    isFlatComponentLayout(conventions)
      ? []
      : collectExtraComponentFiles(
          files.directory,
          paths.flatMap((path) => (path ? relative(files.directory, path) : [])),
        ),
  ]);
  // Extra files count too, since a package may be imported only there. This is why the packages
  // are worked out after the reads above.
  const sources = [texts.tsx, texts.stories, texts.template, ...extraFiles.map(({ content }) => content)];
  const packages = await packageFrameworks(dsLibDir, thirdPartyImports(sources));
  return { platform, name, componentId, ...texts, spec, platformYaml: text, metadata, files: extraFiles, packages };
}

/** By platform id. */
export async function listAllPlatformComponents(
  projectRoot: string,
): Promise<Record<string, PlatformComponentListing>> {
  const specsDir = specsFolder(projectRoot);
  const { platforms } = await readPlatformsManifest(projectRoot);
  const specIndex = await readSpecIndex(specsDir);
  // Holds promises, not finished texts. Platforms are listed at the same time, and nothing is
  // awaited between the lookup and the set, so a second platform that asks for the same file gets
  // the read already under way: three platforms with the same Card cause one read.
  const specs = new Map<string, Promise<FoundSpec>>();
  const specOf = async (name: string, componentId: string) => {
    const file = findSpecFile(specIndex, name, componentId);
    if (file === null) return null;
    // Each platform asks for the same ones.
    const spec = specs.get(file) ?? readTextLeniently(join(specsDir, file)).then((text) => foundSpec(file, text));
    specs.set(file, spec);
    return spec;
  };
  // Ids that are not valid are left out without an error, before they can reach a path.
  const listings = platforms
    .filter(isValidPlatformId)
    .map(async (id) => [id, await listPlatform(projectRoot, id, specOf)] as const);
  return Object.fromEntries(await Promise.all(listings));
}

interface FoundSpec {
  file: string;
  text: string;
  /**
   * Works on demand and keeps its answer, so platforms that share this spec share the work as
   * well.
   */
  readContract(): SpecContract | null;
  /** Of its YAML. */
  mistake(): string | undefined;
}

/** Read as YAML, a hundred specs take a second. */
function foundSpec(file: string, text: string): FoundSpec {
  // Undefined means not worked out yet, while null is an answer: the text has no contract. Testing
  // for undefined keeps a null from being worked out again on each call.
  let contract: SpecContract | null | undefined;
  const readContract = () => {
    if (contract === undefined) contract = contractOf(text);
    return contract;
  };
  const mistake = () => {
    // A text that gave a contract needs no second parse to look for mistakes.
    if (readContract()) return undefined;
    try {
      // Only whether this throws matters; the result is dropped. A text that parses but has no
      // contract therefore reports no mistake. The log level keeps the parser's warnings off the
      // console.
      parse(text, { logLevel: 'error' });
      return undefined;
    } catch (error) {
      return `specs/${file} has ${yamlMistake(text, error)}`;
    }
  };
  return { file, text, readContract, mistake };
}

async function listPlatform(
  projectRoot: string,
  id: string,
  specOf: (name: string, componentId: string) => Promise<FoundSpec | null>,
): Promise<PlatformComponentListing> {
  // The error becomes a value, so that one platform with unreadable conventions is listed with its
  // problem instead of failing the list for all of them.
  const conventions = await readConventions(projectRoot, id).catch((error: Error) => error);
  const nothing = { initialized: false, awaitingSetup: false, components: [], componentStatus: {} };
  if (conventions instanceof Error) return { ...platformLabel(id, {}), ...nothing, problem: conventions.message };
  const label = platformLabel(id, conventions);
  // Null when the folders can't be told; the platform then appears under its label, without
  // components.
  const folders = sourceDirsOrNull(projectRoot, id, conventions);
  if (!folders) return { ...label, ...nothing };

  const { dsLibDir, componentsDir } = folders;
  // Starting from a resolved promise turns an error thrown directly by componentsIn into a
  // rejection, which the catch answers with an empty list.
  const [initialized, found] = await Promise.all([
    isPlatformInitialized(dsLibDir, conventions),
    // Components arrive from a teammate before the library's tools are installed.
    Promise.resolve()
      .then(() => componentsIn(conventions, componentsDir))
      .catch(() => []),
  ]);
  const components = listedNames(found);
  const summaries = components.map(async (name) => {
    const files = renderingFiles(conventions, componentsDir, name, found);
    const record = await readImplementationMetadata(files.record);
    // Waits for the record, whose id helps to choose the spec.
    const spec = await specOf(name, componentIdOf(record, name));
    const folder = portableRelative(componentsDir, files.directory);
    // The contract is passed as a function, not as a value, so it is worked out only if it is
    // called for. Without a spec the text is empty.
    const standing = summarizeConformance(name, record, spec?.text ?? '', spec?.readContract);
    const isAsRecorded = standing.specHash === standing.implementedSpecHash;
    // With equal hashes the spec is as it was when recorded, and the search for a YAML mistake,
    // the slow part, is skipped. After an edit the hashes differ and the text is checked.
    const specProblem = isAsRecorded ? undefined : spec?.mistake();
    // The specProblem key is absent, not undefined, when there is nothing to report.
    const summary = { ...standing, specFile: spec?.file ?? null, ...(specProblem && { specProblem }), folder };
    return [name, summary] as const;
  });
  return {
    ...label,
    initialized,
    awaitingSetup: !initialized && components.length > 0,
    components,
    componentStatus: Object.fromEntries(await Promise.all(summaries)),
  };
}

async function namedPlatform(projectRoot: string, platformId: string) {
  // Comes first, so that an id that is refused is never used to look for files.
  requirePlatformId(platformId);
  const { text, conventions } = await readPlatformYaml(projectRoot, platformId);
  return { text, conventions, ...platformSourceDirs(projectRoot, platformId, conventions) };
}
