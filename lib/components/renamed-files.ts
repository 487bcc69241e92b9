/** A component under another name: what its files and its texts call after it. */
import { namesMatch, pascalComponentName, renderNameTemplate } from '../../common/components/component-names.ts';

/**
 * Names in code, titles and the ways to its own files follow. Class names stay, since applications may style them, and so
 * does what people have written: "drawer" may be no more than a word.
 */
export function renamedText(text: string, from: string, to: string): string {
  if (namesMatch(from, to)) return text;
  const [old, next] = [codeName(from), codeName(to)];
  const [oldCamel, nextCamel] = [old, next].map((name) => name.charAt(0).toLowerCase() + name.slice(1));
  const names: [pattern: string, name: string][] = [
    // "Drawer" and "DrawerProps", but neither "Drawers" nor "NavDrawer".
    [`(?<![A-Za-z0-9])${old}(?![a-z0-9])`, next],
    [`(?<![\\w$-])${oldCamel}(?=[A-Z])`, nextCamel as string],
    ...['{component-name}', '{component_name}'].map((spelling): [string, string] => [
      `(?<=['"(]\\.{1,2}/(?:[\\w.-]+/)*)${renderNameTemplate(spelling, from)}(?=[./'")])`,
      renderNameTemplate(spelling, to),
    ]),
  ];
  return names.reduce((result, [pattern, name]) => result.replace(new RegExp(pattern, 'g'), () => name), text);
}

/** The way to one of its files, or a part of that. */
export const renamedPath = (path: string, from: string, to: string): string =>
  renamedText(`'./${path}'`, from, to).slice(3, -1);

/** Of other contents than texts only the names of the files change. */
export function renamedFiles<Value>(
  files: Readonly<Record<string, Value>>,
  from: string,
  to: string,
  rename = (value: Value): Value => value,
): Record<string, Value> {
  return Object.fromEntries(Object.entries(files).map(([path, value]) => [renamedPath(path, from, to), rename(value)]));
}

/** As "Drawer", also where its folder is called "drawer". */
export function codeName(name: string): string {
  const whole = pascalComponentName(name);
  return whole.charAt(0).toUpperCase() + whole.slice(1);
}
