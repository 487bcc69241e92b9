/** What stays in the folder that a component was moved from: a module that hands it on to whatever imports it from there. */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { namesIn } from '../files/folders.ts';

const HANDED_ON = /^\/\/ Moved to (\.\.?\/\S+)\. /;

export const formerPlaceText = (way: string, lines: readonly string[]): string =>
  `${[`// Moved to ${way}. Whatever imports it from here still gets it.`, ...lines].join('\n')}\n`;

/** The way from such a module's folder to the component's; null for any other text. */
export const handedOnTo = (text: string): string | null => HANDED_ON.exec(text)?.[1] ?? null;

/** Where the component lies that was moved from this folder, the next step of it; null where none was. */
function movedFrom(folder: string): string | null {
  try {
    const [file, ...others] = readdirSync(folder);
    if (!file?.startsWith('index.') || others.length > 0) return null;
    const way = handedOnTo(readFileSync(join(folder, file), 'utf8'));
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
  const homes = [componentsDir, ...namesIn(componentsDir).map((name) => join(componentsDir, name))];
  const places = homes.flatMap((home) => namesIn(home).map((name) => join(home, name)));
  return places.filter((place) => lastPlace(place) === folder);
}
