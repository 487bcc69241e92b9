/*
 * Feeds plain objects to `deriveFromResolver` and checks the layers, brands, mode axis and notes
 * that come out. `KEYED` and `LISTED` describe the same tokens in the two forms, so one
 * expectation serves both. The later cases cover what decides between brands and modes, how
 * pointers are decoded, and input that has to be passed over without an error.
 */
import { describe, expect, it } from 'vitest';
import { deriveFromResolver } from './resolver-document.ts';

/**
 * `light` has no sources, so the mode axis has to attach to the brands' layers instead of layers
 * of its own.
 */
const KEYED = {
  sets: { base: { sources: [{ $ref: 'a.json' }, 'b.json'] } },
  modifiers: {
    brand: {
      contexts: { acme: ['acme.json'], globex: ['globex.json', 'globex-extra.json'] },
      default: 'globex',
    },
    mode: { contexts: { light: [], dark: ['dark.json', 'more.json'] } },
  },
};

/**
 * `light` leaves out `sources` here, which must mean the same as the empty list above.
 */
const LISTED = {
  sets: [{ name: 'base', sources: ['a.json', 'b.json'] }],
  modifiers: [
    {
      name: 'brand',
      contexts: [
        { name: 'acme', sources: ['acme.json'] },
        { name: 'globex', sources: ['globex.json', 'globex-extra.json'] },
      ],
      default: 'globex',
    },
    { name: 'mode', contexts: [{ name: 'light' }, { name: 'dark', sources: ['dark.json', 'more.json'] }] },
  ],
};

describe('a resolver document', () => {
  it.each([
    ['keyed', KEYED],
    ['listed', LISTED],
    ['ordered', { ...KEYED, resolutionOrder: ['sets/base', 'modifiers/brand', 'modifiers/mode'].map(pointer) }],
  ])('gives shared layers, brands and a mode axis: %s', (_, document) => {
    const derived = deriveFromResolver(document);
    // `brand-1` has a file for `globex` alone, since `acme` has one source and no second position.
    expect(derived.layers.map(({ id, file, files, shared }) => ({ id, file, files, shared }))).toEqual([
      { id: 'base', file: 'a.json', files: undefined, shared: true },
      { id: 'base-1', file: 'b.json', files: undefined, shared: true },
      { id: 'brand', file: 'globex.json', files: { acme: 'acme.json', globex: 'globex.json' }, shared: false },
      { id: 'brand-1', file: 'globex-extra.json', files: { globex: 'globex-extra.json' }, shared: false },
    ]);
    expect(derived).toMatchObject({
      brands: ['acme', 'globex'],
      preferredBrand: 'globex',
      // Each brand has its dark values over its own last layer.
      modes: { contexts: ['light', 'dark'], layerIds: ['brand', 'brand-1'], files: { dark: 'dark.json' } },
      notes: ['Resolver mode "dark" lists 2 sources; only the first is editable as its overlay.'],
    });
  });

  it('reads light and dark as modes where they are the only choice', () => {
    const document = (contexts: Record<string, string[]>, more = {}) => ({
      sets: { base: { sources: ['base.json'] } },
      modifiers: { theme: { contexts, ...more } },
    });
    // The names differ from the plain mode names in case and wording, and dark comes first, yet
    // light must become the default.
    const schemes = { 'Dark mode': ['dark.json'], Light: ['light.json'] };
    const { layers, brands, modes } = deriveFromResolver(document(schemes));
    expect(layers.map(({ id, file, shared }) => [id, file, shared])).toEqual([
      ['base', 'base.json', true],
      ['theme', 'light.json', false],
    ]);
    expect(brands).toEqual(['default']);
    expect(modes).toMatchObject({ contexts: ['light', 'dark'], layerIds: ['theme'], files: { dark: 'dark.json' } });
    // A declared default beats the preference for light.
    expect(deriveFromResolver(document(schemes, { default: 'Dark mode' })).modes?.contexts).toEqual(['dark', 'light']);

    // Each entry breaks one condition: dark has two files, light has none, or there is a third
    // context. The contexts then become brands, as those of any first modifier do.
    for (const others of [
      { light: ['light.json'], dark: ['dark.json', 'more.json'] },
      { light: [], dark: ['dark.json'] },
      { light: ['light.json'], dark: ['dark.json'], print: ['print.json'] },
    ] as Record<string, string[]>[]) {
      expect(deriveFromResolver(document(others))).toMatchObject({ brands: Object.keys(others), modes: null });
    }
  });

  it('finds names that a pointer has to write differently', () => {
    // `%20` is decoded first, then `~0`, so `a~0b%20c` finds `a~b c`. A lone `%` can't be decoded
    // and is reported like a name that doesn't exist.
    const derived = deriveFromResolver({
      sets: { 'core/base': { sources: ['a.json'] }, 'a~b c': { sources: ['b.json'] } },
      resolutionOrder: ['sets/core~1base', 'sets/a~0b%20c', 'sets/%', 'sets/gone'].map(pointer),
    });
    expect(derived.layers.map((layer) => layer.id)).toEqual(['core/base', 'a~b c']);
    expect(derived.notes).toEqual([
      'Resolver resolutionOrder points at "#/sets/%", which the document does not define — skipped.',
      'Resolver resolutionOrder points at "#/sets/gone", which the document does not define — skipped.',
    ]);
  });

  it('loads a modifier beyond the two axes in its default context', () => {
    // `density` comes second but has a single context, so it gives no mode axis. `mode` is the
    // third modifier, and that place isn't open to it any more.
    const { layers, modes, notes } = deriveFromResolver({
      modifiers: [
        { name: 'brand', contexts: [{ name: 'a', sources: ['a.json'] }] },
        { name: 'density', contexts: [{ name: 'compact', sources: ['compact.json'] }] },
        { name: 'mode', contexts: [{ name: 'light', sources: ['light.json'] }, { name: 'dark' }] },
      ],
    });
    expect(layers.map((layer) => [layer.id, layer.shared])).toEqual([
      ['brand', false],
      ['density', true],
      ['mode', true],
    ]);
    expect(modes).toBeNull();
    // One note each for `density` and `mode`.
    expect(notes).toHaveLength(2);
  });

  it('survives nonsense', () => {
    // The empty order counts as none, so sets and modifiers are still read. The third set is named
    // `set-2` because the null before it keeps its place in the count. Its inline value and its
    // `#` reference give the two notes; the number and the empty text are dropped silently.
    const { layers, notes } = deriveFromResolver({
      sets: [null, { sources: 'a.json' }, { sources: [{ color: {} }, { $ref: '#/sets/x' }, 3, ''] }],
      modifiers: { brand: null, mode: { contexts: { '': ['x.json'] } } },
      resolutionOrder: [],
    });
    expect(layers).toEqual([]);
    expect(notes).toEqual(
      Array(2).fill(
        'Resolver set "set-2" declares an inline or same-document source, which Corvalen cannot edit in place — it is ignored.',
      ),
    );
  });
});

function pointer(path: string) {
  return { $ref: `#/${path}` };
}
