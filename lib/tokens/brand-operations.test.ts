/*
 * Runs the brand operations on a project folder that `freshProject` lays on disk, and checks the
 * files that are left as well as the stored list. The groups create, delete and switch. What
 * differs from test to test is often corvalen.yml, which decides where a brand's files lie: in a
 * folder of its own, in one that brands share, or among the files of the host repository. That is
 * why a deletion has to spare different things each time.
 */
import { symlink } from 'node:fs/promises';
import { beforeEach, describe, expect, it } from 'vitest';
import { allowCommands } from '../../e2e/harness/commands.ts';
import { freshProject } from '../../e2e/harness/project.ts';
import { createBrand, deleteBrand, listBrands, switchBrand } from './brand-operations.ts';

beforeEach(allowCommands);

/**
 * The active brand isn't added to the list, so it has to be named twice: `brands('a', 'a', 'b')`
 * is a and b with a active.
 */
const brands = (active: string, ...names: string[]) => ({ 'tokens/brands.json': { active, brands: names } });
const NO_PLATFORMS = { 'platforms/platforms.json': { active: 'react', platforms: ['react'] } };

describe('creating', () => {
  it('copies the documents and fonts of the active brand, whatever is missing there', async () => {
    const project = await freshProject({
      ...brands('acme', 'default', 'acme'),
      'tokens/default/primitive.tokens.json': {},
      'tokens/acme/semantic.tokens.json': '{ "a": 1 }',
      'tokens/acme/semantic.dark.tokens.json': '{ "b": 2 }',
      'corvalen.yml': 'tokens: { modes: { contexts: [light, dark] } }',
      'tokens/acme/fonts.json': { faces: [] },
      'tokens/acme/fonts/a.woff2': '',
    });
    // No brand is called 'unknown', so the copy is made from the active one, acme.
    await createBrand(project.root, 'acme-2', 'unknown');
    const documents = ['semantic.dark.tokens.json', 'semantic.tokens.json'];
    expect(await project.files('tokens/acme-2')).toEqual(['fonts.json', 'fonts/a.woff2', ...documents]);
    // Compared as text, spaces included: a document is copied as it stands and not written anew
    // from its JSON.
    expect(await project.text('tokens/acme-2/semantic.dark.tokens.json')).toBe('{ "b": 2 }');
    expect(await project.text('tokens/acme-2/semantic.tokens.json')).toBe('{ "a": 1 }');
    // The list of imports is missing in the source and filled in after the copying.
    expect(await project.json('tokens/acme-2/fonts.json')).toEqual({ imports: [], faces: [] });
    expect(await listBrands(project.root)).toEqual({
      active: 'acme',
      brands: ['default', 'acme', 'acme-2'],
      locked: false,
    });
  });

  it('keeps what a folder of that name already holds', async () => {
    // Neither text is valid JSON, so the files have to be kept even where they couldn't be parsed.
    const own = { 'tokens/new/semantic.tokens.json': 'mine', 'tokens/new/fonts.json': 'mine' };
    const project = await freshProject({
      'tokens/default/semantic.tokens.json': {},
      'tokens/default/component.tokens.json': {},
      'tokens/default/fonts.json': {},
      ...own,
    });
    await createBrand(project.root, 'new');
    for (const [path, text] of Object.entries(own)) expect(await project.text(path)).toBe(text);
    expect(await project.files('tokens/new')).toContain('component.tokens.json');
  });

  it('leaves nothing behind when it fails', async () => {
    // A folder where a document should be can't be read.
    const project = await freshProject({
      'tokens/default/semantic.tokens.json': {},
      'tokens/default/component.tokens.json/x': '',
    });
    await expect(createBrand(project.root, 'new')).rejects.toThrow('EISDIR');
    expect(await project.files('tokens/new')).toEqual([]);
    // The list is stored after the files are copied, so a brand whose copy failed doesn't get into
    // it.
    expect((await listBrands(project.root)).brands).toEqual(['default']);
  });

  it('refuses one that would be the same as the others', async () => {
    // Without a brand in the folder or the file name, every brand's only document is
    // tokens/base.tokens.json.
    const project = await freshProject({
      'corvalen.yml': 'tokens: { brandDir: "", layers: [{ id: base }] }',
      'tokens/base.tokens.json': {},
    });
    await expect(createBrand(project.root, 'new')).rejects.toThrow('would share all token files');
    expect((await listBrands(project.root)).brands).toEqual(['default']);
  });

  it('makes each brand once', async () => {
    const project = await freshProject({ 'tokens/default/semantic.tokens.json': {} });
    // Both are started before either is done. The second has to wait its turn and then find the
    // name taken; which of them wins doesn't matter, hence the sorting.
    const outcomes = await Promise.allSettled([createBrand(project.root, 'a'), createBrand(project.root, 'a')]);
    expect(outcomes.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected']);
    await expect(createBrand(project.root, 'a')).rejects.toThrow('Brand "a" already exists');
    expect((await listBrands(project.root)).brands).toEqual(['default', 'a']);
    expect(await project.files('tokens/a')).toContain('semantic.tokens.json');
  });
});

describe('deleting', () => {
  it('removes the folder of a brand, but of the default one only its own documents', async () => {
    const project = await freshProject({
      ...brands('c', 'default', 'a', 'c'),
      'tokens/default/primitive.tokens.json': {},
      'tokens/default/semantic.tokens.json': {},
      'tokens/default/component.tokens.json': {},
      'tokens/a/semantic.tokens.json': {},
      'tokens/a/notes/x.md': '',
    });
    await deleteBrand(project.root, 'a');
    await deleteBrand(project.root, 'default');
    // primitive is a shared layer, so its document stays in the folder of default though that
    // brand is gone. Brand a's folder goes whole, notes included.
    expect(await project.files('tokens')).toEqual(['brands.json', 'default/primitive.tokens.json']);
    expect((await listBrands(project.root)).brands).toEqual(['c']);
  });

  it('takes only token files out of a folder of the host repository', async () => {
    const project = await freshProject({
      'corvalen.yml': 'tokens: { dir: src, modes: { contexts: [light, dark] } }',
      '.corvalen/brands.json': { active: 'default', brands: ['default', 'a', 'b', 'c'] },
      'src/a/semantic.tokens.json': {},
      'src/a/semantic.dark.tokens.json': {},
      'src/a/fonts.json': {},
      'src/a/index.ts': '',
      'src/b/semantic.tokens.json': {},
      'src/c/fonts.json': { font: { sans: { value: 'Inter' } } },
    });
    for (const brand of ['a', 'b', 'c']) await deleteBrand(project.root, brand);
    // index.ts is no token file. The fonts.json of c holds a token and no font configuration, so
    // it stays, while a's empty one goes.
    expect(await project.files('src')).toEqual(['a/index.ts', 'c/fonts.json']);
    // ENOENT means that the emptied folder itself is gone; reading one that is still there would
    // give EISDIR.
    await expect(project.text('src/b')).rejects.toThrow('ENOENT');
  });

  // In the first row the file name carries the brand, so b's document goes. In the second both
  // brands share semantic.tokens.json, and b.semantic.tokens.json is no document of b's by this
  // layout, so nothing is removed.
  it.each([
    ['{brand}.{layer}.tokens.json', ['a.semantic.tokens.json', 'primitive.tokens.json']],
    ['{layer}.tokens.json', ['a.semantic.tokens.json', 'b.semantic.tokens.json', 'primitive.tokens.json']],
  ])('leaves other brands theirs where all lie in one folder as %s', async (file, left) => {
    const project = await freshProject({
      'corvalen.yml': `tokens: { brandDir: "", layers: [{ id: primitive, shared: true }, { id: semantic, file: "${file}" }] }`,
      ...brands('a', 'a', 'b'),
      'tokens/primitive.tokens.json': {},
      'tokens/a.semantic.tokens.json': {},
      'tokens/b.semantic.tokens.json': {},
    });
    await deleteBrand(project.root, 'b');
    expect(await project.files('tokens')).toEqual([...left, 'brands.json'].sort());
  });

  it('removes nothing behind a link', async () => {
    const project = await freshProject({
      'corvalen.yml': 'tokens: { brandDir: "brands/{brand}" }',
      ...brands('a', 'a', 'documents'),
      'home/documents/letter': '',
    });
    // The folder of the brand, tokens/brands/documents, is now really home/documents. Removing it
    // whole would take the letter along.
    await symlink(project.at('home'), project.at('tokens/brands'));
    await expect(deleteBrand(project.root, 'documents')).rejects.toThrow('through a link');
    expect(await project.files('home')).toEqual(['documents/letter']);
  });

  it('refuses the active brand and one that is not there', async () => {
    const project = await freshProject(brands('a', 'a', 'b'));
    await expect(deleteBrand(project.root, 'a')).rejects.toThrow(
      'Cannot delete the active brand. Switch to another brand first.',
    );
    await expect(deleteBrand(project.root, 'c')).rejects.toThrow('Brand "c" not found');
  });
});

describe('switching', () => {
  it('is all that a project with fixed brands allows', async () => {
    const project = await freshProject({ ...NO_PLATFORMS, 'corvalen.yml': 'tokens: { brands: [x, y] }' });
    expect(await switchBrand(project.root, 'y')).toEqual({});
    expect(await listBrands(project.root)).toEqual({ active: 'y', brands: ['x', 'y'], locked: true });
    const refusal = "This project's brands come from its token layout config, so they cannot be";
    await expect(createBrand(project.root, 'z')).rejects.toThrow(`${refusal} created here.`);
    // x is listed and not active, so nothing but the fixed list stands against deleting it.
    await expect(deleteBrand(project.root, 'x')).rejects.toThrow(`${refusal} deleted here.`);
    await expect(switchBrand(project.root, 'z')).rejects.toThrow('Brand "z" not found');
  });

  it('stands although the build fails, and tells why', async () => {
    const project = await freshProject({
      ...brands('a', 'a', 'b'),
      'corvalen.yml': 'tokens: { build: { command: "false" } }',
    });
    // `false` is a command that does nothing but exit with 1. The failure comes back as a value
    // and isn't thrown.
    expect(await switchBrand(project.root, 'b')).toEqual({
      buildError: `Token build failed (false in ${project.root}, exit 1).`,
    });
    expect((await listBrands(project.root)).active).toBe('b');
  });

  it('changes nothing while the configuration is broken', async () => {
    const project = await freshProject({ ...brands('a', 'a', 'b'), 'corvalen.yml': 'tokens: {' });
    // b is already listed, so creating it would fail in any case. The message shows that the
    // configuration is read before the list.
    for (const change of [createBrand, switchBrand, deleteBrand]) {
      await expect(change(project.root, 'b')).rejects.toThrow('corvalen.yml cannot be read');
    }
  });
});
