/** Where the spec of a component lies, however each platform spells the component. */
import { readdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { compactName } from '../../common/components/component-names.ts';
import { COMPONENT_SPEC_ENDING, componentSpecFile } from '../../common/components/component-spec.ts';
import { readTextLeniently } from '../files/atomic-file.ts';
import { resolveInsideThroughLinks } from '../files/resolve-inside.ts';
import { isAddressableComponentName } from './component-paths.ts';

/** The specs of a project, read once to find those of many components. */
export interface SpecIndex {
  files: Set<string>;
  /** By the letters and digits of their names; of several, the first. */
  bySpelling: Map<string, string>;
}

/** Null when there is none. A component id joins spellings that have no words in common. */
export async function resolveSpecPath(
  specsDir: string,
  name: string,
  componentId?: string | null,
): Promise<string | null> {
  const file = findSpecFile(await readSpecIndex(specsDir), name, componentId);
  return file && join(specsDir, file);
}

/** Where a component's spec is written: where it lies, however that file is spelled, else in a file of its own. */
export async function specPathForWriting(specsDir: string, name: string, componentId?: string | null): Promise<string> {
  return (await resolveSpecPath(specsDir, name, componentId)) ?? join(specsDir, componentSpecFile(name));
}

/** Empty when there is none, or none that can be read: a link out of the project leads to none of its specs. */
export async function readSpecForComponent(
  specsDir: string,
  name: string,
  componentId?: string | null,
): Promise<string> {
  const path = await resolveSpecPath(specsDir, name, componentId);
  if (path === null || (await resolveInsideThroughLinks(path, dirname(specsDir))) === null) return '';
  return readTextLeniently(path);
}

export async function readSpecIndex(specsDir: string): Promise<SpecIndex> {
  const names = await readdir(specsDir).catch(() => []);
  const files = names.filter((file) => file.endsWith(COMPONENT_SPEC_ENDING)).sort();
  const spellings = files.map((file) => [compactName(file.slice(0, -COMPONENT_SPEC_ENDING.length)), file] as const);
  return { files: new Set(files), bySpelling: new Map(spellings.toReversed()) };
}

export function findSpecFile(specs: SpecIndex, name: string, componentId?: string | null): string | null {
  // One bad record must not keep the others from being listed.
  const candidates = [name, componentId ?? ''].filter(isAddressableComponentName);
  const exact = candidates.map(componentSpecFile).find((file) => specs.files.has(file));
  if (exact) return exact;
  const keys = candidates.map(compactName).filter(Boolean);
  return keys.flatMap((key) => specs.bySpelling.get(key) ?? []).sort()[0] ?? null;
}
