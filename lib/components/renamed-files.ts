/** A component under another name: what its files and its texts call after it. */
import { posix } from 'node:path';
import { namesMatch, pascalComponentName, renderNameTemplate } from '../../common/components/component-names.ts';
import { isScript, isSingleFile, isStory } from '../../common/components/file-kinds.ts';
import { RECORD_FILE } from '../layout/conformance-record.ts';
import { type ModuleNaming, renamedModule } from './renamed-module.ts';

/** Quoted or in brackets. Stylesheets and Angular name files beside them also without "./". */
const WAY =
  /(?<=['"`(])\.{1,2}(?:\/[^'"`)\s]*)?(?=['"`)])|(?<=\burl\(\s*['"]?|@(?:import|use|forward)\s+['"]|\b(?:templateUrl|styleUrls?)\s*:\s*\[?\s*['"`])[\w-][\w./-]*(?=['"`)\s])/g;
const TITLE = /(?<=\btitle\b['"]?\s*[:=]\s*\{?\s*(['"`]))[^'"`\n]+(?=\1)/g;
const DISPLAY_NAME = /(?<=\.displayName\s*=\s*(['"`]))[^'"`\n]+(?=\1)/g;
const SCRIPT = /(<script\b[^>]*>)(.*?)(?=<\/script>)/gs;
const MDX_IMPORT = /^((?:))(import\b[^'"]*['"][^'"]+['"])/gm;

/** Of names in code, and of the ways to files. */
export function renamedText(text: string, from: string, to: string): string {
  if (namesMatch(from, to)) return text;
  const [old, next] = [codeName(from), codeName(to)];
  const [oldCamel, nextCamel] = [old, next].map((name) => name.charAt(0).toLowerCase() + name.slice(1));
  const names: [pattern: string, name: string][] = [
    [`(?<![\\w$-])${oldCamel}(?=[A-Z])`, nextCamel as string],
    ...['{component-name}', '{component_name}'].map((spelling): [string, string] => [
      `(?<=['"(]\\.{1,2}/(?:[\\w.-]+/)*_?)${renderNameTemplate(spelling, from)}(?=[./'")])`,
      renderNameTemplate(spelling, to),
    ]),
  ];
  return names.reduce(
    (result, [pattern, name]) => result.replace(new RegExp(pattern, 'g'), () => name),
    renamedWords(text, from, to),
  );
}

/** "Drawer" and "DrawerProps", but neither "Drawers" nor "NavDrawer". */
const renamedWords = (text: string, from: string, to: string): string =>
  text.replace(new RegExp(`(?<![A-Za-z0-9])${codeName(from)}(?![a-z0-9])`, 'g'), () => codeName(to));

/**
 * The text of one of its files, given with its path in the component's folder. The component's own names in code, its titles
 * and the ways to its own files follow. Class names and properties stay, since applications use them, and so does what people
 * have written: "drawer" may be no more than a word.
 */
export function renamedFile(path: string, text: string, from: string, to: string): string {
  if (namesMatch(from, to)) return text;
  const isOwn = (way: string) => {
    const place = posix.join(posix.dirname(path), way);
    return !/^\.\.(?:\/|$)/.test(place) || `${place}/`.startsWith(`../${from}/`);
  };
  const rename = (name: string) => renamedText(name, from, to);
  const words = (part: string) => renamedWords(part, from, to);
  if (/\.ya?ml$/.test(path) || posix.basename(path) === RECORD_FILE) return words(text);
  const titles = isStory(path) || path.endsWith('.mdx') ? TITLE : DISPLAY_NAME;
  return withWays(path, text, { rename, isOwn, follow: (way) => renamedPath(way, from, to) }, false).replace(
    titles,
    words,
  );
}

interface Ways extends ModuleNaming {
  follow: (way: string) => string;
}

/** Has a file take what it imports by other ways, and by other names. It goes on to call that as it does. */
export function withWays(path: string, text: string, { rename, isOwn, follow }: Ways, isBorder = true): string {
  const naming = { rename, isOwn: (way: string) => way.startsWith('.') && isOwn(way) };
  const within = (_: string, start: string, code: string) => start + renamedModule(path, code, naming, true);
  const named = isScript(path)
    ? renamedModule(path, text, naming, isBorder)
    : isSingleFile(path)
      ? text.replace(SCRIPT, within)
      : path.endsWith('.mdx')
        ? text.replace(MDX_IMPORT, within)
        : text;
  return named.replace(WAY, (way) => (isOwn(way) ? follow(way) : way));
}

/** The way to one of its files, or a part of that. */
export const renamedPath = (path: string, from: string, to: string): string =>
  renamedText(`'./${path}'`, from, to).slice(3, -1);

/** Of other contents than texts only the names of the files change. */
export function renamedFiles<Value>(
  files: Readonly<Record<string, Value>>,
  from: string,
  to: string,
  rename = (value: Value, _path: string): Value => value,
): Record<string, Value> {
  return Object.fromEntries(
    Object.entries(files).map(([path, value]) => [renamedPath(path, from, to), rename(value, path)]),
  );
}

/** As "Drawer", also where its folder is called "drawer". */
export function codeName(name: string): string {
  const whole = pascalComponentName(name);
  return whole.charAt(0).toUpperCase() + whole.slice(1);
}
