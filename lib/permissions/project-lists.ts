import { readFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { fieldsOf } from '../../common/values/records.ts';
import { parseJson, readJsonLeniently, updateJson } from '../files/json-file.ts';
import { OWNER_ONLY, userFolder } from '../settings/settings-store.ts';

/**
 * A list for each of this machine's projects, in a file of the user's own folder: a project's files also arrive from
 * teammates, so they can't say it themselves.
 */
export function projectLists<Entry>(file: string, isEntry: (value: unknown) => value is Entry) {
  const path = () => join(userFolder(), file);
  const listIn = (lists: unknown, projectRoot: string): Entry[] => {
    const list = fieldsOf(lists)[resolve(projectRoot)];
    return Array.isArray(list) ? list.filter(isEntry) : [];
  };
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
        [resolve(projectRoot)]: change(listIn(lists, projectRoot)),
      });
      await updateJson(path(), changed, OWNER_ONLY);
    },
  };
}
