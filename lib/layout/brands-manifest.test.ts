import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { getActiveBrandDir, readBrandsManifest, sharedLayerPath, updateBrandsManifest } from './brands-manifest.ts';
import { resolveProjectPaths } from './project-paths.ts';

let root: string;

beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'corvalen-brands-'));
});

afterEach(() => rmSync(root, { recursive: true }));

function store(text: string): string {
  const path = join(root, 'tokens', 'brands.json');
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, text);
  return path;
}

const read = () => {
  const { brandsJsonPath, tokenLayout } = resolveProjectPaths(root);
  return readBrandsManifest(brandsJsonPath, tokenLayout);
};

test('a missing manifest is created with the brands that the project fixes', async () => {
  writeFileSync(join(root, 'corvalen.yml'), 'tokens: {dir: design, brands: [globex, acme]}');
  const expected = { active: 'globex', brands: ['globex', 'acme'] };
  expect(await read()).toEqual(expected);
  expect(readFileSync(join(root, '.corvalen', 'brands.json'), 'utf8')).toBe(`${JSON.stringify(expected, null, 2)}\n`);
  expect(await getActiveBrandDir(root)).toBe(join(root, 'design', 'globex'));
  expect(sharedLayerPath(resolveProjectPaths(root).tokenLayout)).toBe(
    join(root, 'design', 'globex', 'primitive.tokens.json'),
  );
});

test('nothing is created while the configuration that places it is broken', async () => {
  writeFileSync(join(root, 'corvalen.yml'), 'tokens: {');
  expect(await read()).toEqual({ active: 'default', brands: ['default'] });
  expect(existsSync(join(root, 'tokens'))).toBe(false);
});

test.each([
  ['{"active": "b", "brands": ["a", "b"]}', { active: 'b', brands: ['a', 'b'] }],
  ['{"active": "old", "brands": ["a", "b"]}', { active: 'a', brands: ['a', 'b'] }],
  ['{"active": 5, "brands": [1, "a", "default"]}', { active: 'default', brands: ['a', 'default'] }],
  ['{"active": "a", "brands": []}', { active: 'default', brands: ['default'] }],
  ['[]', { active: 'default', brands: ['default'] }],
])('the manifest %s reads as %j and stays as it is', async (text, expected) => {
  const path = store(text);
  expect(await read()).toEqual(expected);
  expect(readFileSync(path, 'utf8')).toBe(text);
});

test('a manifest that is no JSON is neither read nor replaced', async () => {
  const path = store('{"active": "a",}');
  const sentence = `${path} is not valid JSON. Fix or delete it to let Corvalen recreate it.`;
  await expect(read()).rejects.toThrow(sentence);
  await expect(updateBrandsManifest(path, undefined, (manifest) => manifest)).rejects.toThrow(sentence);
  expect(readFileSync(path, 'utf8')).toBe('{"active": "a",}');
});
