/** Reads and writes the active platform's components. */
import { join, relative } from 'node:path';
import { componentCodeName, isFlatComponentLayout } from '../../common/components/component-file-names.ts';
import { isSafeComponentName, pascalComponentName } from '../../common/components/component-names.ts';
import type { ComponentFiles, ComponentTexts, NameTwice } from '../../common/components/components.ts';
import type { ComponentWrite } from '../../common/contract/components.ts';
import { inLineEndsOf } from '../../common/text/line-ends.ts';
import type { Saved } from '../../common/values/saved.ts';
import { readTextLeniently } from '../files/atomic-file.ts';
import { portableRelative } from '../files/portable-path.ts';
import { throughGate } from '../files/project-gate.ts';
import { componentIdOf } from '../layout/conformance-record.ts';
import { indexFileIn } from '../layout/library-root.ts';
import { type PlatformContext, requireActivePlatform } from '../layout/platform-context.ts';
import { specsFolder } from '../layout/project-paths.ts';
import { readImplementationMetadata } from './component-metadata.ts';
import { buildIndexExport } from './component-paths.ts';
import { addComponentToBarrel, addToIndex, exportsComponent, publicBarrelPath } from './library-barrel.ts';
import { componentsIn, listedNames } from './library-components.ts';
import { runPostWriteHooks } from './post-write-hooks.ts';
import {
  fileNames,
  filesOfOthers,
  keepSharedTexts,
  type RenderingFiles,
  readRenderingTexts,
  recordRendering,
  renderingFiles,
  requireInside,
  requireOwnTexts,
  requireSafeTexts,
  saveInside,
  textPaths,
} from './rendering-files.ts';
import { readSpecForComponent } from './spec-files.ts';

/**
 * Parts stay out of the duplicate check, while the full list goes to listedNames. Two non-part
 * entries called Card in folders a and b come out as { name: 'Card', folders: ['a', 'b'] }; a name
 * found once has one folder and is dropped from twice.
 */
export async function listComponents(projectRoot: string): Promise<{ components: string[]; twice: NameTwice[] }> {
  const { conventions, componentsDir } = await requireActivePlatform(projectRoot);
  const found = componentsIn(conventions, componentsDir);
  const byName = Map.groupBy(
    found.filter(({ isPart }) => !isPart),
    ({ name }) => name,
  );
  const places = [...byName].map(([name, alike]) => ({ name, folders: alike.map(({ folder }) => folder) }));
  return { components: listedNames(found), twice: places.filter(({ folders }) => folders.length > 1) };
}

/**
 * The paths are checked before any text is read, so a rejection there ends the call early. The
 * record has to come before the parallel reads because the id taken from it is what
 * readSpecForComponent looks for along with the name.
 */
export async function readComponent(projectRoot: string, name: string): Promise<ComponentFiles> {
  const platform = await requireActivePlatform(projectRoot);
  const files = renderingFiles(platform.conventions, platform.componentsDir, name);
  await requireOwnTexts(projectRoot, Object.values(textPaths(files)));
  const componentId = componentIdOf(await readImplementationMetadata(files.record), name);
  const [texts, spec, sharedFiles] = await Promise.all([
    readRenderingTexts(files),
    readSpecForComponent(specsFolder(projectRoot), name, componentId),
    filesOfOthers(platform, files),
  ]);
  return { name, ...texts, spec, fileNames: fileNames(files), sharedFiles };
}

/** Answers the component's folder, too. The library exports the component from then on. */
export async function writeComponentFiles(
  projectRoot: string,
  { name, base, knownSpec, ...texts }: ComponentWrite,
): Promise<{ path: string; saved: Saved<ComponentTexts> }> {
  // The name becomes part of file paths in placesOf and renderingFiles, so it is tested before
  // either runs. A bad name throws; it isn't answered as a failed save.
  if (!isSafeComponentName(name)) throw new Error('Invalid component name');
  await requireSafeTexts(projectRoot, await placesOf(projectRoot, name), texts);
  // All of it is one passage, or a switch of the branch could come between the files and what the library says of them.
  const { platform, files, saved } = await throughGate(projectRoot, async () => {
    // Asked again inside the gate, since the active platform may have changed since the check
    // above. The paths used for writing come from this answer, not from placesOf.
    const platform = await requireActivePlatform(projectRoot);
    const files = renderingFiles(platform.conventions, platform.componentsDir, name);
    return { platform, files, saved: await saveRendering(projectRoot, platform, files, texts, { base, knownSpec }) };
  });
  // A failed save still answers the folder, but runs no hooks.
  if (!saved.ok) return { path: files.directory, saved };
  const hasRun = await runPostWriteHooks(projectRoot, platform);
  // A formatter may have put the texts in order.
  return { path: files.directory, saved: hasRun ? { ok: true, now: await readRenderingTexts(files) } : saved };
}

async function placesOf(projectRoot: string, name: string) {
  const platform = await requireActivePlatform(projectRoot);
  return { platform, paths: textPaths(renderingFiles(platform.conventions, platform.componentsDir, name)) };
}

/**
 * Order matters here: the old source is read before saveInside overwrites it, and index, barrel
 * and record are touched only once the save has succeeded.
 */
async function saveRendering(
  projectRoot: string,
  platform: PlatformContext,
  files: RenderingFiles,
  { tsx, ...others }: Partial<ComponentTexts>,
  { base, knownSpec }: Pick<ComponentWrite, 'base' | 'knownSpec'>,
): Promise<Saved<ComponentTexts>> {
  const paths = textPaths(files);
  // Empty or missing texts other than tsx are dropped, so an empty stylesheet never reaches
  // saveInside as a text to write. tsx is kept even when undefined.
  const texts = { tsx, ...Object.fromEntries(Object.entries(others).filter(([, text]) => text)) };
  await keepSharedTexts(platform.conventions, paths, texts);
  // What is kept back, or exported in another way, isn't the business of a change to its styles.
  const source = await readTextLeniently(files.source);
  // A missing tsx, or one equal to the source once inLineEndsOf has adapted it, counts as no
  // change, so differing line ends alone don't touch the exports.
  const isSame = tsx === undefined || inLineEndsOf(source, tsx) === source;
  // Null stands for two cases, an unchanged source and a flat layout. In both, the folder's index
  // and the barrel below are left as they are.
  const index = isSame ? null : ownIndex(platform, files);
  const saved = await saveInside(projectRoot, paths, texts, base);
  if (!saved.ok) return saved;
  if (index !== null) {
    // A source that is itself the folder's index needs no other.
    if (!/^index\.[jt]sx?$/.test(relative(files.directory, files.source))) {
      const path = indexFileIn(files.directory);
      await requireInside(projectRoot, path);
      // Asking first keeps a repeated save from adding a second export of the same source. The
      // barrel below is treated the same way.
      if (!(await exportsComponent(path, files.source))) await addToIndex(path, index);
    }
    const barrel = publicBarrelPath(platform.dsLibDir);
    await requireInside(projectRoot, barrel);
    if (!(await exportsComponent(barrel, files.source))) {
      await addComponentToBarrel(barrel, files.name, importPath(platform, files));
    }
  }
  // Whatever is new was made by the spec. A change may have nothing to do with it.
  await recordRendering(projectRoot, files, { isCompared: source === '', knownSpec });
  return saved;
}

/** On a flat layout `index.ts` is the whole folder's, and people write it. */
function ownIndex({ conventions }: PlatformContext, { name, directory, source }: RenderingFiles): string | null {
  if (isFlatComponentLayout(conventions)) return null;
  const codeName = pascalComponentName(componentCodeName(conventions, name));
  return buildIndexExport(conventions, codeName, portableRelative(directory, source));
}

/**
 * The path names the component's folder, not its source file, so the barrel relies on the index
 * seen to just before. For src/components/Card under dsLibDir it gives ./components/Card.
 */
function importPath({ dsLibDir }: PlatformContext, { directory }: RenderingFiles): string {
  return `./${portableRelative(join(dsLibDir, 'src'), directory)}`;
}
