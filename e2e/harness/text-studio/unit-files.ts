/**
 * The files of what travels as a unit. All of a component's are read as text; beside the components whatever isn't text stays
 * out.
 */
import { existsSync, lstatSync, readdirSync, readFileSync, rmdirSync, rmSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { replaceFile } from './sync-file.ts';

/** Texts by their paths in the unit. */
export type Texts = Record<string, string>;

const LIBRARY = 'platforms/react/ds-lib';
const COMPONENTS = `${LIBRARY}/src/components`;
const RECIPES = `${LIBRARY}/src/recipes`;
const DOCUMENTS = ['CLAUDE.md', 'AGENTS.md'];
/**
 * Holds for every unit. The names in the next pattern are left out only of library and project
 * entries, so a component may have a folder called "build".
 */
const LEFT_OUT = /^(?:node_modules|\.git|\.DS_Store|Thumbs\.db|desktop\.ini)$/;
const BUILT =
  /^(?:dist|dist-ssr|build|storybook-static|coverage|\.vite|\.cache|\.turbo|\.parcel-cache|\.corvalen|\.env|\.env\..*|.*(?:\.log|\.local|\.tmp|~))$/;
/** These travel on other ways. */
const ELSEWHERE = [COMPONENTS, RECIPES, `${LIBRARY}/src/tokens`];

export function unitNames(root: string): string[] {
  const within = (folder: string) =>
    entriesOf(join(root, folder)).filter((name) => existsSync(join(root, folder, name, `${name}.tsx`)));
  const beside = [
    ...entriesOf(join(root, LIBRARY)).map((entry) => `library:${entry}`),
    'library:@platform.yml',
    ...DOCUMENTS.map((document) => `project:${document}`),
  ];
  return [
    ...within(COMPONENTS),
    ...within(RECIPES).map((name) => `recipe:${name}`),
    ...beside.filter((name) => Object.keys(readUnit(root, name)).length > 0),
  ];
}

export function readUnit(root: string, name: string): Texts {
  const place = placeOf(name);
  if (!place) return {};
  const { folder, entry } = place;
  // A component's keys start within its own folder, as "Button.tsx". Those of a library or project
  // entry start with the entry itself, as "src/index.ts".
  const keys = entry === null ? componentFiles(join(root, folder)) : entryFiles(root, folder, entry);
  return Object.fromEntries(keys.map((key) => [key, readFileSync(join(root, folder, key), 'utf8')]));
}

/** Afterwards the unit has these files and no others. */
export function writeUnit(root: string, name: string, texts: Texts): void {
  const place = placeOf(name);
  if (!place) return;
  const { folder, entry } = place;
  // All keys are checked before the first file is written, so a refused unit changes nothing.
  for (const key of Object.keys(texts)) {
    // Refuses "/a", "a\b", "a//b" and "a/../b", each of which could lead out of the folder or name
    // a file in a second way.
    const isPlain = !/^\/|\\/.test(key) && key.split('/').every((part) => !['', '.', '..'].includes(part));
    if (!isPlain) throw new Error(`Refusing component file outside its directory: ${name}/${key}`);
    if (entry === null) continue;
    if (key.split('/')[0] !== entry) throw new Error(`Refusing library file outside its unit: ${name} → ${key}`);
    // The slash at both ends keeps the match to whole names: "src/components/Button.tsx" is
    // refused, "src/components-old/a.ts" is not.
    const isElsewhere = ELSEWHERE.some((owned) => `${folder}/${key}/`.startsWith(`${owned}/`));
    if (isElsewhere) throw new Error(`Refusing library file owned by another channel: ${name} → ${key}`);
  }
  // Only files that readUnit answers can be removed below, so a picture beside the components
  // stays.
  const before = Object.keys(readUnit(root, name));
  for (const [key, text] of Object.entries(texts)) replaceFile(join(root, folder, key), text);
  // Older versions had no subfolders.
  const folders = new Set(Object.keys(texts).flatMap((key) => (key.includes('/') ? [key.split('/')[0]] : [])));
  // A component's old file in a subfolder goes only if the new texts use that subfolder too. With
  // "Button.tsx" and "parts/a.tsx" coming in, an old "parts/b.tsx" is removed and an old
  // "icons/c.tsx" stays.
  const isKnown = (key: string) => entry !== null || !key.includes('/') || folders.has(key.split('/')[0]);
  for (const key of before.filter((key) => !(key in texts) && isKnown(key))) {
    rmSync(join(root, folder, key), { force: true });
    if (entry === null) removeEmpty(join(root, folder), dirname(join(root, folder, key)));
  }
}

export function specPath(root: string, name: string): string {
  const recipe = /^recipe:(.*)/.exec(name)?.[1];
  const file = recipe === undefined ? `${name}.spec.yaml` : `recipes/${recipe}.recipe.yaml`;
  // Lowercase throughout: "Button" gives specs/button.spec.yaml, and "recipe:Login" gives
  // specs/recipes/login.recipe.yaml.
  return join(root, 'specs', file.toLowerCase());
}

/** Null for what has no place here. */
function placeOf(name: string): { folder: string; entry: string | null } | null {
  // A name without a prefix doesn't match, so the kind stays empty and the whole name is the
  // component's.
  const [, kind = '', own = name] = /^(library:|project:|recipe:)(.*)/.exec(name) ?? [];
  if (kind === 'project:') return DOCUMENTS.includes(own) ? { folder: '.', entry: own } : null;
  if (own === '@platform.yml') return { folder: 'platforms/react', entry: 'platform.yml' };
  // The rest must be a single plain name, since it becomes part of a path: slashes, the empty
  // name, "." and ".." have no place.
  if (/[/\\]|^\.{0,2}$/.test(own)) return null;
  if (kind === 'library:') return { folder: LIBRARY, entry: own };
  return { folder: `${kind ? RECIPES : COMPONENTS}/${own}`, entry: null };
}

const entriesOf = (folder: string) => (existsSync(folder) ? readdirSync(folder).sort() : []);

function componentFiles(folder: string, above = ''): string[] {
  const names = entriesOf(join(folder, above)).filter((name) => !LEFT_OUT.test(name));
  const keys = names.flatMap((name) => {
    const key = above + name;
    return lstatSync(join(folder, key)).isDirectory() ? componentFiles(folder, `${key}/`) : [key];
  });
  return keys.sort();
}

function entryFiles(root: string, folder: string, key: string): string[] {
  const path = join(root, folder, key);
  const name = key.split('/').at(-1) as string;
  if (LEFT_OUT.test(name) || BUILT.test(name) || ELSEWHERE.includes(`${folder}/${key}`) || !existsSync(path)) return [];
  const status = lstatSync(path);
  if (status.isDirectory()) return entriesOf(path).flatMap((child) => entryFiles(root, folder, `${key}/${child}`));
  // Links and files over 10 MiB are passed over before anything is read.
  if (!status.isFile() || status.size > 10 * 1024 * 1024) return [];
  const bytes = readFileSync(path);
  // Text is what has no zero byte and comes back unchanged from decoding as UTF-8. Invalid bytes
  // would turn into replacement characters and differ.
  return !bytes.includes(0) && Buffer.from(bytes.toString()).equals(bytes) ? [key] : [];
}

function removeEmpty(unit: string, folder: string): void {
  // Climbs from the removed file's folder and stops at the first that still holds something, or at
  // the unit's own folder, which stays even when empty.
  if (folder === unit || entriesOf(folder).length > 0) return;
  rmdirSync(folder);
  removeEmpty(unit, dirname(folder));
}
