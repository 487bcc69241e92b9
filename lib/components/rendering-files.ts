/** The files of one component or recipe in a platform's library, and the record that follows from them. */
import { basename, join, relative } from 'node:path';
import { type ComponentFileNames, componentFileNames } from '../../common/components/component-file-names.ts';
import { NAME_TOKENS } from '../../common/components/component-names.ts';
import type { ComponentTexts } from '../../common/components/components.ts';
import { conventionText, type PlatformConventions } from '../../common/platforms/platform-conventions.ts';
import { inLineEndsOf } from '../../common/text/line-ends.ts';
import type { Saved } from '../../common/values/saved.ts';
import { readTextLeniently } from '../files/atomic-file.ts';
import { portableRelative } from '../files/portable-path.ts';
import { resolveAndValidatePath, resolveInsideThroughLinks } from '../files/resolve-inside.ts';
import { saveTexts } from '../files/save-texts.ts';
import { nextComponentId } from '../layout/conformance-record.ts';
import { storybookCwd } from '../layout/library-root.ts';
import type { PlatformContext } from '../layout/platform-context.ts';
import { specsFolder } from '../layout/project-paths.ts';
import { requireConsentToTexts } from '../permissions/change-consent.ts';
import { requireReadable } from '../permissions/file-access.ts';
import {
  type RecordedComparison,
  readImplementationMetadata,
  writeImplementationMetadata,
} from './component-metadata.ts';
import {
  assertAddressableComponentName,
  canonicalComponentName,
  componentDirFor,
  recordIn,
  sharesFolder,
} from './component-paths.ts';
import { componentNamed, componentsAround, type GroupedFiles } from './library-components.ts';
import { ownSource, ownStories, ownStyle, sharedFiles, spelledAsThere } from './own-files.ts';
import { readSpecForComponent } from './spec-files.ts';

/** All paths are absolute; null stands for a kind of file that the platform doesn't have. */
export interface RenderingFiles {
  /** As the layout spells it. */
  name: string;
  directory: string;
  /** Others' files lie there, too, or may: nothing was found there yet that is its own. */
  isShared: boolean;
  source: string;
  style: string;
  stories: string;
  template: string | null;
  schema: string | null;
  /** The conformance record; recipes have none. */
  record: string;
}

/**
 * Fails for a name or a pattern that leads out of the component's folder: `platform.yml` arrives by sync too. Whoever asks
 * about several has looked for the `components` once.
 */
export function renderingFiles(
  conventions: PlatformConventions,
  componentsDir: string,
  askedName: string,
  components = componentsAround(conventions, componentsDir, askedName),
): RenderingFiles {
  assertAddressableComponentName(askedName);
  const found = sharesFolder(conventions) ? undefined : componentNamed(conventions, components, askedName);
  const directory = found ? join(componentsDir, found.folder) : componentDirFor(conventions, componentsDir, askedName);
  if (found?.grouped) return groupedFiles(directory, askedName, found.grouped);
  const isAsAsked = !sharesFolder(conventions) && basename(directory) === askedName;
  const name = isAsAsked ? askedName : canonicalComponentName(conventions, askedName);
  const files = componentFileNames(conventions, name);
  const inside = (file: string) => {
    const path = resolveAndValidatePath(join(directory, file), directory);
    if (path !== null && path !== directory) return path;
    throw new Error(
      `platform.yml names the file "${file}", which leads out of the component's folder. Correct the patterns under "output" there.`,
    );
  };
  const usual = { source: inside(files.source), style: inside(files.style), stories: inside(files.story) };
  const isShared = !found || components.some((one) => one !== found && one.folder === found.folder);
  const folder = { name, directory, isShared };
  // Texts have to be read for them, and whoever goes through all components may ask for none.
  const source = once(() => ownSource(folder, usual.source));
  const style = once(() => ownStyle({ ...folder, source: source() }, usual.style));
  const stories = once(() => ownStories({ ...folder, source: source() }, usual.stories));
  return {
    ...folder,
    get source() {
      return source();
    },
    get style() {
      return style();
    },
    get stories() {
      return stories();
    },
    template: files.template ? spelledAsThere(folder, inside(files.template)) : null,
    schema: files.schema ? spelledAsThere(folder, inside(files.schema)) : null,
    record: recordIn(conventions, directory, name),
  };
}

/** The answer stays: a write may change what it was found by. */
function once(find: () => string): () => string {
  let found: string | undefined;
  return () => (found ??= find());
}

/** Of a component that lies in a folder with others. */
function groupedFiles(directory: string, name: string, { source, style, story }: GroupedFiles): RenderingFiles {
  return {
    name,
    directory,
    isShared: true,
    source: join(directory, source),
    style: join(directory, style ?? `${name}.css`),
    stories: join(directory, story),
    template: null,
    schema: null,
    record: join(directory, '.corvalen', `${name}.json`),
  };
}

/** Where `platform.yml` says how each text's file is called. */
const PATTERN_KEYS = {
  tsx: 'filePattern',
  css: 'stylePattern',
  stories: 'storyPattern',
  template: 'templatePattern',
  schema: 'schemaPattern',
} as const satisfies Record<keyof ComponentTexts, string>;

/**
 * In a folder that all components share, "styles.css" may hold the styles of all: those of one component would replace
 * them.
 */
export async function keepSharedTexts(
  conventions: PlatformConventions,
  paths: Readonly<Partial<Record<keyof ComponentTexts, string | null>>>,
  texts: Readonly<Partial<ComponentTexts>>,
): Promise<void> {
  if (!sharesFolder(conventions)) return;
  for (const [kind, text] of Object.entries(texts) as [keyof ComponentTexts, string | undefined][]) {
    const pattern = conventionText(conventions, 'output', PATTERN_KEYS[kind]);
    if (!text || pattern === null || NAME_TOKENS.test(pattern)) continue;
    const now = await readTextLeniently(paths[kind] ?? null);
    if (now === '' || inLineEndsOf(now, text) === now) continue;
    throw new Error(
      `platform.yml names "${pattern}" for all components, so writing one would replace the others. Change that file itself, or put {ComponentName} into output.${PATTERN_KEYS[kind]} there.`,
    );
  }
}

/** Where each of a component's texts lies. */
export function textPaths({ source, style, stories, template, schema }: RenderingFiles) {
  return { tsx: source, css: style, stories, template, schema };
}

/** What the component's files are called, from its folder. */
export function fileNames({ directory, ...files }: RenderingFiles): ComponentFileNames {
  const nameOf = (path: string | null) => (path ? portableRelative(directory, path) : '');
  return {
    source: nameOf(files.source),
    style: nameOf(files.style),
    story: nameOf(files.stories),
    template: nameOf(files.template),
    schema: nameOf(files.schema),
  };
}

/** From the library: what styles or shows the component beside its own files, and is no part of it. */
export async function filesOfOthers(
  { conventions, dsLibDir }: PlatformContext,
  files: RenderingFiles,
): Promise<string[]> {
  const found = await sharedFiles(files, [dsLibDir, storybookCwd(dsLibDir, conventions)]);
  return found.map((path) => portableRelative(dsLibDir, path));
}

export async function readRenderingTexts(files: RenderingFiles): Promise<ComponentTexts> {
  const paths = Object.entries(textPaths(files));
  const texts = paths.map(async ([kind, path]) => [kind, await readTextLeniently(path)]);
  return Object.fromEntries(await Promise.all(texts));
}

/** For whatever the agent gets to see: a link among the files may lead to anything on this machine. */
export async function requireOwnTexts(projectRoot: string, paths: readonly (string | null)[]): Promise<void> {
  await Promise.all(paths.map((path) => path && requireReadable(projectRoot, path, basename(path))));
}

/** Asks the user about texts that make a tool run something. Comes before the project's gate: no save waits for an answer. */
export async function requireSafeTexts<Kind extends string>(
  projectRoot: string,
  { platform, paths }: { platform: PlatformContext; paths: Readonly<Record<Kind, string | null>> },
  texts: Readonly<Partial<Record<Kind, string>>>,
): Promise<void> {
  const given = (Object.keys(paths) as Kind[]).map(async (kind) => {
    const [file, after] = [paths[kind], texts[kind]];
    return file && after ? [{ file, before: await readTextLeniently(file), after }] : [];
  });
  await requireConsentToTexts(projectRoot, platform, (await Promise.all(given)).flat());
}

/** As `saveTexts`. Writes nothing when a link leads one of the texts out of the project. */
export async function saveInside<Kind extends string>(
  projectRoot: string,
  paths: Readonly<Record<Kind, string | null>>,
  texts: Readonly<Partial<Record<Kind, string>>>,
  base?: Readonly<Partial<Record<Kind, string>>>,
): Promise<Saved<Record<Kind, string>>> {
  const given = (Object.keys(paths) as Kind[]).flatMap((kind) =>
    texts[kind] === undefined ? [] : (paths[kind] ?? []),
  );
  await Promise.all(given.map((path) => requireInside(projectRoot, path)));
  return saveTexts(paths, texts, base);
}

/** For whatever is written or removed where a synced file says. */
export async function requireInside(folder: string, path: string): Promise<void> {
  if ((await resolveInsideThroughLinks(path, folder)) !== null) return;
  throw new Error(
    `${relative(folder, path)} leads out of "${basename(folder)}" through a link. Corvalen changes nothing outside.`,
  );
}

/**
 * Brings the conformance record in step with the files on disk. The comparison is one with the spec as that lies there.
 */
export async function recordRendering(
  projectRoot: string,
  { name, source: sourceFile, stories, record }: RenderingFiles,
  { componentId, ...comparison }: RecordedComparison & { componentId?: string | null | undefined },
): Promise<void> {
  await requireInside(projectRoot, record);
  const id = nextComponentId(await readImplementationMetadata(record), name, componentId);
  const [spec, ...texts] = await Promise.all([
    readSpecForComponent(specsFolder(projectRoot), name, id),
    readTextLeniently(sourceFile),
    readTextLeniently(stories),
  ]);
  await writeImplementationMetadata(record, { name, spec, source: texts.join('\n'), componentId, ...comparison });
}
