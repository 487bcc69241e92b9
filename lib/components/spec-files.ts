/** Where the spec of a component lies, however each platform spells the component. */
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { COMPONENT_SPEC_ENDING, componentSpecFile } from '../../common/component-spec.ts';
import { assertAddressableComponentName } from './component-paths.ts';

/** Null when there is none. A component id joins spellings that have no words in common. */
export async function resolveSpecPath(
  specsDir: string,
  name: string,
  componentId?: string | null,
): Promise<string | null> {
  const file = findSpecFile(await listSpecFiles(specsDir), name, componentId);
  return file && join(specsDir, file);
}

/** Empty when there is none, or none that can be read. */
export async function readSpecForComponent(
  specsDir: string,
  name: string,
  componentId?: string | null,
): Promise<string> {
  const path = await resolveSpecPath(specsDir, name, componentId);
  return path === null ? '' : readFile(path, 'utf8').catch(() => '');
}

/** In a fixed order; for resolving many components at once. */
export async function listSpecFiles(specsDir: string): Promise<string[]> {
  const files = await readdir(specsDir).catch(() => []);
  return files.filter((file) => file.endsWith(COMPONENT_SPEC_ENDING)).sort();
}

export function findSpecFile(specFiles: readonly string[], name: string, componentId?: string | null): string | null {
  const candidates = [name, componentId ?? ''].filter(isAddressable);
  const exact = candidates.map(componentSpecFile).find((file) => specFiles.includes(file));
  if (exact) return exact;
  const keys = candidates.map(lettersAndDigits).filter(Boolean);
  return (
    specFiles.find((file) => keys.includes(lettersAndDigits(file.slice(0, -COMPONENT_SPEC_ENDING.length)))) ?? null
  );
}

/** One bad record must not keep the others from being listed. */
function isAddressable(name: string): boolean {
  try {
    assertAddressableComponentName(name);
    return true;
  } catch {
    return false;
  }
}

function lettersAndDigits(name: string): string {
  return name.toLowerCase().replace(/[^a-z0-9]/g, '');
}
