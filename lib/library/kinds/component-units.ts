/** The components and recipes of one platform's library, as units. */
import { basename, dirname, join } from 'node:path';
import { isFlatComponentLayout } from '../../../common/components/component-file-names.ts';
import { namesMatch } from '../../../common/components/component-names.ts';
import type { PlatformConventions } from '../../../common/platforms/platform-conventions.ts';
import { componentLocation, isInfrastructureSyncName, RECIPE_PREFIX } from '../../../common/sync/unit-names.ts';
import { componentDirFor, isAddressableComponentName, sharesFolder } from '../../components/component-paths.ts';
import { componentsAmong, flatComponentFiles } from '../../components/library-components.ts';
import { mergeRecords, RECORD_FILE } from '../../layout/conformance-record.ts';
import type { FolderRules } from '../ignored-files.ts';
import { entriesOf } from '../unit-content.ts';
import type { UnitKind } from '../unit-files.ts';
import { manifestKeyPath, spelling } from '../unit-paths.ts';
import { LeftOutError } from '../unit-place.ts';

export interface ComponentFolders {
  componentsDir: string;
  recipesDir: string;
  conventions: PlatformConventions;
}

export function componentUnits(
  { componentsDir, recipesDir, conventions }: ComponentFolders,
  rules: FolderRules,
): UnitKind {
  const isFlat = isFlatComponentLayout(conventions);
  const namesIn = (folder: string) => namesAmong(conventions, folder);

  // Turns a refusal by componentDirFor into a LeftOutError with the same message, the error that
  // this kind uses for whatever it leaves out.
  const folderOf = (base: string, dirName: string) => {
    try {
      return componentDirFor(conventions, base, dirName);
    } catch (error) {
      throw new LeftOutError((error as Error).message);
    }
  };

  /** Whether a folder holds no component, but what components import. It travels as if it were one. */
  const isShared = (base: string, name: string) => {
    const folder = join(base, name);
    // Where the conventions put a component's folder elsewhere than directly below the base, this
    // folder can't be addressed by its name, so it is no unit.
    if (sharesFolder(conventions) || name.startsWith('.') || folderOf(base, name) !== folder) return false;
    const paths = entriesOf(folder).map((entry) => `${name}/${entry.name}`);
    // The last check applies the ignore rules: a folder with nothing but Thumbs.db has entries and
    // no component, yet no content to send.
    return paths.length > 0 && componentsAmong(conventions, paths).length === 0 && rules.keysBelow(folder).length > 0;
  };
  const unitsIn = (base: string) => {
    const entries = entriesOf(base);
    const components = new Set(namesAmong(conventions, base, entries));
    // A symbolic link is no directory to its entry, so links are missing here and linkedFoldersIn
    // looks for them.
    const others = entries.filter((entry) => entry.isDirectory() && !components.has(entry.name));
    const shared = others
      .map(({ name }) => name)
      .filter((name) => isAddressableComponentName(name) && isShared(base, name));
    return [...components, ...shared];
  };

  /** They can't travel, which nobody would hear of otherwise. */
  const linkedFoldersIn = (base: string) => {
    if (sharesFolder(conventions)) return [];
    const links = entriesOf(base).filter((entry) => entry.isSymbolicLink() && isAddressableComponentName(entry.name));
    return links.map(({ name }) => name).filter((name) => entriesOf(join(base, name)).length > 0);
  };

  return {
    list: () => [
      ...unitsIn(componentsDir),
      ...linkedFoldersIn(componentsDir),
      ...unitsIn(recipesDir).map((name) => RECIPE_PREFIX + name),
    ],
    // Gives null for an infrastructure name, but throws at once if the conventions refuse the
    // folder, before any method of the unit is called.
    place: (name) => {
      if (isInfrastructureSyncName(name)) return null;
      const { dirName, isRecipe } = componentLocation(name);
      const base = isRecipe ? recipesDir : componentsDir;
      const folder = folderOf(base, dirName);
      const requirePath = (key: string) => {
        const path = manifestKeyPath(folder, key);
        if (path !== null) return path;
        throw new LeftOutError(`Refusing component file outside its directory: ${name}/${key}`);
      };
      return {
        name,
        folder,
        keys: () => {
          const keys = isFlat
            ? flatComponentFiles(conventions, rules.filesIn(folder), dirName)
            : rules.keysBelow(folder);
          // Some systems allow a backslash in a name, which on others leads elsewhere.
          keys.forEach(requirePath);
          // One key that leads outside has thrown by now and stops the whole unit, instead of
          // being skipped in silence.
          return keys;
        },
        pathFor: (key) => {
          const path = requirePath(key);
          // In a flat library the files of many components lie side by side, so a key must also be
          // one of this component's own. Another component's file gives null, as an ignored one
          // does.
          const isOwn = !isFlat || flatComponentFiles(conventions, [key], dirName).length > 0;
          return isOwn && rules.reaches(folder, key) ? path : null;
        },
        // "Button" and "button" are one folder on macOS and Windows, and each would remove the other's files.
        refuse: () => {
          const own = isFlat ? dirName : basename(folder);
          const others = isFlat
            ? namesIn(base).filter((other) => namesMatch(other, dirName))
            : entriesOf(dirname(folder)).map((entry) => entry.name);
          // In a flat library the others have already been matched by name; otherwise the spelling
          // decides.
          const other = others.find((found) => found !== own && (isFlat || spelling(found) === spelling(own)));
          // If "button" arrives where only "Button" exists, it is refused. Where a folder already
          // has both, the exact name is among the others and the write goes on.
          if (other === undefined || others.includes(own)) return;
          throw new LeftOutError(
            `${name} was not written: this library already has "${other}", which is the same name on macOS and Windows. Rename one of them.`,
          );
        },
        // Versions of text studios may say nothing of subfolders.
        isDropped: (key, version) => {
          const [top, ...deeper] = key.split('/');
          // "Button.tsx" lies at the top and may be dropped. "icons/add.ts" may be dropped only if
          // the version has some file below icons, since a version without any may simply not know
          // of the folder. The slash keeps "icons2/a.ts" from counting as one.
          return deeper.length === 0 || version.some((kept) => spelling(kept).startsWith(spelling(`${top}/`)));
        },
        // Compared by its last part, so a record in a subfolder is merged too. For other files
        // null says that there is no merge of their own.
        merge: (key, { ours, theirs }) => (basename(key) === RECORD_FILE ? mergeRecords(ours, theirs) : null),
        // A getter, so the disk is read when somebody asks, and the answer changes once a
        // component appears in the folder. Copying the unit with a spread would freeze it.
        get isLoose() {
          return isShared(base, dirName);
        },
        ownsFolder: !isFlat,
        staysWithLibrary: false,
      };
    },
  };
}

/** By the names of the folders that hold them, or by their own where they share one. Those below are sent with these. */
function namesAmong(conventions: PlatformConventions, folder: string, entries = entriesOf(folder)): string[] {
  // Looks one level down, so a folder Button gives "Button" and "Button/Button.tsx", enough to
  // tell a component by its folder or by its file.
  const paths = entries.flatMap((entry) => [
    entry.name,
    ...(entry.isDirectory() ? entriesOf(join(folder, entry.name)).map(({ name }) => `${entry.name}/${name}`) : []),
  ]);
  const found = componentsAmong(conventions, paths);
  // A folder with several components is one unit, hence the set. Without a folder, the component's
  // own name counts.
  return [...new Set(found.map((component) => component.folder || component.name))];
}
