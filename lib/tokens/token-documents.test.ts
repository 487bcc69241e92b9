/*
 * Exercises the reading and writing of token documents on real files, in a project folder made
 * anew for each test. A test lays files, calls readTokenLayers or writeTokenLayer with the
 * project's root, and then checks the result, the refusal or the text on disk. Layout, brands
 * manifest and conversion between token forms run together, as nothing is mocked. Refusals given
 * as strings match any part of the message, so rewording an error can break a test here.
 */
import { symlink } from 'node:fs/promises';
import { beforeEach, describe, expect, it } from 'vitest';
import { freshProject, type Project } from '../../e2e/harness/project.ts';
import { listBrands } from './brand-operations.ts';
import { readTokenLayers, writeTokenLayer } from './token-documents.ts';

/**
 * No default is named, so light, the first context, becomes it and only dark has overlay files.
 * The closing line break lets a test append more settings under tokens, indented by two spaces.
 */
const MODES = 'tokens:\n  modes: { contexts: [light, dark] }\n';
const RED = { red: { $value: '#f00' } };

let project: Project;

beforeEach(async () => {
  project = await freshProject();
});

describe('reading', () => {
  it('gives the active brand with its overlays and built custom properties', async () => {
    // With acme active, primitive still comes from tokens/default, because that layer is shared,
    // while semantic comes from acme's own folder. The missing gone.css is passed over, and the
    // doubled --red is listed once.
    await project.lay({
      'corvalen.yml': `${MODES}  builtCss: [gone.css, built.css]\n`,
      'built.css': ':root { --red: red; --red: blue }',
      'tokens/brands.json': { active: 'acme', brands: ['default', 'acme'] },
      'tokens/default/primitive.tokens.json': RED,
      'tokens/acme/semantic.tokens.json': { text: { $value: '{red}' } },
      'tokens/acme/fonts.json': '{',
    });
    // toMatchObject ignores further fields such as fonts, but arrays must match in length, so the
    // unreadable fonts.json has to give exactly one note and must not fail the read.
    expect(await readTokenLayers(project.root)).toMatchObject({
      primitive: RED,
      component: {},
      layers: { primitive: RED, semantic: { text: { $value: '{red}' } }, component: {} },
      overlays: { dark: { semantic: {} } },
      layout: {
        modes: { contexts: ['light', 'dark'], default: 'light', layers: ['semantic'] },
        notes: [expect.stringContaining('fonts.json is not valid JSON')],
      },
      cssVariables: ['--red'],
    });
  });

  // The four bodies are cut-off JSON, two valid JSON values that are no objects, and an empty
  // file. The empty one must fail like the rest, though a layer without a file reads as {}.
  it.each(['{', 'null', '[]', ''])('fails on a broken document and leaves it as it is: %j', async (broken) => {
    const base = 'tokens/default/semantic.tokens.json';
    const overlay = 'tokens/default/semantic.dark.tokens.json';
    await project.lay({ 'corvalen.yml': MODES, [base]: broken });
    await expect(readTokenLayers(project.root)).rejects.toThrow(
      `Token layer "semantic" at ${project.at(base)} is not valid JSON: `,
    );
    expect(await project.text(base)).toBe(broken);
    // The layer becomes valid here, so that the second read gets past it and the overlay alone can
    // cause the failure.
    await project.lay({ [base]: {}, [overlay]: broken });
    await expect(readTokenLayers(project.root)).rejects.toThrow(
      `Token overlay "semantic" for mode "dark" at ${project.at(overlay)} is not valid JSON: `,
    );
  });

  it("shows no other folder's tokens while corvalen.yml is broken", async () => {
    // The bracket is never closed, so the YAML doesn't parse. The tokens in tokens/default are
    // bait: a fallback to the built-in folder would return them instead of rejecting.
    await project.lay({ 'corvalen.yml': 'tokens:\n  dir: [design\n', 'tokens/default/primitive.tokens.json': RED });
    await expect(readTokenLayers(project.root)).rejects.toThrow(/corvalen\.yml cannot be read: /);
    await expect(listBrands(project.root)).rejects.toThrow(/corvalen\.yml cannot be read: /);
  });

  it("gives no theme another's documents, neither to read nor to write", async () => {
    // Without a corvalen.yml the layout comes from the resolver. Only loud lists a second file;
    // the one layer, theme, holds calm's document, and the id theme-1 is refused as undeclared.
    await project.lay({
      'tokens/resolver.json': {
        modifiers: { theme: { contexts: { calm: ['calm.json'], loud: ['loud.json', 'extra.json'] } } },
      },
      'tokens/calm.json': RED,
      'tokens/extra.json': { red: { $value: '#e00' } },
    });
    const { layers, layout } = await readTokenLayers(project.root);
    expect(layers).toEqual({ theme: RED });
    expect(layout.layers.map(({ id }) => id)).toEqual(['theme']);
    await expect(writeTokenLayer(project.root, 'theme-1', {})).rejects.toThrow('This project declares: theme.');
  });

  it('names what is meant as a token and read as none', async () => {
    // Each member is one case. $extensions, $root, the token's own original and the plain words in
    // comment must give no finding; the other six must.
    const color = {
      $extensions: { tool: { red: RED.red } },
      $root: RED.red,
      $own: RED,
      red: { ...RED.red, dark: RED.red, original: RED.red },
      old: { value: '#f00' },
      bare: '#f00',
      comment: 'Ours',
      alias: { $ref: '#/color/red' },
      more: { $extends: '{color}' },
    };
    await project.lay({ 'tokens/default/semantic.tokens.json': { color } });
    // Five findings are named and the sixth, color.more with its $extends, is only counted. The
    // whole array is compared, so no other note may appear.
    expect((await readTokenLayers(project.root)).layout.notes).toEqual([
      'Not read in semantic: color.$own: A name that begins with $ is no token’s. color.red.dark: It lies inside of the token color.red. color.old: It has a “value” and no “$value”. color.bare: It has no “$value”. color.alias: It takes its content from “#/color/red”. So it is with 1 more.',
    ]);
  });

  it('keeps a layer apart that bears the name of another field', async () => {
    // Both ids are also names of fields in the result. readTokenLayers spreads the layers before
    // it sets its own fields, so layout stays the summary and overlays stays undefined without
    // modes; the documents are reached through layers.
    await project.lay({ 'corvalen.yml': 'tokens: { layers: [{ id: layout }, { id: overlays }] }' });
    await project.lay({ 'tokens/default/layout.tokens.json': RED, 'tokens/default/overlays.tokens.json': RED });
    const files = await readTokenLayers(project.root);
    expect(files.layers).toEqual({ layout: RED, overlays: RED });
    expect(files.overlays).toBeUndefined();
    expect(files.layout.layers).toHaveLength(2);
  });
});

describe('writing', () => {
  it('puts each document where it belongs', async () => {
    await project.lay({ 'corvalen.yml': MODES, 'tokens/brands.json': { active: 'acme', brands: ['default', 'acme'] } });
    await writeTokenLayer(project.root, 'primitive', RED);
    // Light is the default mode, so this goes to the layer's own file, while dark below gets a
    // file of its own. Both land in acme's folder, and the shared primitive in default's.
    await writeTokenLayer(project.root, 'semantic', { a: {} }, 'light');
    await writeTokenLayer(project.root, 'semantic', { b: {} }, 'dark');
    // Compared as text, since a new file's indentation by two spaces and its closing line break
    // count as well.
    expect(await project.text('tokens/default/primitive.tokens.json')).toBe(`${JSON.stringify(RED, null, 2)}\n`);
    expect(await project.json('tokens/acme/semantic.tokens.json')).toEqual({ a: {} });
    expect(await project.json('tokens/acme/semantic.dark.tokens.json')).toEqual({ b: {} });
  });

  // Each row meets a different check: a layer without overlays, a mode outside the contexts, and
  // an id that the layout doesn't have. The last needs no mode, as the layer is looked up first.
  it.each([
    ['primitive', 'dark', 'Layer "primitive" does not vary by mode — only semantic does.'],
    ['semantic', 'sepia', 'Unknown mode "sepia". This project declares: light, dark.'],
    ['brand', undefined, 'Unknown token layer "brand". This project declares: primitive, semantic, component.'],
  ])('refuses the layer %s in the mode %s', async (layer, mode, refusal) => {
    await project.lay({ 'corvalen.yml': MODES });
    await expect(writeTokenLayer(project.root, layer, {}, mode)).rejects.toThrow(refusal);
  });

  it('refuses what would write in the wrong place', async () => {
    await expect(writeTokenLayer(project.root, 'semantic', {}, 'dark')).rejects.toThrow(
      'This project declares no modes; "dark" cannot be written.',
    );

    // The pattern lacks the mode, so dark's overlay would resolve to semantic.tokens.json, the
    // layer's own file, and overwrite it.
    await project.lay({
      'corvalen.yml': 'tokens: { modes: { contexts: [light, dark], file: "{layer}.tokens.json" } }',
    });
    await expect(writeTokenLayer(project.root, 'semantic', {}, 'dark')).rejects.toThrow('no file of their own');

    // Here the path differs from the layer's, but dark and dim would both get
    // semantic.other.tokens.json. It takes the third context to show this, because dark alone
    // would collide with nothing.
    await project.lay({
      'corvalen.yml': 'tokens: { modes: { contexts: [light, dark, dim], file: "{layer}.other.tokens.json" } }',
    });
    await expect(writeTokenLayer(project.root, 'semantic', {}, 'dark')).rejects.toThrow('no file of their own');

    // A write must not fall back to the built-in layout either: the error names the config file,
    // and the document keeps its content.
    await project.lay({ 'corvalen.yml': 'tokens: {', 'tokens/default/semantic.tokens.json': RED });
    await expect(writeTokenLayer(project.root, 'semantic', {})).rejects.toThrow(project.at('corvalen.yml'));
    expect(await project.json('tokens/default/semantic.tokens.json')).toEqual(RED);
  });

  it('neither reads nor writes a document that a link leads out of the project', async () => {
    const outside = await freshProject({ 'settings.json': { apiKey: 'secret' } });
    // The semantic document is laid first because symlink needs tokens/default to exist. The link
    // itself has an ordinary path within the project; only its target lies elsewhere.
    const linked = await freshProject({ 'tokens/default/semantic.tokens.json': {} });
    await symlink(outside.at('settings.json'), linked.at('tokens/default/primitive.tokens.json'));
    await expect(readTokenLayers(linked.root)).rejects.toThrow('lies outside this project');
    await expect(writeTokenLayer(linked.root, 'primitive', {})).rejects.toThrow('lies outside this project');
    expect(await outside.json('settings.json')).toEqual({ apiKey: 'secret' });
  });

  it('changes only the lines of what was edited', async () => {
    const path = 'tokens/default/primitive.tokens.json';
    // Parsing and printing this text anew would change it: the key "900" would move ahead of
    // "white", 1.250 would become 1.25, and each token would spread over several lines.
    const text = `{
    "white": { "$value": "#fff", "$type": "color" },
    "900": { "$value": "#111", "$type": "color" },
    "scale": { "$value": 1.250, "$type": "number" }
}
`;
    await project.lay({ [path]: text });
    const { primitive } = await readTokenLayers(project.root);
    const edited = { ...primitive, white: { $value: '#fefefe', $type: 'color' } };
    await writeTokenLayer(project.root, 'primitive', edited);
    expect(await project.text(path)).toBe(text.replace('#fff', '#fefefe'));
  });

  it('edits tokens of the older form in that form, and leaves the others as they are', async () => {
    const path = 'tokens/default/semantic.tokens.json';
    // The three tokens differ on purpose: references with and without the .value ending, and
    // descriptions under comment, under description, or under both. With both, comment becomes
    // $description and description stays beside it.
    const color = {
      text: { value: '{base.ink.value}', type: 'color', comment: 'Body', themeable: true },
      line: { value: '{base.ink}', description: 'Borders' },
      rule: { value: '{base.ink.value}', comment: 'Below headings', description: 'Figma: 12' },
    };
    await project.lay({ 'corvalen.yml': MODES, [path]: { color } });
    const { semantic } = await readTokenLayers(project.root);
    expect(semantic).toEqual({
      color: {
        text: { $value: '{base.ink}', $type: 'color', $description: 'Body', themeable: true },
        line: { $value: '{base.ink}', $description: 'Borders' },
        rule: { $value: '{base.ink}', $description: 'Below headings', description: 'Figma: 12' },
      },
    });
    // One token is edited, one added and one gains a type, while text stays untouched and must
    // come back exactly as it was.
    const changed = structuredClone(semantic) as { color: Record<string, object> };
    changed.color.line = { $value: '#eee', $description: 'Hairlines' };
    changed.color.page = { $value: '{base.paper}', $type: 'color', $description: 'Behind all' };
    changed.color.rule = { ...changed.color.rule, $type: 'color' };
    await writeTokenLayer(project.root, 'semantic', changed);
    // This leaves an overlay file without tokens. The next write finds no form in it and takes the
    // layer's, which is why the override is stored as value and not $value.
    await writeTokenLayer(project.root, 'semantic', { color: {} }, 'dark');
    await writeTokenLayer(project.root, 'semantic', { color: { text: { $value: '#fff' } } }, 'dark');
    // An existing token keeps its own key for the description, so line has description. The new
    // page has no earlier form and gets the file's: comment, and .value at the end of its
    // reference.
    expect(await project.json(path)).toEqual({
      color: {
        text: color.text,
        line: { value: '#eee', description: 'Hairlines' },
        rule: { ...color.rule, type: 'color' },
        page: { value: '{base.paper.value}', type: 'color', comment: 'Behind all' },
      },
    });
    expect(await project.json('tokens/default/semantic.dark.tokens.json')).toEqual({
      color: { text: { value: '#fff' } },
    });
  });

  it('carries new and removed groups of components to the other brands', async () => {
    await project.lay({
      'tokens/brands.json': { active: 'a', brands: ['a', 'b', 'broken', 'none'] },
      'tokens/a/component.tokens.json': { button: { a: 1 }, old: {} },
      'tokens/b/component.tokens.json': { button: { b: 1 }, old: {}, own: {} },
      'tokens/broken/component.tokens.json': '{',
    });
    // Compared with a's stored document, badge is new and old is gone, and only that travels. The
    // change inside button stays in a, and b keeps its button and its own group.
    await writeTokenLayer(project.root, 'component', { button: { a: 2 }, badge: { x: 1 } });
    expect(await project.json('tokens/a/component.tokens.json')).toEqual({ button: { a: 2 }, badge: { x: 1 } });
    expect(await project.json('tokens/b/component.tokens.json')).toEqual({
      button: { b: 1 },
      own: {},
      badge: { x: 1 },
    });
    // A brand whose document can't be parsed is left as it is, and one without a document doesn't
    // get one.
    expect(await project.text('tokens/broken/component.tokens.json')).toBe('{');
    await expect(project.text('tokens/none/component.tokens.json')).rejects.toThrow('ENOENT');
  });
});
