import { COMPONENT_FILE_PARTS, type ComponentSnapshot, type ComponentTexts } from './component-changes.ts';
import type { ComponentFilesAccess } from './component-files.ts';

/** What the files held around a fix. */
export interface FixedFiles {
  before: ComponentSnapshot;
  after: ComponentSnapshot;
}

/** The components that hold something which is neither the fix's nor from before it, or can't be read. */
export function componentsChangedSince({ before, after }: FixedFiles, now: ComponentSnapshot, names: string[]) {
  return names.filter((name) => {
    const [old, fixed, found] = [before.get(name), after.get(name), now.get(name)];
    if (!old || !fixed || !found) return true;
    // An attempt that failed midway has put some files back already.
    return COMPONENT_FILE_PARTS.some((part) => found[part] !== fixed[part] && found[part] !== old[part]);
  });
}

/** Undoes the fix in the files that it changed, and writes no others. Files that it created stay. */
export async function putBack({ before, after }: FixedFiles, name: string, files: ComponentFilesAccess): Promise<void> {
  const [old, fixed] = [before.get(name), after.get(name)];
  if (!old || !fixed) return;
  const changed = COMPONENT_FILE_PARTS.filter((part) => old[part] !== '' && old[part] !== fixed[part]);
  const texts: Partial<ComponentTexts> = Object.fromEntries(changed.map((part) => [part, old[part]]));
  if (changed.length > 0) await files.write(name, texts, fixed);
}
