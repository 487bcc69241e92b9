/*
 * Turns both forms of the document into one ordered list of sets and modifiers, then walks it once
 * and fills a single `ResolverDerivation` in place. Sets become shared layers; the first modifier
 * with named contexts gives the brands, a second one with a real choice gives the mode axis, and
 * others add their chosen context as shared layers. A lone choice of light and dark is looked for
 * before the walk, which would otherwise take it for brands. The order of entries matters, because
 * a mode axis can attach to layers that were added before it. Reading and mapping push onto the
 * same `notes` array.
 */
import {
  colorSchemeOf,
  DEFAULT_BRAND,
  DEFAULT_MODE_FILE_PATTERN,
  DEFAULT_MODE_SELECTOR,
  type TokenLayer,
  type TokenModeAxis,
  titleCase,
} from '../../common/tokens/token-layout.ts';
import { fieldsOf, isRecord } from '../../common/values/records.ts';

/**
 * Reads a DTCG resolver document, in its earlier form (lists) or that of 2025.10 (keyed, with an order), and maps it
 * onto shared layers, brands and one mode axis. Never fails: what has no place in that model is told in a note.
 */

interface ResolverSet {
  kind: 'set';
  name: string;
  sources: string[];
}

interface ResolverContext {
  name: string;
  /**
   * May be empty: the context then adds no file of its own.
   */
  sources: string[];
}

interface ResolverModifier {
  kind: 'modifier';
  name: string;
  /**
   * Null also when the document's default isn't among the contexts.
   */
  defaultContext: string | null;
  contexts: ResolverContext[];
}

type ResolverEntry = ResolverSet | ResolverModifier;

export interface ResolverDerivation {
  layers: TokenLayer[];
  /**
   * Stays empty when no modifier has a named context.
   */
  brands: string[];
  preferredBrand: string | null;
  modes: TokenModeAxis | null;
  notes: string[];
}

/** With `schemesAreBrands`, light and dark are brands also where they could be modes. */
export function deriveFromResolver(
  document: Record<string, unknown>,
  { schemesAreBrands = false } = {},
): ResolverDerivation {
  const { entries, notes } = normalizeResolver(document);
  // `notes` is shared, not copied, so whatever is pushed later still reaches the caller.
  const derived: ResolverDerivation = { layers: [], brands: [], preferredBrand: null, modes: null, notes };
  const scheme = schemesAreBrands ? null : findColorSchemes(entries);
  // Counts modifiers that have a named context. One without any takes neither the place of the
  // brands nor that of the modes.
  let modifiersMet = 0;
  for (const entry of entries) {
    if (entry.kind === 'set') {
      derived.layers.push(...sharedLayers(entry.name || 'set', entry.sources));
      continue;
    }
    // Compared by identity, which works because `findColorSchemes` hands back the entry itself.
    if (entry === scheme?.modifier) {
      addColorSchemes(derived, scheme);
      continue;
    }
    const contexts = namedContexts(entry);
    // An unknown or missing default falls back to the first named context.
    const chosen = contexts.find((context) => context.name === entry.defaultContext) ?? contexts[0];
    if (!chosen) continue;
    modifiersMet += 1;
    if (modifiersMet === 1) {
      derived.brands = contexts.map((context) => context.name);
      derived.preferredBrand = chosen.name;
      derived.layers.push(...brandLayers(entry.name || 'theme', contexts, chosen));
    } else if (modifiersMet === 2 && contexts.length > 1) {
      // With a single context there is nothing to switch, so such a modifier goes to the branch
      // below.
      addModeAxis(derived, entry.name, contexts, chosen);
    } else if (chosen.sources.length > 0) {
      derived.layers.push(...sharedLayers(entry.name || 'modifier', chosen.sources));
      notes.push(
        `Resolver modifier "${entry.name}" has no axis to map onto — its "${chosen.name}" context is loaded as a shared layer.`,
      );
    }
  }
  return derived;
}

function sharedLayers(name: string, sources: string[]): TokenLayer[] {
  return sources.map((file, index) => layer(numbered(name, index), { file, shared: true }));
}

const namedContexts = ({ contexts }: ResolverModifier) => contexts.filter(({ name }) => name !== '');

interface ColorSchemes {
  modifier: ResolverModifier;
  /** The default first. */
  modes: { mode: string; source: string }[];
}

/** Null unless light and dark are the only choice that the document offers, with one file for each. */
function findColorSchemes(entries: ResolverEntry[]): ColorSchemes | null {
  // Modifiers without named contexts offer no choice and don't stand in the way.
  const modifiers = entries.filter((entry) => entry.kind === 'modifier' && namedContexts(entry).length > 0);
  const [modifier] = modifiers as ResolverModifier[];
  if (!modifier || modifiers.length > 1) return null;
  const contexts = namedContexts(modifier);
  // A context that isn't a colour scheme, or doesn't have exactly one file, drops out here and so
  // fails the check on the count below.
  const modes = contexts.flatMap(({ name, sources: [source, ...others] }) => {
    const mode = colorSchemeOf(name);
    return mode && source !== undefined && others.length === 0 ? [{ mode, source, name }] : [];
  });
  // Two names for the same scheme leave one entry in the set and are refused as well.
  if (contexts.length !== 2 || new Set(modes.map(({ mode }) => mode)).size !== 2) return null;
  // Light is the standard where the document declares no default.
  const isDefault = ({ mode, name }: { mode: string; name: string }) =>
    modifier.defaultContext === null ? mode === 'light' : name === modifier.defaultContext;
  return { modifier, modes: modes.sort((a, b) => Number(isDefault(b)) - Number(isDefault(a))) };
}

function addColorSchemes(derived: ResolverDerivation, { modifier, modes }: ColorSchemes): void {
  // The cast holds because `findColorSchemes` returns exactly two modes, with the default sorted
  // first.
  const [standard, other] = modes as [ColorSchemes['modes'][number], ColorSchemes['modes'][number]];
  const host = layer(modifier.name || 'theme', { file: standard.source, shared: false });
  derived.layers.push(host);
  // The brands manifest may still list the two.
  derived.brands = [DEFAULT_BRAND];
  derived.preferredBrand = DEFAULT_BRAND;
  // The default's file is the layer itself and the other one lies over it: with light as default,
  // `light.json` is the layer's file and `files` is `{ dark: 'dark.json' }`.
  derived.modes = modeAxis([standard.mode, other.mode], [host.id], { [other.mode]: other.source });
}

/** One layer for each position in the contexts' lists of sources. A brand without a source there goes without it. */
function brandLayers(name: string, contexts: ResolverContext[], preferred: ResolverContext): TokenLayer[] {
  // `contexts` holds at least the preferred one, so the maximum is a real count. If no context has
  // a source, it is 0 and no layer comes out.
  const depth = Math.max(...contexts.map((context) => context.sources.length));
  return Array.from({ length: depth }, (_, index) => {
    const files = contexts.flatMap(({ name: brand, sources }) => {
      const file = sources[index];
      return file === undefined ? [] : [[brand, file] as const];
    });
    // The preferred brand may have fewer sources than others; the first brand with a file at this
    // position then stands in. As `index` is below `depth`, there is one.
    const file = preferred.sources[index] ?? files[0]?.[1] ?? '';
    // Tells `lastOfEachBrand` which brands have to look for an earlier layer.
    const absentFrom = contexts.flatMap(({ name: brand, sources }) => (sources[index] === undefined ? [brand] : []));
    return layer(numbered(name, index), {
      file,
      files: Object.fromEntries(files),
      ...(absentFrom.length > 0 && { absentFrom }),
      shared: false,
    });
  });
}

function addModeAxis(
  derived: ResolverDerivation,
  name: string,
  contexts: ResolverContext[],
  standard: ResolverContext,
): void {
  const ownLayers = sharedLayers(name || 'mode', standard.sources);
  // The default context's last layer carries the modes. If that context has no sources, the modes
  // lie over what the brands already have.
  const hosts = ownLayers.length > 0 ? ownLayers.slice(-1) : lastOfEachBrand(derived);
  // Returning here loses no layers, since `hosts` is empty only when `ownLayers` is.
  if (hosts.length === 0) {
    derived.notes.push(`Resolver modifier "${name}" has no layer to overlay — it is ignored.`);
    return;
  }
  derived.layers.push(...ownLayers);
  // Identity is enough, as `standard` was picked from this same list.
  const others = contexts.filter((context) => context !== standard);
  const files = others.flatMap(({ name: mode, sources }) => {
    if (sources.length > 1) {
      derived.notes.push(
        `Resolver mode "${mode}" lists ${sources.length} sources; only the first is editable as its overlay.`,
      );
    }
    // A mode without a source is still listed among the contexts; it just has no entry in `files`.
    return sources[0] === undefined ? [] : [[mode, sources[0]] as const];
  });
  derived.modes = modeAxis(
    [standard.name, ...others.map((context) => context.name)],
    hosts.map(({ id }) => id),
    Object.fromEntries(files),
  );
}

/** Each brand's own last layer, or what all share where one has none. */
function lastOfEachBrand({ layers, brands }: ResolverDerivation): TokenLayer[] {
  // With `brand` for both brands and `brand-1` absent from `acme`, `acme` ends at `brand` and
  // `globex` at `brand-1`.
  const lastOf = (brand: string) =>
    layers.findLast(({ shared, absentFrom }) => !shared && !absentFrom?.includes(brand)) ??
    layers.findLast(({ shared }) => shared);
  const hosts = new Set(brands.map(lastOf));
  // Filtering keeps the order of the layers and lists a host that several brands share once.
  return layers.filter((layer) => hosts.has(layer));
}

/**
 * The tuple type asks for at least one context, so the default taken from the first place exists.
 */
function modeAxis(contexts: [string, ...string[]], layerIds: string[], files: Record<string, string>): TokenModeAxis {
  return {
    contexts,
    defaultContext: contexts[0],
    layerIds,
    filePattern: DEFAULT_MODE_FILE_PATTERN,
    files,
    css: { selector: DEFAULT_MODE_SELECTOR, mediaQuery: true },
  };
}

function layer(id: string, shape: Pick<TokenLayer, 'file' | 'files' | 'absentFrom' | 'shared'>): TokenLayer {
  return { id, label: titleCase(id), ...shape, shareKeys: false };
}

function numbered(name: string, index: number): string {
  // The first source keeps the plain name and later ones count from 1: `base`, `base-1`, `base-2`.
  return index === 0 ? name : `${name}-${index}`;
}

export function normalizeResolver(document: Record<string, unknown>): { entries: ResolverEntry[]; notes: string[] } {
  const notes: string[] = [];
  // Sets and modifiers are read even if the order leaves them out, so notes about their sources
  // appear all the same.
  const sets = named(document.sets, 'set').map(([name, value]) => readSet(name, value, notes));
  const modifiers = named(document.modifiers, 'modifier').map(([name, value]) => readModifier(name, value, notes));
  const order = document.resolutionOrder;
  // Without an order, sets come before modifiers, which also puts their layers first.
  if (!Array.isArray(order) || order.length === 0) return { entries: [...sets, ...modifiers], notes };

  const entries = order.filter(isRecord).flatMap((entry): ResolverEntry[] => {
    if (typeof entry.$ref === 'string') {
      // A reference that can't be read gives neither kind nor name, finds nothing and ends in the
      // note below.
      const [kind, name] = pointerTarget(entry.$ref);
      const target = (kind === 'sets' ? sets : kind === 'modifiers' ? modifiers : []).find((one) => one.name === name);
      if (target) return [target];
      notes.push(`Resolver resolutionOrder points at "${entry.$ref}", which the document does not define — skipped.`);
      return [];
    }
    // An order may also hold a set or modifier itself instead of a reference. Without a name or a
    // known `type` it is passed over without a note.
    if (typeof entry.name !== 'string' || entry.name === '') return [];
    if (entry.type === 'set') return [readSet(entry.name, entry, notes)];
    if (entry.type === 'modifier') return [readModifier(entry.name, entry, notes)];
    return [];
  });
  return { entries, notes };
}

/** The records of a list, named by their `name` or their place, or those of a mapping, named by their keys. */
function named(value: unknown, kind: string): [string, Record<string, unknown>][] {
  const entries: [string, unknown][] = Array.isArray(value)
    ? value.map((entry, index) => [
        isRecord(entry) && typeof entry.name === 'string' ? entry.name : `${kind}-${index}`,
        entry,
      ])
    : Object.entries(fieldsOf(value));
  // Filtering comes after naming, so a dropped entry doesn't shift the numbers of those behind it.
  return entries.filter((entry): entry is [string, Record<string, unknown>] => isRecord(entry[1]));
}

function readSet(name: string, value: Record<string, unknown>, notes: string[]): ResolverSet {
  return { kind: 'set', name, sources: fileSources(value.sources, notes, `set "${name}"`) };
}

function readModifier(name: string, value: Record<string, unknown>, notes: string[]): ResolverModifier {
  const sourcesOf = (context: string, sources: unknown) =>
    fileSources(sources, notes, `modifier "${name}" context "${context}"`);
  // In a list, each context is a record with `name` and `sources`; in a mapping, the key is the
  // name and the value is the list of sources. An empty key is kept here and left out later by
  // `namedContexts`.
  const contexts = Array.isArray(value.contexts)
    ? value.contexts.flatMap((context) =>
        isRecord(context) && typeof context.name === 'string' && context.name !== ''
          ? [{ name: context.name, sources: sourcesOf(context.name, context.sources) }]
          : [],
      )
    : Object.entries(fieldsOf(value.contexts)).map(([context, sources]) => ({
        name: context,
        sources: sourcesOf(context, sources),
      }));
  // Keeps the default only if it was read as a context, so later comparisons by name can rely on
  // it.
  const defaultContext = contexts.find((context) => context.name === value.default)?.name ?? null;
  return { kind: 'modifier', name, defaultContext, contexts };
}

function fileSources(sources: unknown, notes: string[], where: string): string[] {
  // Missing sources are no mistake: a default mode often has nothing to add, so there is no note.
  if (!Array.isArray(sources)) return [];
  return sources.flatMap((source) => {
    if (typeof source === 'string') return source === '' ? [] : [source];
    if (!isRecord(source)) return [];
    const { $ref: reference } = source;
    // A leading `#` points into the resolver document itself, so it names no file that could
    // become a layer.
    if (typeof reference === 'string' && reference !== '' && !reference.startsWith('#')) return [reference];
    notes.push(
      `Resolver ${where} declares an inline or same-document source, which Corvalen cannot edit in place — it is ignored.`,
    );
    return [];
  });
}

/** "#/sets/core~1base" is the set "core/base": a fragment is percent-encoded, its pointer writes "/" as "~1". */
function pointerTarget(reference: string): [kind: string, name: string] | [] {
  // The name takes in everything after the kind, further slashes too.
  const [, kind, encoded] = /^#\/(sets|modifiers)\/(.+)$/s.exec(reference) ?? [];
  if (!kind || !encoded) return [];
  try {
    // `~1` has to be replaced before `~0`: `a~01` stands for `a~1`, and the other way round it
    // would end as `a/`.
    return [kind, decodeURIComponent(encoded).replaceAll('~1', '/').replaceAll('~0', '~')];
  } catch {
    // `decodeURIComponent` throws on a malformed escape such as a lone `%`; the empty result lets
    // the caller report it as not defined.
    return [];
  }
}
