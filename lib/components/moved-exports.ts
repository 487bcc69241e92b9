/*
 * Rewrites the paths in a library's file of exports after components were moved or renamed. The
 * text is searched for statements with a relative path, and each is passed to a callback that
 * walks up from that path until a folder leads to a component's present place. The statement then
 * gets the new path and, where the name changed, new names. Asking for leave and dropping doubled
 * lines come last, once something did change.
 */
import { existsSync } from 'node:fs';
import { basename, dirname, join, resolve } from 'node:path';
import type { PlatformConventions } from '../../common/platforms/platform-conventions.ts';
import { updateFile } from '../files/atomic-file.ts';
import { isBelow, portableRelative } from '../files/portable-path.ts';
import { sharesFolder } from './component-paths.ts';
import { lastPlace } from './former-places.ts';
import { componentNamed, componentsIn, type LibraryComponent } from './library-components.ts';
import { leadsToFile } from './module-exports.ts';
import { renamedPath, renamedText } from './renamed-files.ts';
import { renamedModule } from './renamed-module.ts';

/**
 * Group 1 runs from the indentation through the opening quote, group 2 is the path, and the
 * closing quote stays outside the match. As quotes and semicolons are barred before "from", a
 * match can span a list over several lines but not run on through another statement's string.
 */
const STATEMENT = /^([^\S\n]*(?:export|import)\b[^'"`;]*\bfrom\s+['"])(\.{1,2}\/[^'"]+)/gm;

/**
 * Has a library's file of exports take each component from where it was moved to, or only those whose former place is gone.
 * `mayChange` is asked first.
 */
export async function followMoves(
  barrelPath: string,
  conventions: PlatformConventions,
  componentsDir: string,
  mayChange: () => Promise<void>,
  { onlyLost = false } = {},
): Promise<void> {
  if (sharesFolder(conventions)) return;
  // Listed at the first statement that needs it and then kept for the others, so a file without
  // such statements costs no search.
  let components: LibraryComponent[] | undefined;
  const follow = (statement: string, start: string, module: string): string => {
    const path = resolve(dirname(barrelPath), module);
    const isThere = leadsToFile(barrelPath, module);
    if (!isBelow(componentsDir, path) || (onlyLost && isThere)) return statement;
    components ??= componentsIn(conventions, componentsDir);
    const places = components.map(({ folder }) => join(componentsDir, folder));
    // "Button/Button" may be a file.
    for (
      let folder = isThere && !existsSync(path) ? dirname(path) : path;
      isBelow(componentsDir, folder);
      folder = dirname(folder)
    ) {
      // The nearest folder that a component has now settles it: the statement is right already.
      if (places.includes(folder)) return statement;
      const named = componentNamed(conventions, components, basename(folder));
      // What the former place itself tells comes before a component that merely has the same name.
      const now = lastPlace(folder) ?? (named && join(componentsDir, named.folder));
      if (now && places.includes(now)) {
        const names = [basename(folder), basename(now)] as const;
        const way = join(now, renamedPath(portableRelative(folder, path), ...names));
        // With Button moved to atoms, "./components/Button" becomes "./components/atoms/Button".
        // The "./" is needed because a bare relative path would name a package.
        return `${renamedStart(start, ...names)}./${portableRelative(dirname(barrelPath), way)}`;
      }
    }
    return statement;
  };
  await updateFile(barrelPath, async (text) => {
    const moved = text?.replace(STATEMENT, follow) ?? null;
    // Leaves before `mayChange`, so nobody is asked when there is nothing to change.
    if (moved === text) return null;
    await mayChange();
    // An editor, or a teammate, may have added one already.
    const isAgain = (line: string, index: number, lines: string[]) =>
      /^export\b.*\bfrom\b/.test(line) && lines.indexOf(line) < index;
    // Two statements can come out alike once both lead to the new place; the first stays. Exports
    // that span several lines aren't compared.
    return (
      moved
        ?.split('\n')
        .filter((...line) => !isAgain(...line))
        .join('\n') ?? null
    );
  });
}

/** The rest of the file goes on with the names that it has imported. */
function renamedStart(start: string, from: string, to: string): string {
  if (!start.trimStart().startsWith('import')) return renamedText(start, from, to);
  // `start` ends with the opening quote, so a dot and the same quote make it a whole statement
  // that can be parsed, as in "from '.'". Both characters are cut off again afterwards.
  const end = `.${start.at(-1)}`;
  const naming = { rename: (name: string) => renamedText(name, from, to), isOwn: () => true };
  return renamedModule('index.ts', start + end, naming, true).slice(0, -end.length);
}
