import { inLineEndsOf } from '../../common/text/line-ends.ts';
import type { Saved } from '../../common/values/saved.ts';
import { updateFiles } from './atomic-file.ts';

/**
 * Saves texts that belong together, each a whole: of two changes to one file there is no sound mixture. `paths` has every
 * file of the group, null for one that it can't have; a text that is left out stays as it is. With `base`, what the files
 * held when the texts were made, a file that only others have changed stays theirs, and one that both have changed is a
 * clash.
 */
export async function saveTexts<Name extends string>(
  paths: Readonly<Record<Name, string | null>>,
  texts: Readonly<Partial<Record<Name, string>>>,
  base?: Readonly<Partial<Record<Name, string>>>,
): Promise<Saved<Record<Name, string>>> {
  const names = (Object.keys(paths) as Name[]).filter((name) => paths[name] !== null);
  const pathOf = (name: Name) => paths[name] as string;
  let saved: Saved<Record<Name, string>> | undefined;
  await updateFiles(names.map(pathOf), (current) => {
    const clashes: string[] = [];
    const now = Object.fromEntries(Object.keys(paths).map((name) => [name, ''])) as Record<Name, string>;
    const next = new Map<string, string>();
    for (const name of names) {
      const inFile = current.get(pathOf(name))?.toString() ?? null;
      now[name] = inFile ?? '';
      const [text, before] = [texts[name], base?.[name]].map((one) => one && inLineEndsOf(inFile, one));
      if (text === undefined || text === before || text === inFile) continue;
      if (before !== undefined && before !== now[name]) clashes.push(name);
      next.set(pathOf(name), text);
    }
    if (clashes.length > 0) {
      saved = { ok: false, clashes, now };
      return new Map();
    }
    for (const name of names) now[name] = next.get(pathOf(name)) ?? now[name];
    saved = { ok: true, now };
    return next;
  });
  return saved as Saved<Record<Name, string>>;
}

/** As `saveTexts`, for a file by itself. */
export async function saveText(path: string, text: string, base?: string): Promise<Saved<string>> {
  const saved = await saveTexts({ [path]: path }, { [path]: text }, base === undefined ? {} : { [path]: base });
  return { ...saved, now: saved.now[path] as string };
}
