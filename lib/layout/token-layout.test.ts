/*
 * Checks how a project's token layout comes out of corvalen.yml, a resolver document and the
 * built-in values, and which file paths follow from it. Some tests hand a config straight to the
 * resolver function, others lay real files, because reading and its failures matter there. The
 * later groups cover an unreadable config, which readers survive and writers refuse, and names or
 * patterns that would lead out of the permitted folders.
 */
import { dirname, join } from 'node:path';
import { beforeEach, describe, expect, it } from 'vitest';
import { freshProject, type Project } from '../../e2e/harness/project.ts';
import { portableRelative } from '../files/portable-path.ts';
import { readCorvalenConfig, requireReadableConfig } from './corvalen-config.ts';
import { declareColorModes } from './declare-modes.ts';
import { resolveTokenLayout } from './token-layout.ts';
import {
  brandDirPath,
  directoryBelow,
  modeFilePath,
  modeMediaQuery,
  stagedFileName,
  tokenFilePath,
} from './token-paths.ts';

/**
 * Both are replaced before each test, so files laid by one test don't reach the next.
 */
let project: Project;
let root: string;

beforeEach(async () => {
  project = await freshProject();
  root = project.root;
});

/**
 * The tokens stand in for a parsed corvalen.yml. Nothing is written, yet the layout's configPath
 * points to that file as if it were there.
 */
function layoutOf(tokens: object) {
  return resolveTokenLayout(root, { tokens });
}

/**
 * Null passes through, so a missing path stays distinct from a relative one.
 */
const inProject = (path: string | null) => path && portableRelative(root, path);

describe('the layout of a project', () => {
  it('is the built-in one without any configuration', () => {
    const layout = resolveTokenLayout(root);
    expect(layout).toMatchObject({
      baseDir: join(root, 'tokens'),
      brandsManifestPath: join(root, 'tokens/brands.json'),
      stagingDir: join(root, 'tokens/.build'),
      hostOwned: false,
      requiresStaging: false,
      brandsLocked: false,
      modes: null,
      cssPrefix: '',
      notes: [],
    });
    expect(layout.layers.map((layer) => [layer.id, layer.label, layer.shared, layer.shareKeys])).toEqual([
      ['primitive', 'Primitive', true, false],
      ['semantic', 'Semantic', false, false],
      ['component', 'Component', false, true],
    ]);
    // "primitive" is shared, so asking for acme's copy leads to the default brand's folder, while
    // "semantic" stays with acme.
    expect(inProject(tokenFilePath(layout, 'acme', 'primitive'))).toBe('tokens/default/primitive.tokens.json');
    expect(inProject(tokenFilePath(layout, 'acme', 'semantic'))).toBe('tokens/acme/semantic.tokens.json');
  });

  it('leaves a tree of the host repository alone and keeps its own state beside it', async () => {
    await project.lay({ 'corvalen.yml': 'tokens:\n  dir: design/tokens\n  cssPrefix: --acme-\n' });
    // Naming tokens.dir is what makes the tree host-owned and moves the manifest and staging
    // folder under .corvalen. The prefix "--acme-" loses its outer hyphens.
    expect(resolveTokenLayout(root)).toMatchObject({
      baseDir: join(root, 'design/tokens'),
      brandsManifestPath: join(root, '.corvalen/brands.json'),
      stagingDir: join(root, '.corvalen/build'),
      hostOwned: true,
      cssPrefix: 'acme',
    });
    // A config file alone doesn't make the tree host-owned: it names neither a token directory nor
    // a resolver.
    await project.lay({ 'corvalen.yml': 'platforms: {}\n' });
    expect(resolveTokenLayout(root)).toMatchObject({ hostOwned: false, configPath: join(root, 'corvalen.yml') });
  });

  it('ignores keys of the wrong form', () => {
    const layout = layoutOf({ dir: 5, layers: 'x', brands: 'a', modes: 'dark', builtCss: [1], build: { command: [] } });
    // toEqual covers the notes too, so values of the wrong form are dropped without a word. Only
    // configPath differs from a layout without configuration.
    expect(layout).toEqual({ ...resolveTokenLayout(root), configPath: join(root, 'corvalen.yml') });
  });

  it('puts the default mode first and gives it no overlay', () => {
    // The second "light" is dropped and "dark" moves to the front; the others keep their order. As
    // the default mode, "dark" lives in the layer's own file, hence the null path below.
    const layout = layoutOf({ modes: { contexts: ['light', 'dark', 'light', 'high-contrast'], default: 'dark' } });
    expect(layout.modes?.contexts).toEqual(['dark', 'light', 'high-contrast']);
    expect(inProject(modeFilePath(layout, 'acme', 'semantic', 'light'))).toBe('tokens/acme/semantic.light.tokens.json');
    expect(modeFilePath(layout, 'acme', 'semantic', 'dark')).toBeNull();
    expect(modeMediaQuery(layout, 'light')).toBe('(prefers-color-scheme: light)');
    expect(modeMediaQuery(layout, 'high-contrast')).toBeNull();
  });

  it("names places that can't be used", () => {
    const elsewhere = layoutOf({ brandsManifest: '../brands.json' });
    // A manifest outside the project is replaced by the place used when none is named, and the
    // note tells why.
    expect(elsewhere.brandsManifestPath).toBe(layoutOf({}).brandsManifestPath);
    expect(elsewhere.notes).toEqual([expect.stringContaining('../brands.json lies outside this project')]);
    expect(layoutOf({ dir: 'desing' }).notes).toEqual([
      "corvalen.yml looks for the tokens in desing, which isn't there. Correct tokens.dir.",
    ]);
  });

  it('says why a mode axis cannot be had', () => {
    // Each named layer is turned down for its own reason, and the third note follows because none
    // is left. Two valid contexts can't save the axis without a layer.
    const layout = layoutOf({ modes: { contexts: ['light', 'dark'], layers: ['primitive', 'brand'] } });
    expect(layout.modes).toBeNull();
    expect(layout.notes).toEqual([
      'tokens.modes.layers names "primitive", a shared layer. The palette is mode-agnostic; put mode values in a semantic layer instead — skipped.',
      'tokens.modes.layers names "brand", which this project does not declare — skipped.',
      'tokens.modes has no layer to overlay — ignored.',
    ]);
  });

  it('follows a resolver document, or says that it cannot', async () => {
    await project.lay({
      'tokens/resolver.json': {
        sets: { base: { sources: ['a.json'] } },
        modifiers: { brand: { contexts: { acme: ['acme.json'], Globex: [] }, default: 'Globex' } },
      },
    });
    const layout = resolveTokenLayout(root);
    // The default "Globex" wins over "acme", though "acme" is listed first. The resolver maps the
    // files itself, so the brand pattern is empty and staging is needed. Without a corvalen.yml
    // the tree doesn't count as host-owned.
    expect(layout).toMatchObject({
      brandDirPattern: '',
      fixedBrands: ['acme', 'Globex'],
      defaultBrand: 'Globex',
      brandsLocked: true,
      requiresStaging: true,
      hostOwned: false,
    });
    expect(inProject(tokenFilePath(layout, 'acme', 'brand'))).toBe('tokens/acme.json');

    // Teammates have light and dark as brands there.
    const schemes = { theme: { contexts: { light: ['light.json'], dark: ['dark.json'] } } };
    // The same document is read in two ways: light and dark are modes by default, but brands once
    // the config has a cloud project.
    await project.lay({ 'tokens/resolver.json': { modifiers: schemes } });
    expect(resolveTokenLayout(root).modes?.contexts).toEqual(['light', 'dark']);
    const cloud = { project: '0f9c1c5e-3c1f-4b52-9a0e-5a3d7d1f2b60' };
    expect(resolveTokenLayout(root, { cloud })).toMatchObject({ fixedBrands: ['light', 'dark'], modes: null });
    // One that goes there now keeps its modes.
    const documents = (config?: object) => {
      // Without a config the layout is read from disk; with one, the cloud project is added to it.
      // This lets the two calls below compare a project before and after it joins.
      const layout = resolveTokenLayout(root, config && { ...config, cloud });
      const { brands, active } = { brands: layout.fixedBrands, active: layout.defaultBrand };
      const light = tokenFilePath(layout, active, 'theme');
      return { brands, active, light, dark: modeFilePath(layout, active, 'theme', 'dark') };
    };
    const before = documents();
    await declareColorModes(root);
    // With the cloud entry alone, light and dark would turn into brands. The modes declared in
    // corvalen.yml prevent that, so brands and file paths stay as they were.
    expect(documents(readCorvalenConfig(root).config)).toEqual(before);
    expect(before).toMatchObject({ active: 'default', dark: project.at('tokens/dark.json') });
    // Emptying the file takes the declared modes away again, so that the next check sees the
    // resolver's failure alone.
    await project.lay({ 'corvalen.yml': '' });

    await project.lay({ 'tokens/resolver.json': '[' });
    const broken = resolveTokenLayout(root);
    expect(broken.notes).toEqual([
      `Could not read the resolver at ${join(root, 'tokens/resolver.json')} — falling back to the configured layers.`,
    ]);
    // An unreadable resolver counts as none, which brings back one folder for each brand.
    expect(broken.brandDirPattern).toBe('{brand}');
  });
});

describe('a broken corvalen.yml', () => {
  // An unclosed list, a repeated key, and a list where a mapping belongs: the last is valid YAML
  // but still no config.
  it.each(['tokens:\n  dir: [design\n', 'tokens: {}\ntokens: {}\n', '- a list\n'])(
    'shows the built-in layout with a note, and refuses writers: %j',
    async (text) => {
      await project.lay({ 'corvalen.yml': text });
      const layout = resolveTokenLayout(root);
      expect(layout.baseDir).toBe(join(root, 'tokens'));
      expect(layout.notes).toEqual([expect.stringContaining(join(root, 'corvalen.yml'))]);
      // The pattern allows no line break between the path and the advice, so the parser's reason
      // has to fit on one line.
      expect(() => requireReadableConfig(root)).toThrow(/corvalen\.yml cannot be read: [^\n]+ Fix it first/);
    },
  );

  it('is told from a missing or empty one', async () => {
    requireReadableConfig(root);
    // A file of comments alone parses to nothing and is reported like a missing one, with a null
    // path and no fault.
    await project.lay({ 'corvalen.yml': '# nothing declared yet\n' });
    requireReadableConfig(root);
    expect(readCorvalenConfig(root)).toEqual({ config: {}, path: null, fault: null });
  });
});

describe('names from files', () => {
  // "../tokens-old" begins with the same letters as the permitted folder once resolved, so
  // comparing bare path prefixes would let it through. "a/../.." starts harmlessly and climbs out
  // later.
  it.each(['..', '.', '', '../tokens-old', '/etc', 'a/../..'])('cannot lead a folder astray: %j', (name) => {
    expect(() => directoryBelow(join(root, 'tokens'), name)).toThrow('cannot name a folder');
    expect(() => brandDirPath(resolveTokenLayout(root), name)).toThrow('cannot name a folder');
  });

  it('may be any folder name', () => {
    expect(inProject(brandDirPath(resolveTokenLayout(root), 'Dark'))).toBe('tokens/Dark');
    // "constructor" is inherited by plain objects, so a bare lookup by brand name could yield a
    // function instead of a file.
    expect(tokenFilePath(resolveTokenLayout(root), 'constructor', 'semantic')).toContain('constructor');
  });

  it('keep token files inside the project or the token directory', () => {
    // Patterns count from the brand's folder, here design/tokens/acme. Two steps up reach design,
    // still inside the project; four steps pass the project's root and must throw, whether they
    // come from a layer's pattern, its file map or the mode pattern.
    const layout = layoutOf({
      dir: 'design/tokens',
      layers: [
        { id: 'near', file: '../../shared/{layer}.json' },
        { id: 'far', file: '../../../../outside.json' },
        { id: 'mapped', files: { acme: '../../../../outside.json' } },
      ],
      modes: { contexts: ['light', 'dark'], layers: ['near'], file: '../../../../{mode}.json' },
    });
    expect(inProject(tokenFilePath(layout, 'acme', 'near'))).toBe('design/shared/near.json');
    expect(() => tokenFilePath(layout, 'acme', 'far')).toThrow('lies outside this project');
    expect(() => tokenFilePath(layout, 'acme', 'mapped')).toThrow('lies outside this project');
    expect(() => modeFilePath(layout, 'acme', 'near', 'dark')).toThrow('lies outside this project');
    // The token directory itself may lie outside the project. Files below it are then accepted, as
    // the limit is the project or that directory.
    const elsewhere = layoutOf({ dir: dirname(root) });
    expect(tokenFilePath(elsewhere, 'acme', 'semantic')).toBe(join(dirname(root), 'acme/semantic.tokens.json'));
  });

  it('open no folder in a build input', () => {
    // A slash in a layer's id is encoded, so the staged file stays directly in its folder.
    expect(stagedFileName('core/base')).toBe('core%2Fbase.tokens.json');
  });
});
