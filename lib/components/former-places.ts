/** What stays in the folder that a component was moved from: files that hand it on to whatever imports it from there. */
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { namesMatch } from '../../common/components/component-names.ts';
import { isModule, isScript, isSource, isStylesheet } from '../../common/components/file-kinds.ts';
import type { PlatformConventions } from '../../common/platforms/platform-conventions.ts';
import { portableRelative } from '../files/portable-path.ts';
import { indexFileIn } from '../layout/library-root.ts';
import { isComponentDirectory } from './component-paths.ts';
import { pathsBelow } from './library-components.ts';
import { moduleExports, type Origin } from './module-exports.ts';
import { renamedPath, renamedText } from './renamed-files.ts';

const HANDED_ON = /^(?:\/\/|\/\*) Moved to (\.\.?\/\S+)\. /;
const ENDING = /\.[^.]+$/;

const mark = (way: string) => `Moved to ${way}. Whatever imports it from here still gets it.`;
export const formerPlaceText = (way: string, lines: readonly string[]): string =>
  `${[`// ${mark(way)}`, ...lines].join('\n')}\n`;

/**
 * The texts for the former place, by the names of their files: its index, and those for whoever imports the source itself,
 * as "../Button/Button", or its stylesheet. Both are absolute folders. One that has got a new name on the way is handed on
 * under the old one, too.
 */
export async function handingOn(
  conventions: PlatformConventions,
  from: string,
  to: string,
): Promise<Record<string, string>> {
  const [index, source] = [indexFileIn(to), await sourceIn(to)];
  const [before, now] = [from, to].map((folder) => basename(folder)) as [string, string];
  const formerName = (file: string) => renamedPath(file, now, before);
  const sourceName = basename(source).replace(ENDING, '');
  const modules = new Map([['index', existsSync(index) ? index : source]]);
  // Imports name the ending of "Button.svelte", and find "Button.svelte.ts" by it.
  if (sourceName !== 'index') modules.set(formerName(isScript(source) ? sourceName : basename(source)), source);
  const texts: Record<string, string> = {};
  for (const [name, module] of modules) {
    const target = module === index ? to : isScript(module) ? module.replace(ENDING, '') : module;
    const way = portableRelative(from, target);
    const names = await moduleExports(module).catch(() => new Map<string, Origin>());
    const renamed = [...names].flatMap(([one, { isType }]) => {
      const old = renamedText(one, now, before);
      return old === one ? [] : `${isType ? 'type ' : ''}${one} as ${old}`;
    });
    const lines = [
      `export * from '${way}';`,
      ...(names.has('default') ? [`export { default } from '${way}';`] : []),
      ...(renamed.length > 0 ? [`export { ${renamed.join(', ')} } from '${way}';`] : []),
    ];
    const endings = /\.[cm]?jsx?$/.test(module) ? ['js', 'jsx', 'mjs'] : ['ts', 'tsx', 'mts'];
    // Imports leave the ending out. With the library's own one, the folder would count as a component's.
    const files = endings.map((ending) => `${name}.${ending}`);
    const file = files.find((one) => !isComponentDirectory(conventions, before, [one])) as string;
    texts[file] = formerPlaceText(portableRelative(from, to), lines);
  }
  const stylesheet = `${sourceName}.css`;
  if (existsSync(join(to, stylesheet))) {
    const way = portableRelative(from, to);
    texts[formerName(stylesheet)] = `/* ${mark(way)} */\n@import '${way}/${stylesheet}';\n`;
  }
  return texts;
}

async function sourceIn(folder: string): Promise<string> {
  const files = (await readdir(folder)).filter(isSource);
  const named = (ending: RegExp) => files.find((file) => namesMatch(file.replace(ending, ''), basename(folder)));
  // "Button.styles.ts" may lie beside it.
  return join(folder, named(ENDING) ?? named(/\..*$/) ?? files[0] ?? 'index.ts');
}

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

/** The folders from which a component was moved to where it lies now. */
export function formerPlacesOf(componentsDir: string, folder: string): string[] {
  const folders = new Set(pathsBelow(componentsDir).map((path) => join(componentsDir, dirname(path))));
  return [...folders].filter((place) => lastPlace(place) === folder);
}
