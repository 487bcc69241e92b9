import { existsSync } from 'node:fs';
import { basename, dirname, join, resolve } from 'node:path';
import type { PlatformConventions } from '../../common/platforms/platform-conventions.ts';
import { updateFile } from '../files/atomic-file.ts';
import { isBelow, portableRelative } from '../files/portable-path.ts';
import { sharesFolder } from './component-paths.ts';
import { lastPlace } from './former-places.ts';
import { componentNamed, componentsIn, type LibraryComponent } from './library-components.ts';

const FROM = /(?<=\bfrom\s+['"])\.{1,2}\/[^'"]+(?=['"])/;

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
  let components: LibraryComponent[] | undefined;
  const whereNow = (module: string): string => {
    const path = resolve(dirname(barrelPath), module);
    if (!isBelow(componentsDir, path) || (onlyLost && existsSync(path))) return module;
    components ??= componentsIn(conventions, componentsDir);
    const places = components.map(({ folder }) => join(componentsDir, folder));
    for (let folder = path; isBelow(componentsDir, folder); folder = dirname(folder)) {
      if (places.includes(folder)) return module;
      const named = componentNamed(conventions, components, basename(folder));
      const now = lastPlace(folder) ?? (named && join(componentsDir, named.folder));
      if (now && places.includes(now)) {
        return `./${portableRelative(dirname(barrelPath), join(now, portableRelative(folder, path)))}`;
      }
    }
    return module;
  };
  await updateFile(barrelPath, async (text) => {
    const lines = text?.split('\n') ?? [];
    const moved = lines.flatMap((line) => {
      const next = line.replace(FROM, whereNow);
      // An editor, or a teammate, may have added it already.
      return next !== line && lines.includes(next) ? [] : [next];
    });
    if (text === null || moved.join('\n') === text) return null;
    await mayChange();
    return moved.join('\n');
  });
}
