import { readFileSync, realpathSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { fieldsOf } from '../../common/values/records.ts';
import { parseJson, readJsonLeniently, updateJson } from '../files/json-file.ts';
import { OWNER_ONLY, userFolder } from '../settings/settings-store.ts';

/** The same folder whichever way leads there: a link, or other letters that the disk takes for these. */
export function placeOf(folder: string): string {
  try {
    return realpathSync.native(folder);
  } catch {
    return resolve(folder);
  }
}

/**
 * A list for each of this machine's projects, in a file of the user's own folder: a project's files also arrive from
 * teammates, so they can't say it themselves.
 */
export function projectLists<Entry>(file: string, isEntry: (value: unknown) => value is Entry) {
  const path = () => join(userFolder(), file);
  // Up to version 0.2.0 they were kept by the way.
  const listIn = (lists: unknown, projectRoot: string): Entry[] =>
    [...new Set([placeOf(projectRoot), resolve(projectRoot)])].flatMap((folder) => {
      const list = fieldsOf(lists)[folder];
      return Array.isArray(list) ? list.filter(isEntry) : [];
    });
  return {
    read: async (projectRoot: string) => listIn(await readJsonLeniently(path()), projectRoot),
    /** For who can't wait. */
    readSync: (projectRoot: string) => {
      try {
        return listIn(parseJson(readFileSync(path(), 'utf8')), projectRoot);
      } catch {
        return [];
      }
    },
    /** Of all projects that have one. */
    folders: async () => Object.keys(fieldsOf(await readJsonLeniently(path()))),
    change: async (projectRoot: string, change: (entries: Entry[]) => Entry[]) => {
      const changed = (lists: unknown) => ({
        ...fieldsOf(lists),
        [resolve(projectRoot)]: undefined,
        [placeOf(projectRoot)]: change(listIn(lists, projectRoot)),
      });
      await updateJson(path(), changed, OWNER_ONLY);
    },
  };
}
