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
  /** Texts that are left out stay as they are. `known` is what the files held when the texts were chosen. */
  write(name: string, texts: Partial<ComponentTexts>, known: ComponentTexts): Promise<void>;
}

/** The files of the components around what is in hand now, which may itself be a recipe. */
export function filesAroundArtifact(): ComponentFilesAccess {
  const { artifactKind, componentName } = artifact.get();
  const isRecipe = (name: string) => artifactKind === 'recipe' && name === componentName;
  return {
    read: (name) => (isRecipe(name) ? readRecipe(name) : readComponent(name)),
    async write(name, { spec, ...texts }, known) {
      const { tsx, css, stories, template, schema } = texts;
      if (isRecipe(name)) {
        await writeRecipeFiles(name, tsx, css, stories, spec);
        return;
      }
      if (Object.keys(texts).length > 0) await writeComponentFiles(name, tsx, css, stories, template, schema);
      const saved = spec === undefined ? null : await writeSpec(name, spec, known.spec);
      if (saved?.ok === false) throw new Error(saved.reason);
    },
  };
}
