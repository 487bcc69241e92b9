import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { readTokenLayers, writeTokenLayer } from './token-documents.ts';

const MODES = 'tokens:\n  modes: { contexts: [light, dark] }\n';
const RED = { red: { $value: '#f00' } };

let root: string;

beforeEach(async () => {
  root = await mkdtemp(join(tmpdir(), 'token-documents-'));
});
afterEach(() => rm(root, { recursive: true }));

async function lay(files: Record<string, string | object>): Promise<void> {
  for (const [path, content] of Object.entries(files)) {
    await mkdir(dirname(join(root, path)), { recursive: true });
    await writeFile(join(root, path), typeof content === 'string' ? content : JSON.stringify(content));
  }
}

const text = (path: string) => readFile(join(root, path), 'utf8');
const json = async (path: string) => JSON.parse(await text(path));

describe('reading', () => {
  it('gives the active brand with its overlays and built custom properties', async () => {
    await lay({
      'corvalen.yml': `${MODES}  builtCss: [gone.css, built.css]\n`,
      'built.css': ':root { --red: red; --red: blue }',
      'tokens/brands.json': { active: 'acme', brands: ['default', 'acme'] },
      'tokens/default/primitive.tokens.json': RED,
      'tokens/acme/semantic.tokens.json': { text: { $value: '{red}' } },
    });
    expect(await readTokenLayers(root)).toMatchObject({
      primitive: RED,
      component: {},
      layers: { primitive: RED, semantic: { text: { $value: '{red}' } }, component: {} },
      overlays: { dark: { semantic: {} } },
      layout: { modes: { contexts: ['light', 'dark'], default: 'light', layers: ['semantic'] } },
      cssVariables: ['--red'],
    });
  });

  it.each(['{', 'null', '[]', ''])('fails on a broken document and leaves it as it is: %j', async (broken) => {
    const base = 'tokens/default/semantic.tokens.json';
    const overlay = 'tokens/default/semantic.dark.tokens.json';
    await lay({ 'corvalen.yml': MODES, [base]: broken });
    await expect(readTokenLayers(root)).rejects.toThrow(
      `Token layer "semantic" at ${join(root, base)} is not valid JSON: `,
    );
    expect(await text(base)).toBe(broken);
    await lay({ [base]: {}, [overlay]: broken });
    await expect(readTokenLayers(root)).rejects.toThrow(
      `Token overlay "semantic" for mode "dark" at ${join(root, overlay)} is not valid JSON: `,
    );
  });

  it('keeps a layer apart that bears the name of another field', async () => {
    await lay({ 'corvalen.yml': 'tokens: { layers: [{ id: layout }, { id: overlays }] }' });
    await lay({ 'tokens/default/layout.tokens.json': RED, 'tokens/default/overlays.tokens.json': RED });
    const files = await readTokenLayers(root);
    expect(files.layers).toEqual({ layout: RED, overlays: RED });
    expect(files.overlays).toBeUndefined();
    expect(files.layout.layers).toHaveLength(2);
  });
});

describe('writing', () => {
  it('puts each document where it belongs', async () => {
    await lay({ 'corvalen.yml': MODES, 'tokens/brands.json': { active: 'acme', brands: ['default', 'acme'] } });
    await writeTokenLayer(root, 'primitive', RED);
    await writeTokenLayer(root, 'semantic', { a: {} }, 'light');
    await writeTokenLayer(root, 'semantic', { b: {} }, 'dark');
    expect(await text('tokens/default/primitive.tokens.json')).toBe(`${JSON.stringify(RED, null, 2)}\n`);
    expect(await json('tokens/acme/semantic.tokens.json')).toEqual({ a: {} });
    expect(await json('tokens/acme/semantic.dark.tokens.json')).toEqual({ b: {} });
  });

  it.each([
    ['primitive', 'dark', 'Layer "primitive" does not vary by mode — only semantic does.'],
    ['semantic', 'sepia', 'Unknown mode "sepia". This project declares: light, dark.'],
    ['brand', undefined, 'Unknown token layer "brand". This project declares: primitive, semantic, component.'],
  ])('refuses the layer %s in the mode %s', async (layer, mode, refusal) => {
    await lay({ 'corvalen.yml': MODES });
    await expect(writeTokenLayer(root, layer, {}, mode)).rejects.toThrow(refusal);
  });

  it('refuses what would write in the wrong place', async () => {
    await expect(writeTokenLayer(root, 'semantic', {}, 'dark')).rejects.toThrow(
      'This project declares no modes; "dark" cannot be written.',
    );
    await expect(writeTokenLayer(root, 'semantic', null as never)).rejects.toThrow('No token document was given');

    await lay({ 'corvalen.yml': 'tokens: { modes: { contexts: [light, dark], file: "{layer}.tokens.json" } }' });
    await expect(writeTokenLayer(root, 'semantic', {}, 'dark')).rejects.toThrow('no file of their own');

    await lay({ 'corvalen.yml': 'tokens: {', 'tokens/default/semantic.tokens.json': RED });
    await expect(writeTokenLayer(root, 'semantic', {})).rejects.toThrow(join(root, 'corvalen.yml'));
    expect(await json('tokens/default/semantic.tokens.json')).toEqual(RED);
  });

  it('carries new and removed groups of components to the other brands', async () => {
    await lay({
      'tokens/brands.json': { active: 'a', brands: ['a', 'b', 'broken', 'none'] },
      'tokens/a/component.tokens.json': { button: { a: 1 }, old: {} },
      'tokens/b/component.tokens.json': { button: { b: 1 }, old: {}, own: {} },
      'tokens/broken/component.tokens.json': '{',
    });
    await writeTokenLayer(root, 'component', { button: { a: 2 }, badge: { x: 1 } });
    expect(await json('tokens/a/component.tokens.json')).toEqual({ button: { a: 2 }, badge: { x: 1 } });
    expect(await json('tokens/b/component.tokens.json')).toEqual({ button: { b: 1 }, own: {}, badge: { x: 1 } });
    expect(await text('tokens/broken/component.tokens.json')).toBe('{');
    await expect(text('tokens/none/component.tokens.json')).rejects.toThrow('ENOENT');
  });
});
