/** Which stylesheet and which stories are a component's own: its source and the stories say so, whatever they are called. */
import { existsSync, readFileSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { basename, dirname, join, resolve } from 'node:path';
import { namesMatch } from '../../common/components/component-names.ts';
import { isStory, isStyle } from '../../common/components/file-kinds.ts';
import { namesIn } from '../files/folders.ts';
import { isWithin } from '../files/portable-path.ts';

/** All paths are absolute. */
export interface ComponentPlace {
  name: string;
  directory: string;
  source: string;
  /** Other components' files lie there, too. */
  isShared: boolean;
}

/** `usual` is the one that the platform's pattern names, which new components get. */
export function ownStyle(place: ComponentPlace, usual: string): string {
  const { name, directory, source, isShared } = place;
  const folders = isShared ? [] : [...new Set([directory, dirname(source), dirname(usual)])];
  const beside = folders.flatMap((folder) => filesIn(folder).filter(isStyle));
  const bearsName = (path: string) => namesMatch(basename(path).replace(/\..*/, ''), name);
  const imported = importedStyles(place).filter(
    (path) => path === usual || (isWithin(directory, path) && (!isShared || bearsName(path))),
  );
  const own = imported.find((path) => path === usual) ?? imported.find(bearsName) ?? imported[0];
  return own ?? (beside.length === 1 ? (beside[0] as string) : usual);
}

export function ownStories(place: ComponentPlace, usual: string): string {
  if (shows(usual, place)) return usual;
  return storiesIn(place).find((file) => file !== usual && shows(file, place)) ?? usual;
}

/**
 * What else styles the component or shows it, and belongs to others as well or lies elsewhere. Stories are sought in all
 * of the given folders where the component has none of its own.
 */
export async function sharedFiles(
  place: ComponentPlace,
  own: { style: string; stories: string },
  folders: readonly string[],
): Promise<string[]> {
  const styles = importedStyles(place).filter((path) => path !== own.style);
  if (existsSync(own.stories)) return styles;
  const found = await Promise.all([...new Set(folders)].map((folder) => allStories(folder)));
  const stories = [
    ...new Set([...(place.isShared ? [] : storiesIn(place)), ...found.flat().filter((file) => shows(file, place))]),
  ];
  return [...styles, ...stories];
}

/** The stylesheets that the source names, as far as they are there. */
function importedStyles({ directory, source }: ComponentPlace): string[] {
  const code = read(source).replace(/\/\*.*?\*\/|^\s*\/\/[^\n]*/gms, '');
  const named = [...code.matchAll(/(["'])([^"'\n?]+)(?:\?[^"'\n]*)?\1/g)].flatMap(([, , path = '']) =>
    isStyle(path) ? path : [],
  );
  const paths = named.map((path) => {
    if (path.startsWith('.')) return resolve(dirname(source), path);
    // By an alias, such as "@/components/badge/badge.scss".
    const [, inFolder = ''] = path.split(`/${basename(directory)}/`);
    return join(directory, inFolder);
  });
  return [...new Set(paths)].filter((path) => isStyle(path) && existsSync(path));
}

/** Whether a file of stories names the component as theirs, by its name or by where it is imported from. */
function shows(file: string, { name, source }: ComponentPlace): boolean {
  const text = read(file);
  const [, shown] = /\bcomponent\s*:\s*([\w$]+)|<Meta\b[^>]*\bcomponent=\{([\w$]+)/.exec(text)?.filter(Boolean) ?? [];
  if (!shown) return false;
  if (namesMatch(shown, name)) return true;
  const imports = text.matchAll(/\bimport\s+([^;'"]+?)\s+from\s*["'](\.[^"']*)["']/g);
  const stem = source.replace(/\.[^./\\]*$/, '');
  return [...imports].some(([, names = '', path = '']) => {
    const target = resolve(dirname(file), path);
    return names.split(/[^\w$]+/).includes(shown) && [source, stem].includes(target);
  });
}

/** In the component's folder and those in it, such as "stories". */
function storiesIn({ directory, isShared }: ComponentPlace): string[] {
  const inner = isShared
    ? []
    : filesIn(directory).filter((path) => !/(^\.|\.[^.]+$|^node_modules$)/.test(basename(path)));
  return [directory, ...inner].flatMap((folder) => filesIn(folder).filter(isStory));
}

async function allStories(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  const found = entries.map(async (entry) => {
    const path = join(folder, entry.name);
    if (!entry.isDirectory()) return isStory(path) ? [path] : [];
    return entry.name.startsWith('.') || entry.name === 'node_modules' ? [] : allStories(path);
  });
  return (await Promise.all(found)).flat();
}

const filesIn = (folder: string) => namesIn(folder).map((name) => join(folder, name));

function read(path: string): string {
  try {
    return readFileSync(path, 'utf8');
  } catch {
    return '';
  }
}
