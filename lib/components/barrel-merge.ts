import { withExport, withLineAtEnd } from './library-barrel.ts';

/**
 * Two versions of one barrel in one: the exports of both, less those that either side has dropped since `base`. Where both
 * have changed more than exports, the rest is that of the preferred side; null without one. `isThere` tells whether a
 * module of ours still exists.
 */
export function mergeBarrels(
  base: string | null,
  ours: string,
  theirs: string,
  isThere: (module: string) => boolean,
  prefers?: 'ours' | 'theirs',
): string | null {
  const [before, own, other] = [base ?? '', ours, theirs].map(partsOf) as [BarrelParts, BarrelParts, BarrelParts];
  let isOwnRestOld = own.rest === other.rest || (base !== null && own.rest === before.rest);
  if (!isOwnRestOld && !(base !== null && other.rest === before.rest)) {
    if (!prefers) return null;
    isOwnRestOld = prefers === 'theirs';
  }
  const [start, end] = isOwnRestOld ? [other, own] : [own, other];
  const isNew = (line: string) => !start.exports.includes(line) && !before.exports.includes(line);
  const added = end.exports.filter((line) => isNew(line) && !(isOwnRestOld && !isThere(moduleOf(line))));
  const dropped = before.exports.filter((line) => !end.exports.includes(line));
  // With both lines, the library would export a name twice, and not compile.
  const doubles = (lines: string[], others: string[]) =>
    lines.filter((line) => others.some((other) => shareName(line, other)));
  const kept = start.exports.filter((line) => !dropped.includes(line));
  const doubled = doubles(added, kept);
  if (doubled.length > 0 && !prefers) return null;
  const isEndPreferred = prefers === (isOwnRestOld ? 'ours' : 'theirs');
  const left = [...dropped, ...(isEndPreferred ? doubles(kept, doubled) : doubled)];
  const lines = (isOwnRestOld ? theirs : ours).split('\n').filter((line) => !left.includes(line.trim()));
  return added
    .filter((line) => !left.includes(line))
    .reduce((text, line) => {
      const isWhole = /^export\s+\*\s+from/.test(line);
      return (isWhole ? withExport('index.ts', text, moduleOf(line)) : withLineAtEnd(text, line)) ?? text;
    }, lines.join('\n'));
}

/** `ours` with the exports of `theirs` whose modules are not here: what was deleted here still belongs to everybody else. */
export function withAbsentExports(ours: string, theirs: string, isThere: (module: string) => boolean): string {
  const [own, other] = [partsOf(ours), partsOf(theirs)];
  const absent = other.exports.filter((line) => !own.exports.includes(line) && !isThere(moduleOf(line)));
  if (absent.length === 0) return ours;
  const whole = absent.reduce(withLineAtEnd, ours);
  // In their order, so that nothing differs where nothing else was changed.
  return mergeBarrels(theirs, whole, theirs, isThere) ?? whole;
}

/**
 * A barrel once modules have gone, and others have come back: without the exports of those, and with what `before` said of
 * these.
 */
export function withModulesOf(
  text: string,
  before: string,
  { hasGone, isBack }: Record<'hasGone' | 'isBack', (module: string) => boolean>,
): string {
  const lines = text.split('\n').filter((line) => !hasGone(moduleOf(line)));
  const back = partsOf(before).exports.filter((line) => isBack(moduleOf(line)) && !text.includes(line));
  return back.reduce(withLineAtEnd, lines.join('\n'));
}

/** What people have written into a barrel, beside its exports. */
export const withoutExports = (text: string): string => partsOf(text).rest;

interface BarrelParts {
  exports: string[];
  rest: string;
}

const MODULE = /^export\b.*\bfrom\s+['"]([^'"]*)['"]\s*;?$/;

const moduleOf = (line: string) => line.trim().match(MODULE)?.[1] ?? '';

const shareName = (one: string, other: string) => namesIn(one).some((name) => namesIn(other).includes(name));

/** The names that an export gives out one by one: "C" for `export { A as C } from './a'`. */
function namesIn(line: string): string[] {
  const [, list = ''] = /^export\s+(?:type\b)?(.*?)\bfrom\b/.exec(line) ?? [];
  const names = list.split(/[{},]/).map((part) => part.trim().split(/\s+/).at(-1) ?? '');
  return names.filter((name) => name !== '' && name !== '*');
}

function partsOf(text: string): BarrelParts {
  const lines = text.split('\n').map((line) => line.trim());
  const isExport = (line: string) => MODULE.test(line);
  const rest = lines.filter((line) => line !== '' && line !== 'export {};' && !isExport(line));
  return { exports: lines.filter(isExport), rest: rest.join('\n') };
}
