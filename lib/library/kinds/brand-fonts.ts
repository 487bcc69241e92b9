/*
 * Turns each brand's font list and font files into a unit that can be listed, read, written and
 * merged. A unit's name leads through the layout to the brand's folder, and a key must pass both
 * the check on font names and the ignore rules before it gets a path. Merging works on the list
 * alone: fonts are keyed by what identifies them, joined three ways, and written back as plain
 * arrays.
 */
import { join, posix } from 'node:path';
import { FONTS_PREFIX } from '../../../common/sync/unit-names.ts';
import { filledText } from '../../../common/text/filled-text.ts';
import { jsonRecord, parsedJson } from '../../../common/text/json-text.ts';
import type { TokenLayout } from '../../../common/tokens/token-layout.ts';
import { mergeChange } from '../../../common/values/merge-change.ts';
import { fieldsOf, isRecord } from '../../../common/values/records.ts';
import { formatJson } from '../../files/json-file.ts';
import { isBelow } from '../../files/portable-path.ts';
import { brandDirPath } from '../../layout/token-paths.ts';
import { FONT_CONFIG_FILENAME } from '../../tokens/font-support.ts';
import type { FolderRules } from '../ignored-files.ts';
import { contentOf } from '../unit-content.ts';
import type { UnitKind } from '../unit-files.ts';
import { manifestKeyPath } from '../unit-paths.ts';
import { holdsFiles, LeftOutError, type MergedSides, type UnitPlace } from '../unit-place.ts';

const FONT_FILE = /\.(?:woff2?|ttf|otf|ttc|eot|svg)$/i;

export interface BrandFolders {
  projectRoot: string;
  layout: TokenLayout;
  brands: readonly string[];
}

/** Each brand's list of fonts with the files that it names, as units. One platform of a project carries them. */
export function brandFonts(
  { projectRoot, layout, brands }: BrandFolders,
  rules: FolderRules,
  onFonts: () => void,
): UnitKind {
  const place = (name: string): UnitPlace | null => {
    if (!name.startsWith(FONTS_PREFIX)) return null;
    const folder = folderOf(layout, name.slice(FONTS_PREFIX.length));
    if (folder === null || !isBelow(projectRoot, folder)) return null;
    // "fonts/Inter.woff2" goes on to manifestKeyPath, while "fonts/notes.txt" is null at once,
    // even if the list names it.
    const pathOf = (key: string) =>
      key === FONT_CONFIG_FILENAME || FONT_FILE.test(key) ? manifestKeyPath(folder, key) : null;
    return {
      name,
      folder,
      keys: () => {
        const named = filesNamedIn(join(folder, FONT_CONFIG_FILENAME));
        // The set keeps a font once when it lies under fonts and is named in the list too. Neither
        // filter looks at the disk, so a key may stand for a file that is not there.
        const wanted = new Set([FONT_CONFIG_FILENAME, ...rules.keysBelow(folder, { entry: 'fonts' }), ...named]);
        return [...wanted].filter((key) => pathOf(key) !== null && rules.reaches(folder, key));
      },
      pathFor: (key) => {
        // A key that can be no font throws, whereas one that is merely ignored here gives null.
        const path = pathOf(key);
        if (path === null) throw new LeftOutError(`Refusing what is no font: ${name} → ${key}`);
        return rules.reaches(folder, key) ? path : null;
      },
      // What the studio makes by itself where a brand has none.
      isBlank: () => {
        const { imports, faces } = fieldsOf(parsedJson(String(contentOf(join(folder, FONT_CONFIG_FILENAME)) ?? '')));
        return listOf(imports).length + listOf(faces).length === 0;
      },
      merge: (key, sides) => (key === FONT_CONFIG_FILENAME ? joinFonts(sides) : null),
      onWritten: onFonts,
      isDropped: () => true,
      isLoose: true,
      ownsFolder: false,
      staysWithLibrary: true,
    };
  };
  // Keyed by folder, because brands may share one: with an empty brandDirPattern, brands a and b
  // both lie in baseDir, and the single unit bears the name of b, the later one. The names are
  // fixed here, but list looks for files at every call.
  const names = [...new Map(brands.map((brand) => [folderOf(layout, brand), FONTS_PREFIX + brand])).values()];
  return { list: () => names.filter((name) => holdsFiles(place(name))), place };
}

/** As its owner wrote it, the list may hold anything. */
function filesNamedIn(fontsFile: string): string[] {
  const { faces } = fieldsOf(parsedJson(String(contentOf(fontsFile) ?? '')));
  const sources = listOf(faces).flatMap((face) => listOf(fieldsOf(face).sources));
  return sources.flatMap((source) => {
    // Written like the keys from the folder walk, so that ".\fonts\Inter.woff2" and
    // "fonts/Inter.woff2" count as one file.
    const path = filledText(fieldsOf(source).path);
    return path === null ? [] : [posix.normalize(path.replaceAll('\\', '/'))];
  });
}

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

/** A teammate's brand can have any name. */
function folderOf(layout: TokenLayout, brand: string): string | null {
  // brandDirPath throws for a name that leads out of the base folder. As null, such a brand has no
  // unit, and the others are still served.
  try {
    return brandDirPath(layout, brand);
  } catch {
    return null;
  }
}

/** The fonts of both, less those that either has removed. Nobody is asked: of a font that both have changed, ours counts. */
function joinFonts({ base, ours, theirs }: MergedSides): string | null {
  // Without a common base nothing counts as removed, so an empty record stands in. If one of the
  // texts holds no JSON record, the lists are not joined.
  const [before, own, other] = [base ?? '{}', ours, theirs].map(fontsIn);
  if (!before || !own || !other) return null;
  const joined = mergeChange(before, own, other) as Fonts;
  return formatJson({
    imports: Object.values(joined.imports ?? {}).flat(),
    faces: Object.values(joined.faces ?? {}).flat(),
  });
}

interface Fonts {
  imports?: Record<string, unknown[]>;
  faces?: Record<string, unknown[]>;
}

function fontsIn(text: string): Fonts | null {
  const config = jsonRecord(text);
  if (!config) return null;
  // A face of Inter, 400, normal gets the key ["Inter",400,"normal"], so a font is recognised
  // wherever it stands in the list. Of two entries with the same key the later one stays, and
  // entries that are no records fall away. Each font sits in an array of one, which joinFonts
  // flattens again.
  const listed = (list: unknown, members: string[]) =>
    Object.fromEntries(
      listOf(list)
        .filter(isRecord)
        .map((font) => [JSON.stringify(members.map((one) => font[one])), [font]]),
    );
  return { imports: listed(config.imports, ['url']), faces: listed(config.faces, ['family', 'weight', 'style']) };
}
