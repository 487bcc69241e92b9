/** Reads from a folder of components how a library lays out and names its files. */
import { NAME_TOKENS, renderNameTemplate } from '../../common/components/component-names.ts';
import { isSource, isStory, isStoryFolder, isStyle, storySubject } from '../../common/components/file-kinds.ts';
import type { PlatformConventions } from '../../common/platforms/platform-conventions.ts';
import { componentsAmong, groupedComponents, listedNames } from '../components/library-components.ts';
import type { ComponentEntry } from './project-folders.ts';

/** The keys of `platform.yml` that say so. */
export interface LibraryLayout {
  /** Undefined where a component's folder has its name, empty where all share one. */
  componentDir?: string | undefined;
  filePattern: string;
  stylePattern?: string | undefined;
  storyPattern?: string | undefined;
  /** Where Storybook runs, if not in the library itself. */
  storybookCwd?: string | undefined;
}

const TOKENS = ['{ComponentName}', '{component-name}', '{componentName}', '{component_name}'];
/** What a component is written in, by platform. */
const ENDINGS = { react: 'tsx|jsx|js', lit: 'ts|js', vue: 'vue|tsx|jsx', svelte: 'svelte' };
export type LibraryPlatform = keyof typeof ENDINGS;

type IsMeant = (path: string) => boolean;
const sourceOf = (platformId: LibraryPlatform): IsMeant => {
  const written = new RegExp(`^(?!.*\\.(snap|config|styles?|types)\\.)[^.].*\\.(${ENDINGS[platformId]})$`);
  return (path) => isSource(path) && written.test(path);
};
const isOwnStyle: IsMeant = (path) => isStyle(path) && !isStoryFolder(path.split('/', 1)[0] as string);

const conventionsOf = ({ componentDir, storybookCwd, ...output }: LibraryLayout): PlatformConventions => ({
  paths: { componentDir },
  output,
  storybook: { cwd: storybookCwd },
});

/**
 * How the folder could hold components: as packages, each in a folder of its own, or all side by side. There the name of a
 * file tells little, and `isShown` more: whether stories somewhere show what is called so. `sorted` are those that lie a
 * folder deeper.
 */
export function layoutsIn(
  platformId: LibraryPlatform,
  entries: readonly ComponentEntry[],
  sorted: readonly ComponentEntry[],
  isShown: (name: string) => boolean,
): LibraryLayout[] {
  const source = sourceOf(platformId);
  const isPackage = ({ files }: ComponentEntry) => files.includes('package.json');
  const others = entries.filter((entry) => !isPackage(entry));
  const layouts = [
    packagesLayout(entries.filter(isPackage), source, isShown),
    nestedLayout([...others, ...sorted], source),
    flatLayout(others, source, isShown),
  ];
  return layouts.filter((layout) => layout !== null);
}

/**
 * How packages could hold the components of one library, one or two in each; those of several libraries have more. An
 * index says little, since packages of any kind have one.
 */
function packagesLayout(
  packages: readonly ComponentEntry[],
  source: IsMeant,
  isShown: (name: string) => boolean,
): LibraryLayout | null {
  const layout = nestedLayout(packages, source);
  if (layout === null) return null;
  const held = packages.map((one) => componentsIn([one], layout)).filter(({ length }) => length > 0);
  const components = held.flat();
  const isOne = held.length > 1 && components.length <= 2 * held.length;
  const isTold = isNamed(layout.filePattern) || 2 * components.filter(isShown).length > components.length;
  return isOne && isTold ? layout : null;
}

/** `below` has what the folders among the entries hold that may only sort components. */
export function componentsIn(
  entries: readonly ComponentEntry[],
  layout: LibraryLayout,
  below: ReadonlyMap<string, readonly ComponentEntry[]> = new Map(),
): string[] {
  const pathsOf = ({ name, files }: ComponentEntry) => [name, ...files.map((file) => `${name}/${file}`)];
  const paths = entries.flatMap((entry) => {
    const within = below.get(entry.name)?.flatMap(pathsOf) ?? [];
    return [...pathsOf(entry), ...within.map((path) => `${entry.name}/${path}`)];
  });
  return listedNames(componentsAmong(conventionsOf(layout), paths));
}

function nestedLayout(entries: readonly ComponentEntry[], source: IsMeant): LibraryLayout | null {
  const folders = entries.filter(({ isDirectory }) => isDirectory);
  const patterns = filePatterns(source, (fits) =>
    folders.flatMap(({ name, files }) =>
      [name, ...groupedComponents(name, files).keys()].flatMap((one) => patternsOf(one, files, fits)),
    ),
  );
  if (patterns === null) return null;
  const listed = componentsIn(entries, patterns);
  const own = folders.flatMap(({ name }) => (listed.includes(name) ? name : []));
  const spelling = mostUsed(
    own.flatMap((name) => spellingsOf(name).flatMap((one) => (one.name === name ? one.token : []))),
  );
  return { componentDir: spelling === '{ComponentName}' ? undefined : spelling, ...patterns };
}

function flatLayout(
  entries: readonly ComponentEntry[],
  source: IsMeant,
  isShown: (name: string) => boolean,
): LibraryLayout | null {
  const files = entries.filter(({ isDirectory }) => !isDirectory).map(({ name }) => name);
  const names = files.filter(source).map((file) => file.replace(/\..*/, ''));
  const components = names.filter((name) => /^[A-Z]/.test(name) || isShown(name));
  const patterns = filePatterns(source, (fits) =>
    components.flatMap((name) => patternsOf(name, files, fits).filter(isNamed)),
  );
  return patterns && { componentDir: '', ...patterns };
}

/** Those that most files of each kind have; null without any source. */
function filePatterns(source: IsMeant, patternsFor: (fits: IsMeant) => string[]) {
  const [filePattern, stylePattern, storyPattern] = [source, isOwnStyle, isStory].map((fits) =>
    mostUsed(patternsFor(fits)),
  );
  return filePattern === undefined ? null : { filePattern, stylePattern, storyPattern };
}

const isNamed = (pattern: string) => NAME_TOKENS.test(pattern);

/** Where all stories lie elsewhere, new ones beside their component end like those: Storybook may show no others. */
export function storyPatternLike(
  stories: readonly { path: string }[],
  { filePattern }: LibraryLayout,
): string | undefined {
  const ending = mostUsed(stories.map(({ path }) => path.slice(storySubject(path)?.length)));
  const [token = '{ComponentName}'] = NAME_TOKENS.exec(filePattern) ?? [];
  return ending === undefined || ending === '.stories.tsx' ? undefined : token + ending;
}

/** As each token would have the name. */
function spellingsOf(name: string) {
  const codeName = /[-_]/.test(name) ? name.replaceAll('_', '-') : name.charAt(0).toUpperCase() + name.slice(1);
  return TOKENS.map((token) => ({ token, name: renderNameTemplate(token, codeName) }));
}

/** The component's files of one kind as patterns. "button" fits several, of which "date_picker" fits one. */
function patternsOf(name: string, files: readonly string[], fits: IsMeant): string[] {
  const spellings = spellingsOf(name);
  return files.filter(fits).flatMap((path) => {
    const [, folder = '', file = ''] = /^(.*\/)?([^/]+)$/.exec(path) ?? [];
    const named = spellings.filter((one) => file.startsWith(`${one.name}.`));
    if (named.length === 0) return /^(index|stories|styles?)\./.test(file) ? path : [];
    return named.map(
      (one) => folder.replace(`/${one.name}/`, `/${one.token}/`) + one.token + file.slice(one.name.length),
    );
  });
}

/** A file that bears the component's name tells more than an index beside it. */
function mostUsed(patterns: string[]): string | undefined {
  const counted = [...Map.groupBy(patterns, (pattern) => pattern)].map(([pattern, { length }]) => {
    return { pattern, weight: isNamed(pattern) ? 2 * length : length };
  });
  return counted.sort((one, other) => other.weight - one.weight)[0]?.pattern;
}
