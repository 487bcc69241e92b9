/** The component library that a project brings along, as a clone or an unpacked package does. */
import { join, posix } from 'node:path';
import type { FoundLibrary, LibrarySearch } from '../../common/platforms/found-library.ts';
import { readTextFile, updateFile } from '../files/atomic-file.ts';
import { namesIn } from '../files/folders.ts';
import { removeConfigValue, setConfigValue } from '../layout/config-edit.ts';
import { isInCloud } from '../layout/corvalen-config.ts';
import { declaredLibraryRoot } from '../layout/library-root.ts';
import { hasLibrary, readConventionsLeniently } from '../layout/platform-context.ts';
import { updatePlatformsManifest } from '../layout/platforms-manifest.ts';
import { platformsFolder } from '../layout/project-paths.ts';
import { findPlaces, type LibraryPlace } from './library-places.ts';
import { isInside } from './project-folders.ts';

/**
 * Used both in messages to people and as the name in a new platform.yml.
 */
const NAMES: Record<LibraryPlace['platformId'], string> = { react: 'React', lit: 'Lit', vue: 'Vue', svelte: 'Svelte' };
const MOST_OTHERS = 5;

/** The likeliest one, or the one whose components lie in the given folder. */
export async function findLibrary(
  projectRoot: string,
  platformId: string,
  componentsFolder?: string,
): Promise<LibrarySearch> {
  const { places, unknownFramework } = await findPlaces(projectRoot, platformId);
  // The platform asked for is not looked up, so its library can still be found and exchanged after
  // it was adopted.
  const ids = [...new Set(places.map((place) => place.platformId))].filter((id) => id !== platformId);
  const inUse = new Set(await Promise.all(ids.map(async (id) => ((await hasLibrary(projectRoot, id)) ? id : null))));
  const free = places.filter((place) => !inUse.has(place.platformId));
  const likely = free.filter(({ isLibrary }) => isLibrary);
  // A guess has to pass as a library, whereas a folder that was named may be any free place.
  const place = componentsFolder === undefined ? likely[0] : placeIn(free, componentsFolder);
  return { library: place ? await describe(projectRoot, place, likely) : null, unknownFramework };
}

function placeIn(places: LibraryPlace[], componentsFolder: string): LibraryPlace | undefined {
  // Places are compared as plain text, so './ui/' has to become 'ui', and backslashes forward
  // slashes, before one can match.
  const folder = posix.join(componentsFolder.replaceAll('\\', '/'), '.').replace(/\/$/, '');
  return places.find((place) => place.componentsFolder === folder);
}

async function describe(projectRoot: string, place: LibraryPlace, likely: LibraryPlace[]): Promise<FoundLibrary> {
  const { platformId, componentsFolder, components } = place;
  const before = await readTextFile(settingsPath(projectRoot, platformId));
  const quote = await usualQuote(projectRoot);
  const known = new Set(before?.split('\n'));
  // A trial run of what adoptLibrary would write, with nothing written. Lines that the file has
  // already are left out; without a file, each line that isn't blank is new.
  const lines = settingsFor(before, place, quote)
    .split('\n')
    .filter((line) => line !== '' && !known.has(line));
  // The chosen place comes first, so what overlaps it drops out: with ui chosen, ui/forms is
  // skipped and more is kept.
  const apart = [place];
  for (const one of likely) {
    // A part of a library, or what lies around it, is no other one.
    if (!apart.some((other) => overlap(one.componentsFolder, other.componentsFolder))) apart.push(one);
  }
  const others = apart.slice(1, MOST_OTHERS + 1).map((one) => {
    return { platformId: one.platformId, componentsFolder: one.componentsFolder, components: one.components.length };
  });
  // Looks at all that lie apart, not just the five reported, so a neighbour further down still
  // counts.
  const isOneOfMany = isComponentPackage(place) && apart.slice(1).some((one) => isBeside(place, one));
  return { platformId, componentsFolder, components, lines, others, ...(isOneOfMany && { isOneOfMany }) };
}

/** One of a few components at most: icons and whole libraries have more. */
const isComponentPackage = ({ root, components }: LibraryPlace) => root !== '.' && components.length <= 2;
/**
 * packages/react-a and packages/react-b share the parent packages, so they are neighbours. Two
 * folders of one package share a root and are not.
 */
const isBeside = ({ root }: LibraryPlace, other: LibraryPlace) =>
  isComponentPackage(other) && root !== other.root && posix.dirname(root) === posix.dirname(other.root);

const overlap = (one: string, other: string) => isInside(one, other) || isInside(other, one);

/**
 * Has the platform use the library whose components lie in that folder, in place of any that was chosen before. Changes
 * nothing but what the platform says.
 */
export async function adoptLibrary(projectRoot: string, platformId: string, componentsFolder: string): Promise<void> {
  const { places } = await findPlaces(projectRoot, platformId);
  const own = places.filter((place) => place.platformId === platformId);
  const place = placeIn(own, componentsFolder);
  if (!place) {
    const name = NAMES[platformId as LibraryPlace['platformId']] ?? platformId;
    throw new Error(`There are no ${name} components in ${componentsFolder}. Choose the folder that holds them.`);
  }
  // Read before the write below, which itself declares a library root. Null means a first choice,
  // which is allowed in the cloud too.
  const chosenBefore = declaredLibraryRoot(await readConventionsLeniently(projectRoot, platformId));
  if (chosenBefore !== null && isInCloud(projectRoot)) {
    throw new Error('This project is in the cloud. Its library stays where it is: teammates’ files would move along.');
  }
  const quote = await usualQuote(projectRoot);
  // Settings go first: if this write fails, the manifest doesn't yet name a platform without them.
  await updateFile(settingsPath(projectRoot, platformId), (text) => settingsFor(text, place, quote));
  await updatePlatformsManifest(projectRoot, (manifest) => ({
    ...manifest,
    active: platformId,
    platforms: [...new Set([...manifest.platforms, platformId])],
  }));
}

const settingsPath = (projectRoot: string, platformId: string) =>
  join(platformsFolder(projectRoot), platformId, 'platform.yml');

/** The text of `platform.yml`. What else it says stays. */
function settingsFor(before: string | null, place: LibraryPlace, quote: string): string {
  const { platformId, root, componentsFolder, layout } = place;
  const { componentDir, storybookCwd, ...output } = layout;
  // A new key comes first in its block.
  const values: [block: string, key: string, value: string | undefined][] = [
    ['paths', 'componentDir', componentDir],
    ['paths', 'componentsDir', posix.relative(root, componentsFolder) || '.'],
    ['paths', 'libraryRoot', root],
    ['output', 'storyPattern', output.storyPattern],
    ['output', 'stylePattern', output.stylePattern],
    ['output', 'filePattern', output.filePattern],
    ['storybook', 'cwd', storybookCwd],
  ];
  // Since the values are applied in turn, libraryRoot, the last of its block, ends up at the top
  // of paths. Undefined removes the key, or a stylePattern of the previous library would live on
  // in the new one's settings.
  const text = values.reduce(
    (text, [block, key, value]) =>
      value === undefined ? removeConfigValue(text, block, key) : setConfigValue(text, block, key, value),
    before?.trim() ? before : `name: ${NAMES[platformId]}\nframework: ${platformId}\n`,
  );
  const known = new Set(before?.split('\n'));
  // With single quotes wanted, filePattern: "{ComponentName}.tsx" becomes filePattern:
  // '{ComponentName}.tsx'. A value with a quote or backslash inside stays as it is, since YAML
  // escapes differ between the two kinds.
  const quoted = (line: string) => line.replace(/(?<=: )"([^"'\\]*)"$/, `${quote}$1${quote}`);
  // Lines from before keep the quotes they have.
  return text
    .split('\n')
    .map((line) => (known.has(line) ? line : quoted(line)))
    .join('\n');
}

/** What the project's formatter wants around texts, in YAML as well: Prettier finds fault with any other. */
async function usualQuote(projectRoot: string): Promise<string> {
  const names = namesIn(projectRoot).filter((name) =>
    /^(\.prettierrc(\..+)?|prettier\.config\..+|package\.json)$/.test(name),
  );
  const texts = await Promise.all(names.map((name) => readTextFile(join(projectRoot, name)).catch(() => null)));
  // Matches singleQuote: true, "singleQuote": true and singleQuote = true alike, so no format
  // needs a parser of its own. One file that says so is enough; a file that can't be read counts
  // as silent.
  return texts.some((text) => /\bsingleQuote["']?\s*[:=]\s*true\b/.test(text ?? '')) ? "'" : '"';
}
