/** The specs that travel beside the versions of components and recipes. The libraries of all platforms share them. */
import { join } from 'node:path';
import { componentSpecFile, recipeSpecFile } from '../../common/components/component-spec.ts';
import type { PlatformConventions } from '../../common/platforms/platform-conventions.ts';
import { componentLocation, isInfrastructureSyncName } from '../../common/sync/unit-names.ts';
import { withLineFeeds } from '../../common/text/line-ends.ts';
import { readImplementationMetadata } from '../components/component-metadata.ts';
import {
  assertAddressableComponentName,
  componentDirFor,
  isAddressableComponentName,
  recordIn,
} from '../components/component-paths.ts';
import { requireInside } from '../components/rendering-files.ts';
import { findSpecFile, readSpecIndex, type SpecIndex } from '../components/spec-files.ts';
import { replaceSpec } from '../components/spec-store.ts';
import { inTurn } from '../files/atomic-file.ts';
import { rm } from '../files/held-files.ts';
import { noteReceived } from '../git/received-files.ts';
import { componentIdOf } from '../layout/conformance-record.ts';
import { contentOf, type FileReading, readingOf, readingOfContent } from './unit-content.ts';
import type { WrittenFolder } from './unit-landing.ts';

export interface FoundSpec extends FileReading {
  /** In the folder of the specs, with "/". */
  file: string;
}

export interface SpecFiles {
  /** Where a unit's spec belongs, whether it is there or not; null for one that has none. */
  pathOf(name: string): Promise<string | null>;
  /** Null for a unit that has no spec here. */
  look(name: string): Promise<FoundSpec | null>;
  /** The text as it travels. */
  read(name: string): Promise<string | null>;
  /** Answers the file, or null when it no longer holds what was expected and stays. */
  write(name: string, yaml: string, options: SpecWrite): Promise<string | null>;
  /** Keeps one that the cloud doesn't have, for others who are going to write over it. */
  keep(name: string, options?: Omit<SpecWrite, 'expected'>): Promise<void>;
  remove(name: string, options?: Omit<SpecWrite, 'expected'>): Promise<void>;
}

export interface SpecWrite {
  /** What the file held when it was decided to write it; null for none. */
  expected: string | null;
  isInCloud?: (sha: string) => boolean;
}

export interface SpecPlaces {
  specsDir: string;
  /**
   * The components folder of the library that is asked about: their records may name another spec than their names do.
   */
  componentsDir: string;
  conventions: PlatformConventions;
}

export function fileSpecs(
  { projectRoot, replaced }: WrittenFolder,
  { specsDir, componentsDir, conventions }: SpecPlaces,
): SpecFiles {
  let index: Promise<SpecIndex> | undefined;

  const fileOf = async (name: string): Promise<string | null> => {
    const { dirName, isRecipe } = componentLocation(name);
    if (isInfrastructureSyncName(name) || !isAddressableComponentName(dirName)) return null;
    if (isRecipe) return `recipes/${recipeSpecFile(dirName)}`;
    index ??= readSpecIndex(specsDir);
    const specs = await index;
    if (specs.files.has(componentSpecFile(dirName)) || specs.files.size === 0) return componentSpecFile(dirName);
    const record = await readImplementationMetadata(
      recordIn(conventions, componentDirFor(conventions, componentsDir, dirName), dirName),
    );
    return findSpecFile(specs, dirName, componentIdOf(record, dirName)) ?? componentSpecFile(dirName);
  };

  return {
    pathOf: async (name) => {
      const file = await fileOf(name);
      return file && join(specsDir, file);
    },
    look: async (name) => {
      const file = await fileOf(name);
      const reading = file && readingOf(join(specsDir, file));
      return reading ? { file, ...reading } : null;
    },
    read: async (name) => {
      const file = await fileOf(name);
      const text = file && contentOf(join(specsDir, file));
      return typeof text === 'string' ? withLineFeeds(text) : null;
    },
    write: async (name, yaml, { expected, isInCloud = () => false }) => {
      assertAddressableComponentName(componentLocation(name).dirName);
      const file = await fileOf(name);
      if (file === null) return null;
      const path = join(specsDir, file);
      if (expected !== null && !isInCloud(expected)) await replaced.keep(path);
      await noteReceived(projectRoot, [{ path, content: yaml }]);
      const shaOf = (text: string | null) => (text === null ? null : readingOfContent(text).sha);
      const isWritten = await replaceSpec(projectRoot, path, yaml, (now) => shaOf(now) === expected, replaced.take);
      index = undefined;
      return isWritten ? file : null;
    },
    keep: async (name, { isInCloud = () => false } = {}) => {
      const file = await fileOf(name);
      const reading = file && readingOf(join(specsDir, file));
      if (reading && !isInCloud(reading.sha)) await replaced.keep(join(specsDir, file));
    },
    remove: async (name, { isInCloud = () => false } = {}) => {
      assertAddressableComponentName(componentLocation(name).dirName);
      const file = await fileOf(name);
      if (file === null) return;
      const path = join(specsDir, file);
      await requireInside(projectRoot, path);
      await inTurn(specsDir, async () => {
        const reading = readingOf(path);
        if (reading && !isInCloud(reading.sha)) await replaced.keep(path);
        await rm(path, { force: true });
      });
      index = undefined;
    },
  };
}
