/** Which files are a component's own: its source, the stories and what they import say so, whatever they are called. */
import { existsSync, readFileSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { basename, dirname, join, resolve } from 'node:path';
import { namesMatch } from '../../common/components/component-names.ts';
import { isScript, isSource, isStory, isStyle } from '../../common/components/file-kinds.ts';
import { namesIn } from '../files/folders.ts';
import { isWithin } from '../files/portable-path.ts';
import { indexFileIn } from '../layout/library-root.ts';
import { parseModule, resolveModule } from './public-component-exports.ts';

/** All paths are absolute. */
export interface ComponentPlace {
  name: string;
  directory: string;
  source: string;
  /** Other components' files lie there, too. */
  isShared: boolean;
}

/**
 * Each of these is given the `usual` one, which the platform's pattern names and new components get. An index that only
 * hands the component on isn't its source: whatever replaces that would take away what else it hands on.
 */
export function ownSource(place: Omit<ComponentPlace, 'source'>, usual: string): string {
  const there = spelledAsThere(place, usual);
  let source = existsSync(there) ? there : (sourceBeside(place, dirname(usual)) ?? usual);
  for (const seen = new Set<string>(); !seen.has(source); ) {
    seen.add(source);
    const inner = handedOn(source, place.name);
    if (inner && isWithin(place.directory, inner)) source = inner;
  }
  return source;
}

function sourceBeside(place: Omit<ComponentPlace, 'source'>, folder: string): string | undefined {
  // "Badge.types.ts" has no component.
  const sources = filesIn(folder).filter((path) => isSource(path) && /^[^.]+\.\w+$/.test(basename(path)));
  const index = indexFileIn(folder);
  const named = sources.find((path) => bearsName(place, path));
  return named ?? (!place.isShared && sources.includes(index) ? index : likeliest(place, sources));
}

/** "IoButton.html" is the template of IOButton as well, as long as there is no "IOButton.html". */
export function spelledAsThere(place: Omit<ComponentPlace, 'source'>, usual: string): string {
  const endingOf = (path: string) => basename(path).replace(/^[^.]*/, '');
  const isAlike = (path: string) => endingOf(path) === endingOf(usual) && bearsName(place, path);
  return existsSync(usual) ? usual : (filesIn(dirname(usual)).find(isAlike) ?? usual);
}

export function ownStyle(place: ComponentPlace, usual: string): string {
  const { directory, source, isShared } = place;
  const imported = importedStyles(place).filter(
    (path) => path === usual || (isWithin(directory, path) && (!isShared || bearsName(place, path))),
  );
  const folders = new Set([directory, dirname(source), dirname(usual)]);
  const beside = [...folders].flatMap((folder) => filesIn(folder).filter(isStyle));
  return chosen(place, imported, usual) ?? imported[0] ?? chosen(place, beside, usual) ?? usual;
}

export function ownStories(place: ComponentPlace, usual: string): string {
  if (shows(storyAt(usual), place)) return usual;
  const there = storiesIn(place).map(storyAt);
  const shown = there.flatMap((story) => (shows(story, place) ? story.path : []));
  // Older ones don't say what they show.
  const untold = there.flatMap(({ path, component }) => (path === usual || !component ? path : []));
  return likeliest(place, shown) ?? shown[0] ?? chosen(place, untold, usual) ?? usual;
}

const chosen = (place: ComponentPlace, paths: readonly string[], usual: string) =>
  paths.includes(usual) ? usual : likeliest(place, paths);

/** The one that bears the component's name, else the only one. */
function likeliest(place: Omit<ComponentPlace, 'source'>, paths: readonly string[]): string | undefined {
  const isOnly = paths.length === 1 && !place.isShared;
  return paths.find((path) => bearsName(place, path)) ?? (isOnly ? paths[0] : undefined);
}

const bearsName = ({ name }: { name: string }, path: string) => namesMatch(basename(path).replace(/\..*/, ''), name);

/** The module that an index has the component from; null for one that has something of its own. */
function handedOn(path: string, name: string): string | null {
  if (!/^index\./.test(basename(path)) || !isScript(path)) return null;
  const text = read(path);
  const modules = new Map<string, string[]>();
  for (const statement of parseModule(path, text).program.body) {
    const own = 'declaration' in statement && statement.declaration;
    if (!/^(Import|Export)/.test(statement.type) || (own && own.type !== 'Identifier')) return null;
    if (!('source' in statement) || !statement.source) continue;
    const { value, start } = statement.source;
    const clause = text.slice(statement.start, start);
    const module = /^\w+\s+type\b/.test(clause) ? null : resolveModule(path, value);
    // "Badge" of "default as Badge".
    if (module) modules.set(module, [basename(value), ...(clause.match(/[\w$]+\b(?!\s+as\s)/g) ?? [])]);
  }
  const from = (fits: (one: string) => boolean) => [...modules].find(([, names]) => names.some(fits))?.[0];
  const only = modules.size === 1 ? [...modules.keys()][0] : null;
  return from((one) => namesMatch(one, name)) ?? from((one) => one === 'default') ?? only ?? null;
}

/**
 * What else styles the component or shows it: it belongs to others as well, lies elsewhere or is a further one. Stories are
 * sought in all of the given folders where the component has none of its own.
 */
export async function sharedFiles(
  place: ComponentPlace & { style: string; stories: string },
  folders: readonly string[],
): Promise<string[]> {
  const elsewhere = existsSync(place.stories) ? [] : [...new Set(folders)].map((folder) => storiesBelow(folder));
  const shown = (await Promise.all(elsewhere)).flat().flatMap((story) => (shows(story, place) ? story.path : []));
  const found = [
    ...importedStyles(place),
    ...codedStyles(place),
    ...(place.isShared ? [] : storiesIn(place)),
    ...shown,
  ];
  return [...new Set(found)].filter((path) => path !== place.style && path !== place.stories);
}

/** The stylesheets that the source names, as far as they are there. */
function importedStyles({ directory, source }: ComponentPlace): string[] {
  const paths = namedIn(source)
    .filter(isStyle)
    .map((path) => {
      if (path.startsWith('.')) return resolve(dirname(source), path);
      // By an alias, such as "@/components/badge/badge.scss".
      const [, inFolder = ''] = path.split(`/${basename(directory)}/`);
      return join(directory, inFolder);
    });
  return [...new Set(paths)].filter((path) => isStyle(path) && existsSync(path));
}

/** Modules such as "badge.styles.ts" and "badge.css.ts", whose styles are code. */
const codedStyles = ({ source }: ComponentPlace): string[] =>
  namedIn(source)
    .flatMap((path) => resolveModule(source, path) ?? [])
    .filter((path) => /^(.+\.)?(styles?|css)\.[jt]s$/.test(basename(path)));

/** What stands in quotes, comments left out. */
function namedIn(source: string): string[] {
  const code = read(source).replace(/\/\*.*?\*\/|^\s*\/\/[^\n]*/gms, '');
  return [...code.matchAll(/(["'])([^"'\n?]+)(?:\?[^"'\n]*)?\1/g)].map(([, , path = '']) => path);
}

interface Story {
  path: string;
  /** As the file calls it, and the path that it is imported from. */
  component: string | undefined;
  from: string | null;
}

function storyAt(path: string): Story {
  const text = read(path);
  const named = /\bcomponent\s*:\s*([\w$]+)|<Meta\b[^>]*\bcomponent=\{([\w$]+)/.exec(text);
  const component = named?.slice(1).find(Boolean);
  const imports = component ? [...text.matchAll(/\bimport\s+([^;'"]+?)\s+from\s*["'](\.[^"']*)["']/g)] : [];
  const [, , module] = imports.find(([, names = '']) => names.split(/[^\w$]+/).includes(component ?? '')) ?? [];
  return { path, component, from: module ? resolve(dirname(path), module).replace(/[/\\]index$/, '') : null };
}

/** Whether stories name the component as theirs, by its name or by where it is imported from. */
function shows({ component, from }: Story, { name, directory, source, isShared }: ComponentPlace): boolean {
  if (!component) return false;
  const own = [source, source.replace(/\.[^./\\]*$/, ''), ...(isShared ? [] : [dirname(source), directory])];
  return namesMatch(component, name) || own.includes(from ?? '');
}

/** In the component's folder and those in it, such as "stories". */
function storiesIn({ directory, isShared }: ComponentPlace): string[] {
  const inner = isShared
    ? []
    : filesIn(directory).filter((path) => !/(^\.|\.[^.]+$|^node_modules$)/.test(basename(path)));
  return [directory, ...inner].flatMap((folder) => filesIn(folder).filter(isStory));
}

/** A summary of all components asks for each of them at once. */
const searches = new Map<string, Promise<Story[]>>();

function storiesBelow(folder: string): Promise<Story[]> {
  const search = searches.get(folder) ?? searchStories(folder).finally(() => searches.delete(folder));
  searches.set(folder, search);
  return search;
}

async function searchStories(folder: string): Promise<Story[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  const found = entries.map(async (entry) => {
    const path = join(folder, entry.name);
    if (!entry.isDirectory()) return isStory(path) ? [storyAt(path)] : [];
    return entry.name.startsWith('.') || entry.name === 'node_modules' ? [] : searchStories(path);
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
