import { realpathSync } from 'node:fs';
import { basename, dirname, join, resolve } from 'node:path';
import {
  COLOR_SCHEME_MODES,
  DEFAULT_MODE_SELECTOR,
  type TokenBuildCommand,
  type TokenLayer,
  type TokenLayout,
} from '../../common/tokens/token-layout.ts';
import { isWithin } from '../files/portable-path.ts';
import { resolveAndValidatePath } from '../files/resolve-inside.ts';

/**
 * The only place that builds paths of token files. Names of brands and modes and the patterns of `corvalen.yml` come
 * from files that others write; a path that they lead astray is refused with an error.
 */

/**
 * A folder named by a brand or mode, strictly below its base. Imported brands may bear any name that a folder can have,
 * so the name itself is not judged.
 */
export function directoryBelow(base: string, name: string): string {
  const path = resolveAndValidatePath(name, base);
  if (path === null || path === resolve(base)) {
    throw new Error(`"${name}" cannot name a folder inside ${base}. Rename it in this project's brands or modes.`);
  }
  return path;
}

export function brandDirPath(layout: TokenLayout, brand: string): string {
  if (layout.brandDirPattern === '') return layout.baseDir;
  return directoryBelow(layout.baseDir, fill(layout.brandDirPattern, { brand }));
}

export function findLayer(layout: TokenLayout, layerId: string): TokenLayer | null {
  return layout.layers.find((layer) => layer.id === layerId) ?? null;
}

export function layerIds(layout: TokenLayout): string[] {
  return layout.layers.map((layer) => layer.id);
}

const isIn = (brand: string, layer: TokenLayer) => !layer.absentFrom?.includes(brand);

/** The layout with only the layers that a brand has. */
export function layoutOfBrand(layout: TokenLayout, brand: string): TokenLayout {
  const layers = layout.layers.filter((layer) => isIn(brand, layer));
  if (layers.length === layout.layers.length) return layout;
  const { modes } = layout;
  const ids = new Set(layers.map(({ id }) => id));
  return { ...layout, layers, modes: modes && { ...modes, layerIds: modes.layerIds.filter((id) => ids.has(id)) } };
}

export function layerFileName(layer: TokenLayer, brand: string): string {
  return own(layer.files, brand) ?? fill(layer.file, { brand, layer: layer.id });
}

/** Null for a layer that the layout does not declare or the brand does not have. */
export function tokenFilePath(layout: TokenLayout, brand: string, layerId: string): string | null {
  const layer = findLayer(layout, layerId);
  if (!layer || !isIn(brand, layer)) return null;
  const owner = layer.shared ? layout.defaultBrand : brand;
  return documentPath(layout, owner, layerFileName(layer, owner));
}

export function layerHasModes(layout: TokenLayout, layerId: string): boolean {
  return layout.modes?.layerIds.includes(layerId) ?? false;
}

/** Every mode but the default, whose values are the base documents. */
export function overlayModes(layout: TokenLayout): string[] {
  return layout.modes?.contexts.filter((mode) => mode !== layout.modes?.defaultContext) ?? [];
}

export function modeFileName(layout: TokenLayout, layer: TokenLayer, brand: string, mode: string): string | null {
  if (!layout.modes || mode === layout.modes.defaultContext) return null;
  return own(layout.modes.files, mode) ?? fill(layout.modes.filePattern, { brand, layer: layer.id, mode });
}

/** Null for an undeclared or missing layer, a layer without modes and the default mode. */
export function modeFilePath(layout: TokenLayout, brand: string, layerId: string, mode: string): string | null {
  const layer = findLayer(layout, layerId);
  const name =
    layer && isIn(brand, layer) && layerHasModes(layout, layerId) ? modeFileName(layout, layer, brand, mode) : null;
  return name === null ? null : documentPath(layout, brand, name);
}

export function modeSelector(layout: TokenLayout, mode: string): string {
  return fill(layout.modes?.css.selector ?? DEFAULT_MODE_SELECTOR, { mode });
}

export function modeMediaQuery(layout: TokenLayout, mode: string): string | null {
  return layout.modes?.css.mediaQuery && COLOR_SCHEME_MODES.includes(mode) ? `(prefers-color-scheme: ${mode})` : null;
}

/**
 * Matches the root element while nobody has chosen a mode there, so that a choice always wins over the system's
 * preference. Null when the modes' selector gives no way to tell.
 */
export function modeMediaGuard(layout: TokenLayout): string | null {
  if (!layout.modes) return null;
  const { selector } = layout.modes.css;
  const attribute = /^\[\s*([\w-]+)\s*=\s*(["']?)\{mode\}\2\s*\]$/.exec(selector)?.[1];
  if (attribute) return `:root:not([${attribute}])`;
  if (!/^\.[\w-]*\{mode\}[\w-]*$/.test(selector)) return null;
  return `:root${layout.modes.contexts.map((mode) => `:not(${modeSelector(layout, mode)})`).join('')}`;
}

/** The file name of a layer's copy in a build's input; a "/" in the id opens no folder. */
export function stagedFileName(layerId: string): string {
  return `${encodeURIComponent(layerId)}.tokens.json`;
}

export function tokenBuildArgs(build: TokenBuildCommand, brand: string): string[] {
  return build.args.map((argument) => fill(argument, { brand }));
}

function documentPath(layout: TokenLayout, brand: string, fileName: string): string {
  const path = join(brandDirPath(layout, brand), fileName);
  const isInside = (locate: (path: string) => string) =>
    [layout.baseDir, layout.projectRoot].some((folder) => isWithin(locate(folder), locate(path)));
  // Behind a link may be anything on this machine, which would be read here, and written over.
  if (!isInside(resolve) || !isInside(withoutLinks)) {
    throw new Error(`The token file "${fileName}" lies outside this project. Correct it in the token configuration.`);
  }
  return path;
}

/** Where a path really lies; its end may not be there yet. */
function withoutLinks(path: string): string {
  try {
    return realpathSync(path);
  } catch {
    const parent = dirname(path);
    return parent === path ? path : join(withoutLinks(parent), basename(path));
  }
}

function fill(pattern: string, values: Record<string, string>): string {
  return pattern.replace(/\{(brand|layer|mode)\}/g, (placeholder, name) => values[name] ?? placeholder);
}

function own(files: Record<string, string> | undefined, key: string): string | undefined {
  return files && Object.hasOwn(files, key) ? files[key] : undefined;
}
