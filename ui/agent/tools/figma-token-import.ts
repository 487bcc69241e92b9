/** Figma's variables as design tokens: values in the primitive layer, their names in the semantic one. */
import type { FigmaVariableMap } from '../../../common/extensions/figma.ts';
import type { TokenChange } from '../../../common/tokens/token-changes.ts';
import type { TokenLayers } from '../../../common/tokens/token-layers.ts';
import { tokenPathToCssVar } from '../../../common/tokens/token-names.ts';
import { tokenPaths } from '../../../common/tokens/token-places.ts';
import {
  flattenTokens,
  getByDotPath,
  hasTokenAt,
  isTokenLeaf,
  type TokenLeaf,
} from '../../../common/tokens/token-tree.ts';
import { tokenValueText } from '../../../common/tokens/token-values.ts';

interface FigmaTokenImport {
  changes: TokenChange[];
  /** In Markdown. */
  report: string;
}

export function importFigmaVariables(
  variables: FigmaVariableMap,
  current: TokenLayers,
  cssPrefix: string,
): FigmaTokenImport {
  const [primitive, semantic, component] = ['primitive', 'semantic', 'component'].map((id) => current.get(id));
  /** By custom property, of which each token has one of its own. */
  const taken = new Map(tokenPaths(current).map((path) => [tokenPathToCssVar(path), path]));
  const isTaken = (path: string) => (taken.get(tokenPathToCssVar(path)) ?? path) !== path;
  // No two layers may have tokens in the same place.
  const root = freePath(
    'figma',
    (key) => [semantic, component].some((layer) => layer && key in layer) || hasTokenAt(primitive, key),
  );
  const existing = new Map<string, string>();
  for (const { path, token } of flattenTokens(primitive)) {
    const value = tokenValueText(token.$value).toLowerCase();
    if (!existing.has(value)) existing.set(value, path);
  }
  const lines: ReportLines = { imported: [], reused: [], skipped: [], available: [] };
  const made = new Set<string>();
  const changes: TokenChange[] = [];
  const write = (layer: string, path: string, token: TokenLeaf) => {
    made.add(path);
    taken.set(tokenPathToCssVar(path), path);
    const present = getByDotPath(current.get(layer), path);
    const before = isTokenLeaf(present) ? present : null;
    changes.push({ layer, path, value: { ...before, ...token }, before });
  };

  for (const [name, variable] of Object.entries(variables)) {
    const token = readToken(variable);
    if (!token) {
      lines.skipped.push(`${name} (unsupported type: ${variable.resolvedType})`);
      continue;
    }
    const { value, type, group } = token;
    const slug = figmaTokenSlug(name);
    const alias = freePath(`${group}.figma.${slug}`, (path) => made.has(path) || isTaken(path));
    const describe = { $type: type, $description: `Figma: ${name}` };
    let source = existing.get(value.toLowerCase());
    if (source !== undefined) {
      lines.reused.push(`${name} → reused existing \`${source}\` (${value.toLowerCase()})`);
    } else {
      source = freePath(
        `${root}.${group}.${slug}`,
        // An earlier import's token may have other uses by now.
        (path) => made.has(path) || hasTokenAt(primitive, path) || isTaken(path),
      );
      write('primitive', source, { $value: value, ...describe });
      lines.imported.push(`${name} → \`${source}\` = ${value}`);
    }
    write('semantic', alias, { $value: `{${source}}`, ...describe });
    lines.available.push(`\`var(${tokenPathToCssVar(alias, cssPrefix)})\` ← ${name} (${variable.value})`);
  }

  return { changes, report: reportOf(lines) };
}

type ReportLines = Record<'imported' | 'reused' | 'skipped' | 'available', string[]>;

function reportOf({ imported, reused, skipped, available }: ReportLines): string {
  const listed = (line: string) => `- ${line}`;
  const section = (title: string, lines: string[]) => (lines.length > 0 ? [title, ...lines.map(listed), ''] : []);
  return [
    '## Figma Token Import Report',
    '',
    ...section(`### Imported (${imported.length} new tokens)`, imported),
    ...section(`### Reused Existing (${reused.length})`, reused),
    ...section(`### Skipped (${skipped.length})`, skipped),
    '### CSS Variables Available',
    'Use these in your component CSS:',
    ...available.map(listed),
  ].join('\n');
}

function readToken({ value: raw, resolvedType }: FigmaVariableMap[string]) {
  const value = raw.trim();
  if (resolvedType === 'COLOR' || /^#[\da-f]{6,8}$/i.test(value)) {
    return { value, type: 'color', group: 'color' };
  }
  if (resolvedType !== 'FLOAT' && !/^\d+(?:\.\d+)?\s*(?:px|rem|em)?$/i.test(value)) return null;
  const length = /^(-?\d*\.?\d+)\s*([a-z]*)$/i.exec(value);
  // The token build takes a number without a unit for rem; Figma means pixels.
  return { value: length ? length[1] + (length[2] || 'px') : value, type: 'dimension', group: 'spacing' };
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
