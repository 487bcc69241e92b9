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
  const added = end.exports.filter((line) => !start.exports.includes(line) && !before.exports.includes(line));
  const dropped = before.exports.filter((line) => !end.exports.includes(line));
  const lines = (isOwnRestOld ? theirs : ours).split('\n').filter((line) => !dropped.includes(line.trim()));
  return added.reduce((text, line) => {
    const module = line.match(MODULE)?.[1] ?? '';
    if (isOwnRestOld && !isThere(module)) return text;
    const isWhole = /^export\s+\*\s+from/.test(line);
    return (isWhole ? withExport('index.ts', text, module) : withLineAtEnd(text, line)) ?? text;
  }, lines.join('\n'));
}

/** `ours` with the exports of `theirs` whose modules are not here: what was deleted here still belongs to everybody else. */
export function withAbsentExports(ours: string, theirs: string, isThere: (module: string) => boolean): string {
  const [own, other] = [partsOf(ours), partsOf(theirs)];
  const absent = other.exports.filter((line) => !own.exports.includes(line) && !isThere(line.match(MODULE)?.[1] ?? ''));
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
  const moduleOf = (line: string) => line.trim().match(MODULE)?.[1] ?? '';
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

function partsOf(text: string): BarrelParts {
  const lines = text.split('\n').map((line) => line.trim());
  const isExport = (line: string) => MODULE.test(line);
  const rest = lines.filter((line) => line !== '' && line !== 'export {};' && !isExport(line));
  return { exports: lines.filter(isExport), rest: rest.join('\n') };
}
