/** Figma's variables as design tokens: values in the primitive layer, their names in the semantic one. */
import type { FigmaVariableMap } from '../../../common/extensions/figma.ts';
import type { TokenChange } from '../../../common/tokens/token-changes.ts';
import type { TokenLayers } from '../../../common/tokens/token-layers.ts';
import { tokenPathToCssVar } from '../../../common/tokens/token-names.ts';
import { tokenPaths } from '../../../common/tokens/token-places.ts';
import {
  type FlatToken,
  flattenTokens,
  getByDotPath,
  hasTokenAt,
  isTokenLeaf,
  referenceTarget,
  type TokenLeaf,
} from '../../../common/tokens/token-tree.ts';
import { tokenValueText } from '../../../common/tokens/token-values.ts';
import { type ReportLines, reportOf } from './figma-import-report.ts';
import { numberKindOf } from './figma-numbers.ts';

interface FigmaTokenImport {
  changes: TokenChange[];
  /** In Markdown. */
  report: string;
}

const DESCRIPTION = 'Figma: ';

/**
 * `isShared` says whether anything but the variable's own name uses a value of an earlier import: that one stays, and a
 * variable that has changed in Figma gets a new one.
 */
export function importFigmaVariables(
  variables: FigmaVariableMap,
  current: TokenLayers,
  cssPrefix: string,
  isShared: (path: string, ownName: string | undefined) => boolean,
): FigmaTokenImport {
  const [primitive, semantic, component] = ['primitive', 'semantic', 'component'].map((id) => current.get(id));
  const palette = flattenTokens(primitive);
  const [ownValues, ownNames] = [palette, flattenTokens(semantic)].map((tokens) =>
    Map.groupBy(tokens, ({ token }) => variableOf(token)),
  ) as [TokensByVariable, TokensByVariable];
  /** By custom property, of which each token has one of its own. */
  const taken = new Map(tokenPaths(current).map((path) => [tokenPathToCssVar(path), path]));
  const isTaken = (path: string) => (taken.get(tokenPathToCssVar(path)) ?? path) !== path;
  // No two layers may have tokens in the same place.
  const root = freePath(
    'figma',
    (key) => [semantic, component].some((layer) => layer && key in layer) || hasTokenAt(primitive, key),
  );
  const values = new Map(palette.map(({ path, token }) => [path, textOf(token.$value)]));
  const lines: ReportLines = {
    ...{ imported: [], changed: [], reused: [], corrected: [], skipped: [], unclear: [], missing: [], available: [] },
  };
  const made = new Set<string>();
  const changes: TokenChange[] = [];
  const write = (layer: string, path: string, token: TokenLeaf) => {
    made.add(path);
    taken.set(tokenPathToCssVar(path), path);
    const present = getByDotPath(current.get(layer), path);
    const before = isTokenLeaf(present) ? present : null;
    changes.push({ layer, path, value: { ...before, ...token }, before });
  };

  const found = Object.entries(variables).flatMap(([name, variable]) => {
    const token = readToken(name, variable);
    if (!token) lines.skipped.push(`${name} (unsupported type: ${variable.resolvedType})`);
    return token ? [{ name, raw: variable.value, ...token }] : [];
  });

  // First of all, since the names of other variables may lead to the same values.
  for (const { name, value, type, isUnclear } of found) {
    if (typeof value !== 'number' || isUnclear) continue;
    for (const { path, token } of ownValues.get(name) ?? []) {
      // Imports once took every number for a length.
      if (textOf(token.$value) !== `${value}px`) continue;
      write('primitive', path, { $value: value, $type: type });
      values.set(path, textOf(value));
      lines.corrected.push(`${name} → \`${path}\` = ${value}, which was ${value}px`);
    }
  }

  const holding =
    (value: string | number, isUnclear: boolean) =>
    (path: string | null | undefined): path is string => {
      const held = typeof path === 'string' ? values.get(path) : undefined;
      // Whoever knows better than the name may have given it a unit.
      return held === textOf(value) || (isUnclear && held === `${textOf(value)}px`);
    };

  // Before other variables look for values that there are.
  const follow = ({ name, value, type, isUnclear }: (typeof found)[number]) => {
    const own = (ownValues.get(name) ?? []).map(({ path }) => path);
    const alias = ownNames.get(name)?.[0];
    const target = referenceTarget(alias?.token.$value);
    const holds = holding(value, isUnclear);
    if (holds(target) || own.some(holds)) return;
    const inUse = own.filter((path) => path === target);
    const path = [...inUse, ...own.reverse()].find((one) => !isShared(one, alias?.path));
    if (path === undefined) return;
    lines.changed.push(`${name} → \`${path}\` = ${value}, which was ${values.get(path)}`);
    followed.add(name);
    write('primitive', path, { $value: value, $type: type });
    values.set(path, textOf(value));
  };
  const followed = new Set<string>();
  found.forEach(follow);

  /** What an earlier import has made of the variable comes first, even if others have the same value. */
  function sourceOf({ name, value, isUnclear }: (typeof found)[number]): string | undefined {
    const holds = holding(value, isUnclear);
    const target = referenceTarget(ownNames.get(name)?.[0]?.token.$value);
    const owner = target && variableOf(getByDotPath(primitive, target));
    const own = (ownValues.get(name) ?? []).map(({ path }) => path).findLast(holds);
    if (holds(target) && (owner === null || owner === name || own === undefined)) return target;
    if (own !== undefined) return own;
    const isAlike = (path: string) => typeof value === 'string' || numberKindOf(path) === numberKindOf(name);
    return isUnclear ? undefined : palette.find(({ path }) => holds(path) && isAlike(path))?.path;
  }

  for (const variable of found) {
    const { name, raw, value, type, group, isUnclear } = variable;
    const slug = figmaTokenSlug(name);
    const isOthers = (path: string) => {
      const owner = variableOf(getByDotPath(semantic, path));
      return owner !== null && owner !== name && Object.hasOwn(variables, owner);
    };
    const alias =
      ownNames.get(name)?.[0]?.path ??
      freePath(`${group}.figma.${slug}`, (path) => made.has(path) || isTaken(path) || isOthers(path));
    const describe = { $type: type, $description: DESCRIPTION + name };
    let source = sourceOf(variable);
    if (source !== undefined) {
      if (!followed.has(name)) lines.reused.push(`${name} → reused existing \`${source}\` (${values.get(source)})`);
    } else {
      source = freePath(
        `${root}.${group}.${slug}`,
        // An earlier import's token may have other uses by now.
        (path) => made.has(path) || hasTokenAt(primitive, path) || isTaken(path),
      );
      write('primitive', source, { $value: value, ...describe });
      values.set(source, textOf(value));
      lines.imported.push(`${name} → \`${source}\` = ${value}`);
    }
    if (isUnclear) lines.unclear.push(`${name} → \`${source}\` = ${values.get(source)}`);
    // Somebody has given the number a unit.
    const isLength = typeof value === 'number' && values.get(source) !== textOf(value);
    write('semantic', alias, { $value: `{${source}}`, ...describe, ...(isLength && { $type: 'dimension' }) });
    lines.available.push(`\`var(${tokenPathToCssVar(alias, cssPrefix)})\` ← ${name} (${raw})`);
  }
  for (const [name, tokens] of ownNames) {
    if (name !== null && !Object.hasOwn(variables, name)) {
      lines.missing.push(...tokens.map(({ path }) => `${name} → \`${path}\``));
    }
  }
  return { changes, report: reportOf(lines) };
}

/** What is no variable's stands under null. */
type TokensByVariable = Map<string | null, FlatToken[]>;

/** The variable that an import has made the token of. */
function variableOf(token: unknown): string | null {
  const description = isTokenLeaf(token) ? token.$description : null;
  const isImported = typeof description === 'string' && description.startsWith(DESCRIPTION);
  return isImported ? description.slice(DESCRIPTION.length) : null;
}

const textOf = (value: unknown) => tokenValueText(value).toLowerCase();

interface ReadToken {
  value: string | number;
  type: string;
  /** The first part of the token's path, which stylesheets use by now. */
  group: string;
  /** Neither the type nor the name says what the number measures. */
  isUnclear: boolean;
}

function readToken(name: string, { value: raw, resolvedType }: FigmaVariableMap[string]): ReadToken | null {
  const value = raw.trim();
  if (resolvedType === 'COLOR' || /^#[\da-f]{6,8}$/i.test(value)) {
    return { value, type: 'color', group: 'color', isUnclear: false };
  }
  if (resolvedType !== 'FLOAT' && !/^\d+(?:\.\d+)?\s*(?:px|rem|em)?$/i.test(value)) return null;
  const [, number = value, unit = ''] = /^(-?\d*\.?\d+)\s*([a-z]*)$/i.exec(value) ?? [];
  const kind = numberKindOf(name);
  const isPlain = unit === '' && number !== '' && !Number.isNaN(Number(number));
  if (isPlain && kind !== 'length') {
    const plain = Number(number);
    const type = kind === 'weight' ? 'fontWeight' : 'number';
    // Figma has line heights in pixels and opacities in percent too.
    const isUnclear = kind === null || (kind === 'line height' && plain > 4) || (kind === 'opacity' && plain > 1);
    return { value: plain, type, group: 'spacing', isUnclear };
  }
  // The token build takes a number without a unit for rem; Figma means pixels.
  return { value: isPlain ? `${number}px` : number + unit, type: 'dimension', group: 'spacing', isUnclear: false };
}

/** What a path can hold of a variable's name: "Brand / Primary (500)" gives "brand-primary-500". */
function figmaTokenSlug(name: string): string {
  const slug = name
    .replace(/[()]/g, '')
    // A path's own signs part its keys, or make them something else than a token's name.
    .replace(/[\s/.{}$]+/g, '-')
    .replace(/-+/g, '-')
    .replace(/^-|-$/g, '')
    .toLowerCase();
  return slug || 'unnamed';
}

function freePath(wanted: string, isTaken: (path: string) => boolean): string {
  for (let count = 1; ; count++) {
    const path = count === 1 ? wanted : `${wanted}-${count}`;
    if (!isTaken(path)) return path;
  }
}
