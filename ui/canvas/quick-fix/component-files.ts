import {
  readComponent,
  readRecipe,
  writeComponentFiles,
  writeRecipeFiles,
  writeSpec,
} from '../../bridge/components.ts';
import { artifact } from '../../workspace/artifact.ts';
import type { ComponentTexts, ReadComponentTexts } from './component-changes.ts';

export interface ComponentFilesAccess {
  read: ReadComponentTexts;
  /** Texts that are left out stay as they are. `base` is what the files held when the texts were chosen. */
  write(name: string, texts: Partial<ComponentTexts>, base: ComponentTexts): Promise<void>;
}

/** The files of the components around what is in hand now, which may itself be a recipe. */
export function filesAroundArtifact(): ComponentFilesAccess {
  const { artifactKind, componentName } = artifact.get();
  const isRecipe = (name: string) => artifactKind === 'recipe' && name === componentName;
  return {
    read: (name) => (isRecipe(name) ? readRecipe(name) : readComponent(name)),
    async write(name, { spec, ...texts }, base) {
      if (isRecipe(name)) {
        requireSaved(name, await writeRecipeFiles({ name, ...texts, spec, base }));
        return;
      }
      if (Object.keys(texts).length > 0) requireSaved(name, await writeComponentFiles({ name, ...texts, base }));
      if (spec !== undefined) requireSaved(name, await writeSpec(name, spec, base.spec));
    },
  };
}

function requireSaved(name: string, saved: { ok: boolean }): void {
  if (!saved.ok) throw new Error(`${name} was changed elsewhere at this very moment, and stays as it is.`);
}
