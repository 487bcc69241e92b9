/** Reads and writes the active platform's components. */
import { join, relative } from 'node:path';
import { componentCodeName, isFlatComponentLayout } from '../../common/components/component-file-names.ts';
import { isSafeComponentName, pascalComponentName } from '../../common/components/component-names.ts';
import type { ComponentFiles, ComponentWrite } from '../../common/components/components.ts';
import { portableRelative } from '../files/portable-path.ts';
import { indexFileIn } from '../layout/library-root.ts';
import { type PlatformContext, requireActivePlatform } from '../layout/platform-context.ts';
import { resolveProjectPaths } from '../layout/project-paths.ts';
import { listComponentsIn } from './component-listing.ts';
import { componentIdOf, readImplementationMetadata } from './component-metadata.ts';
import { buildIndexExport } from './component-paths.ts';
import { addComponentToBarrel, addToIndex, publicBarrelPath } from './library-barrel.ts';
import { runPostWriteHooks } from './post-write-hooks.ts';
import {
  type RenderingFiles,
  readRenderingTexts,
  recordRendering,
  renderingFiles,
  requireInside,
  requireOwnFiles,
  writeTexts,
} from './rendering-files.ts';
import { readSpecForComponent } from './spec-files.ts';

export async function listComponents(projectRoot: string): Promise<string[]> {
  const { conventions, componentsDir } = await requireActivePlatform(projectRoot);
  return listComponentsIn(conventions, componentsDir);
}

export async function readComponent(projectRoot: string, name: string): Promise<ComponentFiles> {
  const { conventions, componentsDir } = await requireActivePlatform(projectRoot);
  const files = renderingFiles(conventions, componentsDir, name);
  const componentId = componentIdOf(await readImplementationMetadata(files.record), name);
  const [texts, spec] = await Promise.all([
    readRenderingTexts(files),
    readSpecForComponent(resolveProjectPaths(projectRoot).specsDir, name, componentId),
  ]);
  return { name, ...texts, spec };
}

/** Answers the component's folder. The library exports the component from then on. */
export async function writeComponentFiles(
  projectRoot: string,
  { name, tsx, css, stories, template, schema }: ComponentWrite,
): Promise<string> {
  if (!isSafeComponentName(name)) throw new Error('Invalid component name');
  const platform = await requireActivePlatform(projectRoot);
  const files = renderingFiles(platform.conventions, platform.componentsDir, name);
  await requireOwnFiles(platform.conventions, [
    ['filePattern', files.source, tsx],
    ['stylePattern', files.style, css],
    ['storyPattern', files.stories, stories],
    ['templatePattern', files.template, template],
    ['schemaPattern', files.schema, schema],
  ]);
  const index = tsx === undefined ? null : ownIndex(platform, files);
  await writeTexts(projectRoot, [
    [files.source, tsx],
    [files.style, css || null],
    [files.stories, stories || null],
    [files.template, template || null],
    [files.schema, schema || null],
  ]);
  if (index !== null) {
    // A source that is itself the folder's index needs no other.
    if (!/^index\.[jt]sx?$/.test(relative(files.directory, files.source))) {
      const path = indexFileIn(files.directory);
      await requireInside(projectRoot, path);
      await addToIndex(path, index);
    }
    const barrel = publicBarrelPath(platform.dsLibDir);
    await requireInside(projectRoot, barrel);
    await addComponentToBarrel(barrel, files.name, importPath(platform, files));
  }
  await recordRendering(projectRoot, files);
  await runPostWriteHooks(projectRoot, platform);
  return files.directory;
}

/** On a flat layout `index.ts` is the whole folder's, and people write it. */
function ownIndex({ conventions }: PlatformContext, { name, directory, source }: RenderingFiles): string | null {
  if (isFlatComponentLayout(conventions)) return null;
  const codeName = pascalComponentName(componentCodeName(conventions, name));
  return buildIndexExport(conventions, codeName, portableRelative(directory, source));
}

function importPath({ dsLibDir }: PlatformContext, { directory }: RenderingFiles): string {
  return `./${portableRelative(join(dsLibDir, 'src'), directory)}`;
}
