import { componentSpecFile, recipeSpecFile } from '../components/component-spec.ts';
import { ownMember } from '../values/records.ts';

/**
 * What the units are called that travel between a project's copies and the cloud. The name alone tells the kind: a
 * component bears its own, all others have a prefix that no file or folder is named by.
 */
export const RECIPE_PREFIX = 'recipe:';
export const LIBRARY_PREFIX = 'library:';
export const PROJECT_PREFIX = 'project:';
/** The files at a project's root that travel as units, in this order. */
export const PROJECT_DOCS = ['CLAUDE.md', 'AGENTS.md'] as const;
/** What lies among a library's components and belongs to none of them. Text studios pass over such names. */
export const FILES_BESIDE_UNIT = `${PROJECT_PREFIX}component-files`;
/** A brand's fonts; its name follows. */
export const FONTS_PREFIX = `${PROJECT_PREFIX}fonts:`;
/** A spec that goes along with no component's versions; the component's name follows, in lower case. */
export const SPEC_PREFIX = `${PROJECT_PREFIX}spec:`;
/** Text studios have no place for units of such names. */
export const isPassedOver = (name: string) =>
  name === FILES_BESIDE_UNIT || name.startsWith(FONTS_PREFIX) || name.startsWith(SPEC_PREFIX);
export const PLATFORM_FILE = 'platform.yml';
/** The file lies beside the library, so that no entry of the library may share its name. */
export const PLATFORM_FILE_UNIT = `${LIBRARY_PREFIX}@${PLATFORM_FILE}`;
export const PACKAGE_FILE_UNIT = `${LIBRARY_PREFIX}package.json`;
/** Its exports name the library's components. */
export const SOURCES_UNIT = `${LIBRARY_PREFIX}src`;

/** The folder name of a component or a recipe. */
export function componentLocation(unitName: string): { dirName: string; isRecipe: boolean } {
  const isRecipe = unitName.startsWith(RECIPE_PREFIX);
  return { dirName: isRecipe ? unitName.slice(RECIPE_PREFIX.length) : unitName, isRecipe };
}

/** What the file of a component's or a recipe's spec is called, unless the project spells it in another way. */
export function unitSpecFile(unitName: string): string {
  const { dirName, isRecipe } = componentLocation(unitName);
  return isRecipe ? recipeSpecFile(dirName) : componentSpecFile(dirName);
}

/** Whether a unit is no component and no recipe but what a library or a project needs around them. */
export function isInfrastructureSyncName(unitName: string): boolean {
  return unitName.startsWith(LIBRARY_PREFIX) || unitName.startsWith(PROJECT_PREFIX);
}

/** What designers call the best known of the files around the components. */
const FILE_WORDS: Record<string, string> = {
  src: 'Shared code',
  'package.json': 'Packages',
  'package-lock.json': 'Packages',
  public: 'Public files',
  '.storybook': 'Storybook settings',
  [PLATFORM_FILE]: 'Library settings',
  'CLAUDE.md': 'Agent guidance',
  'AGENTS.md': 'Agent guidance',
};

/** What a designer calls a unit. */
export function unitLabel(unitName: string): string {
  if (!isInfrastructureSyncName(unitName)) return componentLocation(unitName).dirName;
  if (unitName === FILES_BESIDE_UNIT) return 'Files beside the components';
  if (unitName.startsWith(SPEC_PREFIX))
    return `Spec of ${componentLocation(unitName.slice(SPEC_PREFIX.length)).dirName}`;
  if (unitName.startsWith(FONTS_PREFIX)) return `Fonts of ${unitName.slice(FONTS_PREFIX.length)}`;
  const file = unitName.slice(unitName.indexOf(':') + 1).replace(/^@/, '');
  const isSetting = file.startsWith('.') || file.includes('config');
  return `${ownMember(FILE_WORDS, file) ?? (isSetting ? 'Build settings' : 'Library files')} (${file})`;
}
