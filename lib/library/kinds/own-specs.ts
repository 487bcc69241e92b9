import { basename, join } from 'node:path';
import { COMPONENT_SPEC_ENDING } from '../../../common/components/component-spec.ts';
import { mergeSpec } from '../../../common/specs/merge-spec.ts';
import { componentLocation, RECIPE_PREFIX, SPEC_PREFIX, unitSpecFile } from '../../../common/sync/unit-names.ts';
import { formatYamlProblems, validateYaml } from '../../../common/text/yaml-validation.ts';
import type { FolderRules } from '../ignored-files.ts';
import { entriesOf } from '../unit-content.ts';
import type { UnitKind } from '../unit-files.ts';
import { LeftOutError, type MergedSides, type UnitPlace } from '../unit-place.ts';

const RECIPE_SPEC_ENDING = '.recipe.yaml';

/**
 * Specs as units of their own: of components that lie in a folder that sorts them, and of those that are yet to be made. All
 * others go along with their component's versions, and `isOwn` tells by the component's name which these are. One platform
 * of a project carries them.
 */
export function ownSpecs(specsDir: string, rules: FolderRules, isOwn: (component: string) => boolean): UnitKind {
  const namesIn = (folder: string, ending: string) =>
    entriesOf(folder).flatMap((entry) =>
      entry.isFile() && entry.name.endsWith(ending) ? [entry.name.slice(0, -ending.length)] : [],
    );
  const place = (name: string): UnitPlace | null => {
    if (!name.startsWith(SPEC_PREFIX)) return null;
    const component = name.slice(SPEC_PREFIX.length);
    const file = unitSpecFile(component);
    const folder = componentLocation(component).isRecipe ? join(specsDir, 'recipes') : specsDir;
    if (file !== basename(file) || file.includes('\\')) return null;
    return {
      name,
      folder,
      keys: () => (rules.reaches(folder, file) ? [file] : []),
      pathFor: (key) => {
        if (key !== file) throw new LeftOutError(`Refusing what is no spec: ${name} → ${key}`);
        return rules.reaches(folder, file) ? join(folder, file) : null;
      },
      refuse: ({ [file]: yaml }) => {
        const problems = typeof yaml === 'string' ? validateYaml(yaml, { requireMapping: true }) : [];
        if (problems.length > 0) throw new LeftOutError(formatYamlProblems(`The spec for ${component}`, problems));
      },
      merge: (_, sides) => joinSpecs(sides),
      isDropped: () => true,
      isLoose: true,
      ownsFolder: false,
      staysWithLibrary: false,
    };
  };
  return {
    list: () => {
      const recipes = namesIn(join(specsDir, 'recipes'), RECIPE_SPEC_ENDING).map((name) => RECIPE_PREFIX + name);
      return [...namesIn(specsDir, COMPONENT_SPEC_ENDING), ...recipes].filter(isOwn).map((name) => SPEC_PREFIX + name);
    },
    place,
  };
}

function joinSpecs({ base, ours, theirs, prefers }: MergedSides): string | null {
  const [first, second] = prefers === 'theirs' ? [theirs, ours] : [ours, theirs];
  try {
    const { text, clashes } = mergeSpec(base ?? '', first, second);
    return clashes.length > 0 && !prefers ? null : text;
  } catch {
    // One of them can't be read.
    return null;
  }
}
