/** The components of all platforms that follow one spec. */
import { join } from 'node:path';
import { readTextLeniently } from '../files/atomic-file.ts';
import { componentIdOf } from '../layout/conformance-record.ts';
import { getPlatformContext } from '../layout/platform-context.ts';
import { readPlatformsManifest } from '../layout/platforms-manifest.ts';
import { specsFolder } from '../layout/project-paths.ts';
import { keepFollowedSpec, readImplementationMetadata } from './component-metadata.ts';
import { componentsIn, listedNames } from './library-components.ts';
import { renderingFiles, requireInside } from './rendering-files.ts';
import { findSpecFile, readSpecIndex } from './spec-files.ts';

/** Whether a component of any platform that the project lists follows the spec. */
export async function isSpecInUse(projectRoot: string, spec: string): Promise<boolean> {
  const records = await recordsOf(projectRoot, spec);
  // A library that can't be found can't say that it has no use for the spec.
  return records.some((found) => found === null || found.length > 0);
}

/** Comes before each change of a spec: some components' records have only the hash of what they follow. */
export async function keepFollowedSpecs(projectRoot: string, spec: string): Promise<void> {
  const text = await readTextLeniently(join(specsFolder(projectRoot), spec));
  if (text === '') return;
  for (const record of (await recordsOf(projectRoot, spec)).flatMap((found) => found ?? [])) {
    await requireInside(projectRoot, record);
    await keepFollowedSpec(record, text);
  }
}

/** By platform, the conformance records of those that follow the spec; null for a library that can't be found. */
async function recordsOf(projectRoot: string, spec: string): Promise<(string[] | null)[]> {
  const specIndex = await readSpecIndex(specsFolder(projectRoot));
  const { platforms } = await readPlatformsManifest(projectRoot);
  return Promise.all(
    platforms.map(async (id) => {
      const platform = await getPlatformContext(projectRoot, id).catch(() => null);
      if (!platform || platform.conventionsProblem !== null) return null;
      const { conventions, componentsDir } = platform;
      const components = componentsIn(conventions, componentsDir);
      const found = listedNames(components).map(async (name) => {
        const { record } = renderingFiles(conventions, componentsDir, name, components);
        const file = findSpecFile(specIndex, name, componentIdOf(await readImplementationMetadata(record), name));
        // Some disks take "Button" and "button" for one file.
        return file?.toLowerCase() === spec.toLowerCase() ? record : [];
      });
      return (await Promise.all(found)).flat();
    }),
  );
}
