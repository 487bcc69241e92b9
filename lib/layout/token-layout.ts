/*
 * Works out where a project's design tokens live and how they divide into brands, layers and
 * modes. Values from corvalen.yml generally come first, then those derived from a resolver
 * document, then built-in defaults. The helpers turn loosely typed config into checked values,
 * mostly returning null for "not given" so that the next source can step in. One list of notes is
 * handed through the steps and collects what had to be skipped. Callers that write go through the
 * stricter entry, which refuses an unreadable config first.
 */
import { existsSync, readFileSync } from 'node:fs';
import { join, normalize, resolve } from 'node:path';
import { filledText } from '../../common/text/filled-text.ts';
import {
  DEFAULT_BRAND,
  DEFAULT_FILE_PATTERN,
  DEFAULT_MODE_FILE_PATTERN,
  DEFAULT_MODE_SELECTOR,
  type TokenBuildCommand,
  type TokenLayer,
  type TokenLayout,
  type TokenModeAxis,
  titleCase,
} from '../../common/tokens/token-layout.ts';
import { fieldsOf, isRecord } from '../../common/values/records.ts';
import { parseJson } from '../files/json-file.ts';
import { resolveAndValidatePath } from '../files/resolve-inside.ts';
import { CORVALEN_CONFIG_FILENAME, isInCloud, readCorvalenConfig, requireReadableConfig } from './corvalen-config.ts';
import { deriveFromResolver, type ResolverDerivation } from './resolver-document.ts';

const DEFAULT_TOKENS_DIR = 'tokens';
const DEFAULT_BRAND_DIR = '{brand}';
const DEFAULT_LAYER_IDS = ['primitive', 'semantic', 'component'];
const DEFAULT_SHARED_LAYER = 'primitive';
const DEFAULT_MODE_LAYER = 'semantic';
const DEFAULT_SHARE_KEYS_LAYER = 'component';

/**
 * Reads `corvalen.yml` and the resolver document afresh on every call. Never fails and writes nothing; what the
 * configuration asks for and cannot have stands in `notes`.
 *
 * @param override a whole config, as `corvalen.yml` would parse, to try in the file's place
 */
export function resolveTokenLayout(projectRoot: string, override?: Record<string, unknown>): TokenLayout {
  // An override is treated as though the file existed, which matters below: hostOwned depends on
  // configPath being set.
  const {
    config,
    path: configPath,
    fault,
  } = override
    ? { config: override, path: join(projectRoot, CORVALEN_CONFIG_FILENAME), fault: null }
    : readCorvalenConfig(projectRoot);
  const tokens = fieldsOf(config.tokens);
  // This same array is passed to the helpers, which push onto it, so its order is the order of the
  // steps.
  const notes = fault ? [fault] : [];

  const dir = filledText(tokens.dir);
  // An absolute tokens.dir replaces the project root here, so the token directory may lie outside
  // the project.
  const baseDir = resolve(projectRoot, dir ?? DEFAULT_TOKENS_DIR);
  if (dir !== null && !existsSync(baseDir))
    notes.push(`corvalen.yml looks for the tokens in ${dir}, which isn't there. Correct tokens.dir.`);
  // Teammates may have light and dark as brands. A project that went there with modes says so itself, which then counts.
  const resolver = readResolver(baseDir, tokens, { schemesAreBrands: isInCloud(projectRoot, config) }, notes);
  notes.push(...(resolver?.notes ?? []));

  // An array in the config counts even if no entry survives, since `??` gives way to null alone.
  // An empty list from the resolver falls back to the built-in layers.
  const layers = normalizeLayers(tokens.layers) ?? (resolver?.layers.length ? resolver.layers : defaultLayers());
  // The empty string is a real answer, a flat layout, so `??` must not become `||`. With a
  // resolver the default is flat too.
  const brandDirPattern = brandDirectory(tokens.brandDir) ?? (resolver ? '' : DEFAULT_BRAND_DIR);
  const brands = texts(tokens.brands);
  // Null rather than an empty list, because brandsLocked below is read from it.
  const fixedBrands = brands.length ? brands : resolver?.brands.length ? resolver.brands : null;
  const defaultBrand = filledText(tokens.defaultBrand) ?? resolver?.preferredBrand ?? fixedBrands?.[0] ?? DEFAULT_BRAND;
  // Once tokens.modes is given, the resolver's modes are out of play, even if the given value
  // turns out unusable and the axis ends up null.
  const hasModes = tokens.modes !== undefined && tokens.modes !== null;
  // For example, dir "design/tokens" puts the manifest at .corvalen/brands.json, while a project
  // without dir or resolver keeps it at tokens/brands.json.
  const hostOwned = configPath !== null && (dir !== null || resolver !== null);
  const ownManifest = hostOwned ? join('.corvalen', 'brands.json') : join(dir ?? DEFAULT_TOKENS_DIR, 'brands.json');
  const manifest = filledText(tokens.brandsManifest) ?? ownManifest;
  // The studio writes it, and a teammate may have named the place.
  const manifestPath = resolveAndValidatePath(manifest, projectRoot);
  if (manifestPath === null)
    notes.push(`${manifest} lies outside this project and can't list its brands. Correct tokens.brandsManifest.`);

  // Staging is needed when brands have no folders or a layer maps brands to files. Trimming
  // cssPrefix takes hyphens off both ends and leaves inner ones, so "--my-app-" becomes "my-app".
  return {
    baseDir,
    brandsManifestPath: manifestPath ?? resolve(projectRoot, ownManifest),
    brandDirPattern,
    defaultBrand,
    layers,
    fixedBrands,
    preferredBrand: resolver?.preferredBrand ?? fixedBrands?.[0] ?? defaultBrand,
    modes: hasModes ? normalizeModes(tokens.modes, layers, notes) : (resolver?.modes ?? null),
    brandsLocked: fixedBrands !== null,
    resolverPath: resolver?.path ?? null,
    requiresStaging: brandDirPattern === '' || layers.some((layer) => layer.files),
    configPath,
    hostOwned,
    cssPrefix: typeof tokens.cssPrefix === 'string' ? tokens.cssPrefix.replace(/^-+|-+$/g, '') : '',
    builtCss: texts(tokens.builtCss).map((path) => resolve(projectRoot, path)),
    stagingDir: hostOwned ? resolve(projectRoot, '.corvalen', 'build') : join(baseDir, '.build'),
    build: normalizeBuild(tokens.build),
    notes,
    projectRoot: resolve(projectRoot),
  };
}

/** For whoever writes, or shows tokens as the project's: while `corvalen.yml` can't be read, the layout is a guess. */
export function requireTokenLayout(projectRoot: string): TokenLayout {
  // Has to come first: resolving turns a fault into a mere note and carries on with defaults.
  requireReadableConfig(projectRoot);
  return resolveTokenLayout(projectRoot);
}

function readResolver(
  baseDir: string,
  tokens: Record<string, unknown>,
  options: { schemesAreBrands: boolean },
  notes: string[],
): (ResolverDerivation & { path: string }) | null {
  const named = filledText(tokens.resolver);
  const path = resolve(baseDir, named ?? 'resolver.json');
  // An unnamed resolver.json is optional: a missing one, or layers listed in the config, end the
  // matter without a note. A named resolver is tried in either case, so its absence is reported.
  if (!named && (Array.isArray(tokens.layers) || !existsSync(path))) return null;
  try {
    // Reading, parsing and deriving share one try, so a failure in any of them ends in the same
    // note and null.
    const document: unknown = parseJson(readFileSync(path, 'utf8'));
    if (isRecord(document)) return { ...deriveFromResolver(document, options), path };
  } catch {
    // Told below, like a document that is no record.
  }
  notes.push(`Could not read the resolver at ${path} — falling back to the configured layers.`);
  return null;
}

function defaultLayers(): TokenLayer[] {
  return DEFAULT_LAYER_IDS.map((id) => ({
    id,
    label: titleCase(id),
    file: DEFAULT_FILE_PATTERN,
    shared: id === DEFAULT_SHARED_LAYER,
    shareKeys: id === DEFAULT_SHARE_KEYS_LAYER,
  }));
}

/**
 * Null means that no list was given. Within a list, entries without a usable id are dropped and
 * the rest keep their order.
 */
function normalizeLayers(value: unknown): TokenLayer[] | null {
  if (!Array.isArray(value)) return null;
  return value.filter(isRecord).flatMap((entry) => {
    const id = filledText(entry.id);
    if (id === null) return [];
    // Blank or non-text file names go, and without any left the key is omitted altogether. An
    // empty object would be truthy and make the layout require staging.
    const files = Object.entries(fieldsOf(entry.files)).filter(([, file]) => filledText(file) !== null);
    return [
      {
        id,
        label: filledText(entry.label) ?? titleCase(id),
        file: filledText(entry.file) ?? DEFAULT_FILE_PATTERN,
        ...(files.length > 0 && { files: Object.fromEntries(files) as Record<string, string> }),
        shared: entry.shared === true,
        shareKeys: typeof entry.shareKeys === 'boolean' ? entry.shareKeys : id === DEFAULT_SHARE_KEYS_LAYER,
      },
    ];
  });
}

function normalizeModes(value: unknown, layers: TokenLayer[], notes: string[]): TokenModeAxis | null {
  if (!isRecord(value)) return null;
  // Duplicates go before counting, so [light, light] has one context and is refused. A default
  // that isn't among the contexts gives way to the first.
  const declared = [...new Set(texts(value.contexts))];
  const defaultContext = declared.find((context) => context === value.default) ?? declared[0];
  if (defaultContext === undefined || declared.length < 2) {
    notes.push('tokens.modes needs at least two contexts (e.g. [light, dark]) — ignored.');
    return null;
  }
  const named = Array.isArray(value.layers) ? texts(value.layers) : [DEFAULT_MODE_LAYER];
  // A refused layer costs its own place and a note; the axis is given up only when none remains.
  const layerIds = [...new Set(named)].filter((id) => {
    const layer = layers.find((one) => one.id === id);
    if (!layer) {
      notes.push(`tokens.modes.layers names "${id}", which this project does not declare — skipped.`);
    } else if (layer.shared) {
      notes.push(
        `tokens.modes.layers names "${id}", a shared layer. The palette is mode-agnostic; put mode values in a semantic layer instead — skipped.`,
      );
    }
    return layer && !layer.shared;
  });
  if (layerIds.length === 0) {
    notes.push('tokens.modes has no layer to overlay — ignored.');
    return null;
  }
  const css = fieldsOf(value.css);
  // The default context leads whatever the declared order: [light, dark, dim] with default "dark"
  // becomes [dark, light, dim].
  return {
    contexts: [defaultContext, ...declared.filter((context) => context !== defaultContext)],
    defaultContext,
    layerIds,
    filePattern: filledText(value.file) ?? DEFAULT_MODE_FILE_PATTERN,
    css: {
      selector: filledText(css.selector)?.trim() ?? DEFAULT_MODE_SELECTOR,
      mediaQuery: css.mediaQuery !== false,
    },
  };
}

/**
 * Without a command there is no build, whatever else is set. Arguments become strings, so a YAML
 * number such as 5 arrives as "5".
 */
function normalizeBuild(value: unknown): TokenBuildCommand | null {
  if (!isRecord(value)) return null;
  const command = filledText(value.command);
  if (command === null) return null;
  const cwd = filledText(value.cwd);
  return {
    command,
    args: Array.isArray(value.args) ? value.args.map(String) : [],
    ...(cwd !== null && { cwd }),
    ...(typeof value.timeout === 'number' && { timeout: value.timeout }),
  };
}

/** Empty for a flat layout, which "." asks for as well. */
function brandDirectory(value: unknown): string | null {
  if (typeof value !== 'string') return null;
  // Normalizing an empty string gives ".", so it asks for a flat layout too. The backslash form is
  // what Windows makes of "./". Other patterns are returned as written.
  return ['.', './', '.\\'].includes(normalize(value)) ? '' : value;
}

/** Entries of the wrong form count as not given, so that no path is built from them. */
function texts(value: unknown): string[] {
  return Array.isArray(value) ? value.filter((entry): entry is string => filledText(entry) !== null) : [];
}
