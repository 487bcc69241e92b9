/** Gives one of two components that share their name another one. Whatever imports it under the old one still gets it. */
import { existsSync, lstatSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { basename, dirname, join, resolve } from 'node:path';
import { componentNameKey, isSafeComponentName, namesMatch } from '../../common/components/component-names.ts';
import { componentSpecFile } from '../../common/components/component-spec.ts';
import { isModule, isScript, isStylesheet } from '../../common/components/file-kinds.ts';
import { readTextFile, updateFile, updateFiles, writeFileAtomic } from '../files/atomic-file.ts';
import type { Content } from '../files/content.ts';
import { moveFolder } from '../files/folders.ts';
import { rm } from '../files/held-files.ts';
import { formatForProject } from '../files/json-file.ts';
import { isWithin, portableRelative } from '../files/portable-path.ts';
import { throughGate } from '../files/project-gate.ts';
import { componentIdOf, parseRecord, RECORD_FILE } from '../layout/conformance-record.ts';
import { requireActivePlatform } from '../layout/platform-context.ts';
import { specsFolder } from '../layout/project-paths.ts';
import { keepFollowedSpec, readImplementationMetadata } from './component-metadata.ts';
import { innerFolders, recordIn } from './component-paths.ts';
import { handingOn } from './former-places.ts';
import { barrelsAround } from './library-barrel.ts';
import { componentsIn, pathsBelow } from './library-components.ts';
import { leadsToFile } from './module-exports.ts';
import { followMoves } from './moved-exports.ts';
import { codeName, renamedFile, renamedPath, renamedText, withWays } from './renamed-files.ts';
import { declaresTwice } from './renamed-module.ts';
import { requireInside } from './rendering-files.ts';
import { resolveSpecPath } from './spec-files.ts';
import { replaceSpec } from './spec-store.ts';

/**
 * The component is picked by its folder and not by its name, because two of them may have the same
 * name.
 */
export interface Renaming {
  /** Where it lies among the components. */
  folder: string;
  /**
   * Any spelling that isSafeComponentName accepts; renameComponent turns it into the library's
   * own.
   */
  to: string;
  platform?: string | undefined;
}

/** Answers the name as the library spells it. */
export async function renameComponent(projectRoot: string, { folder, to, platform }: Renaming): Promise<string> {
  if (!isSafeComponentName(to)) throw new Error('Invalid component name');
  return throughGate(projectRoot, async () => {
    const { conventions, componentsDir, dsLibDir } = await requireActivePlatform(projectRoot, platform);
    const components = componentsIn(conventions, componentsDir);
    const name = basename(folder);
    // The name is taken from the folder's last step, and the paths and texts below are renamed by
    // it. A component that is listed under another name than its folder's is therefore refused as
    // well.
    if (!components.some((one) => one.folder === folder && one.name === name)) {
      throw new Error(`${folder} holds no component any more.`);
    }
    // A capital in the old name means that folders are spelled as in code: "Drawer" and
    // "sideDrawer" give "SideDrawer". A folder called "drawer" would give "side-drawer".
    const next = /[A-Z]/.test(name) ? codeName(to) : componentNameKey(to);
    const [from, target] = [join(componentsDir, folder), join(componentsDir, dirname(folder), next)];
    // The component itself is among those compared, so a mere change of spelling is refused too.
    // The look at the disk finds folders that hold no listed component but would be in the way of
    // the move.
    if (components.some((one) => namesMatch(one.name, next)) || existsSync(target)) {
      throw new Error(`The library has a ${next} already. Choose another name.`);
    }
    if (innerFolders(conventions).length > 0 || existsSync(join(from, 'package.json'))) {
      throw new Error(
        `${folder} is a package of its own, which others import by its name. A developer has to rename it.`,
      );
    }
    const barrels = barrelsAround(componentsDir, from, dsLibDir);
    // Checked before the first change, so that a refusal here leaves nothing to undo.
    await Promise.all([from, ...barrels].map((path) => requireInside(projectRoot, path)));

    // Links stay as they are.
    const paths = pathsBelow(from).filter((path) => lstatSync(join(from, path)).isFile());
    await requireRoom(from, paths, name, next);

    // This has to come before the move: the record is still at its old place, and what is written
    // to it goes along with the folder.
    const spec = await copySpec(projectRoot, name, next, recordIn(conventions, from, name));
    await moveFolder(from, target);
    // On a failure the folder goes back and the copied spec is deleted, then the error is passed
    // on. The variable spec is null where copySpec made no file, so a spec that was there before
    // isn't deleted.
    await renameFiles(target, paths, name, next).catch(async (error) => {
      await moveFolder(target, from);
      if (spec) await rm(spec);
      throw error;
    });
    // One that a program holds open must not keep the others from getting what they import.
    const old = paths.filter((path) => renamedPath(path, name, next) !== path);
    // The new files were written beside the old ones, which are deleted here. A failure is kept in
    // the result and thrown at the end, when the imports have been followed.
    const removals = await Promise.allSettled(old.map((path) => rm(join(target, path))));
    // The former place has to be filled before followFiles runs, which asks the disk whether an
    // import still leads to a file there.
    for (const [file, text] of Object.entries(await handingOn(conventions, from, target))) {
      await writeFileAtomic(join(from, file), text);
    }
    for (const barrel of barrels) await followMoves(barrel, conventions, componentsDir, async () => {});
    const sources = join(dsLibDir, 'src');
    // Where the components lie within "src", one walk reaches both. Otherwise each folder gets its
    // own.
    for (const home of isWithin(sources, componentsDir) ? [sources] : [sources, componentsDir]) {
      await followFiles(home, from, target);
    }
    // The renaming is complete by now, and the caller still hears of an old file that couldn't be
    // deleted.
    for (const removal of removals) if (removal.status === 'rejected') throw removal.reason;
    return next;
  });
}

/** The other one keeps the spec that both have followed. Answers the new one's path; null where none was made. */
async function copySpec(projectRoot: string, name: string, next: string, record: string): Promise<string | null> {
  const specsDir = specsFolder(projectRoot);
  const spec = await resolveSpecPath(specsDir, name, componentIdOf(await readImplementationMetadata(record), name));
  const text = spec && (await readTextFile(spec));
  if (!text) return null;
  // Its new name must not leave the component behind the spec that it follows.
  await keepFollowedSpec(record, text);
  const file = componentSpecFile(next);
  const path = join(specsDir, file);
  // Written only where no file is at that path yet. A spec that exists already stays, and the null
  // answered for it keeps the undoing in renameComponent away from it.
  const isMade = await replaceSpec(projectRoot, path, renamedFile(file, text, name, next), (now) => now === null);
  return isMade ? path : null;
}

/** Neither a file nor a name in it may take another one's place. */
async function requireRoom(folder: string, paths: readonly string[], name: string, next: string): Promise<void> {
  const after = paths.map((path) => renamedPath(path, name, next));
  // A path whose first place in the list is before its own is there twice. "Drawer.tsx" and
  // "SideDrawer.tsx" both give "SideDrawer.tsx", so the second is found at index 1 with its first
  // place at 0.
  const twice = after.find((path, index) => after.indexOf(path) < index);
  if (twice) throw new Error(`${name} has a file called ${twice} already. Choose another name.`);
  for (const path of paths.filter(isScript)) {
    const text = await readFile(join(folder, path), 'utf8');
    const renamed = renamedFile(path, text, name, next);
    // Only a clash that the renaming would bring about is refused. A text that declares something
    // twice already doesn't stop it.
    if (declaresTwice(path, renamed) && !declaresTwice(path, text)) {
      throw new Error(`${path} has something else called ${next} already. Choose another name.`);
    }
  }
}

async function renameFiles(folder: string, paths: readonly string[], name: string, next: string): Promise<void> {
  const newPath = (path: string) => join(folder, renamedPath(path, name, next));
  // Both the old and the new path of each file are handed over, the old to be read and the new to
  // be written. A file such as "index.ts" has one path for both, which the set keeps from being
  // there twice.
  const all = [...new Set(paths.flatMap((path) => [join(folder, path), newPath(path)]))];
  await updateFiles(all, (current) => {
    const contents = paths.flatMap((path): [string, Content][] => {
      const content = current.get(join(folder, path)) ?? '';
      // Content that isn't text is carried to its new path unchanged, and is left out where the
      // path stays the same.
      if (typeof content !== 'string') return path === renamedPath(path, name, next) ? [] : [[newPath(path), content]];
      const text = renamedFile(path, content, name, next);
      return [[newPath(path), basename(path) === RECORD_FILE ? renamedRecord(text, name, next) : text]];
    });
    return new Map(contents);
  });
}

/** The former place hands on the component, but not what else lay there, as "../Drawer/Drawer.types". */
async function followFiles(sources: string, from: string, to: string): Promise<void> {
  const names = [basename(from), basename(to)] as const;
  for (const path of pathsBelow(sources)) {
    const file = join(sources, path);
    const isMeant = (isModule(path) || isStylesheet(path) || path.endsWith('.mdx')) && lstatSync(file).isFile();
    // Files at the former place have just been written to lead to the new one, and those in the
    // new folder were renamed with it. Following either again would spoil them.
    if (!isMeant || isWithin(from, file) || isWithin(to, file)) continue;
    const placeOf = (way: string) => resolve(dirname(file), way);
    const ways = {
      rename: (name: string) => renamedText(name, ...names),
      // A way into the old folder is changed only if it no longer leads to a file.
      // "../atoms/Drawer/Drawer" stays while a module is handed on there.
      isOwn: (way: string) => isWithin(from, placeOf(way)) && !leadsToFile(file, way),
      // From "Card/Card.tsx", "../atoms/Drawer/Drawer.types" is "Drawer.types" within the old
      // folder. That becomes "SideDrawer.types" and then "../atoms/SideDrawer/SideDrawer.types".
      follow: (way: string) =>
        portableRelative(dirname(file), join(to, renamedPath(portableRelative(from, placeOf(way)), ...names))),
    };
    // A way to something inside the old folder has the folder's name and a slash in it, so most
    // files are passed over without being parsed.
    const change = (text: string) => (text.includes(`${names[0]}/`) ? withWays(path, text, ways) : text);
    const before = await readFile(file, 'utf8');
    // The first reading only tells whether there is anything to write. The change is then made
    // anew on the text that updateFile hands in, which may be a later one; a missing or empty text
    // is left as it is.
    if (change(before) !== before) await updateFile(file, (text) => text && change(text));
  }
}

function renamedRecord(text: string, name: string, next: string): string {
  const record = parseRecord(text);
  // Only an id that follows from the old name is replaced, as "drawer" for Drawer becomes
  // "side-drawer". One chosen otherwise stays, and so does a text that gives no record. The
  // component's name in the text has been changed by renamedFile before.
  const isUsual = componentIdOf(record, name) === componentNameKey(name);
  return record && isUsual ? formatForProject({ ...record, componentId: componentNameKey(next) }) : text;
}
