/** What stays in the folder that a component was moved from: files that hand it on to whatever imports it from there. */
import { readdirSync, readFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { isModule, isStylesheet } from '../../common/components/file-kinds.ts';
import { pathsBelow } from './library-components.ts';

const HANDED_ON = /^(?:\/\/|\/\*) Moved to (\.\.?\/\S+)\. /;

const mark = (way: string) => `Moved to ${way}. Whatever imports it from here still gets it.`;
export const formerPlaceText = (way: string, lines: readonly string[]): string =>
  `${[`// ${mark(way)}`, ...lines].join('\n')}\n`;
export const formerStylesheetText = (way: string, file: string): string =>
  `/* ${mark(way)} */\n@import '${way}/${file}';\n`;

/** The way from such a file's folder to the component's; null for any other text. */
export const handedOnTo = (text: string): string | null => HANDED_ON.exec(text)?.[1] ?? null;

/** Where the component lies that was moved from this folder, the next step of it; null where none was. */
function movedFrom(folder: string): string | null {
  try {
    let way: string | null = null;
    // Nobody imports what the system's file browser has left.
    for (const file of readdirSync(folder).filter((name) => isModule(name) || isStylesheet(name))) {
      way = handedOnTo(readFileSync(join(folder, file), 'utf8'));
      if (way === null) return null;
    }
    return way && join(folder, way);
  } catch {
    return null;
  }
}

/** Where the component lies by now that was moved from this folder. */
export function lastPlace(folder: string): string | null {
  const steps = [folder];
  for (let next = movedFrom(folder); next !== null; next = movedFrom(next)) {
    if (steps.includes(next)) return null;
    steps.push(next);
  }
  return steps.length > 1 ? (steps.at(-1) as string) : null;
}

/** The folders from which a component was moved to where it lies now. It may have had other capital letters there. */
export function formerPlacesOf(componentsDir: string, folder: string): string[] {
  const folders = new Set(pathsBelow(componentsDir).map((path) => join(componentsDir, dirname(path))));
  const isNamedSo = (place: string) => basename(place).toLowerCase() === basename(folder).toLowerCase();
  return [...folders].filter((place) => isNamedSo(place) && lastPlace(place) === folder);
}
