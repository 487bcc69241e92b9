/*
 * Checks which brands a project has in effect and what reading or changing them does to the
 * manifest on disk. Each test lays a manifest, a `corvalen.yml` or both in a new project, then
 * compares the answer with the stored file. The two may differ: a read corrects its answer, not an
 * existing file.
 */
import { existsSync } from 'node:fs';
import { beforeEach, expect, test } from 'vitest';
import { freshProject, type Project } from '../../e2e/harness/project.ts';
import { openActiveBrand, readBrandsManifest, updateBrandsManifest } from './brands-manifest.ts';
import { resolveTokenLayout } from './token-layout.ts';
import { brandDirPath, tokenFilePath } from './token-paths.ts';

/**
 * The place while the configuration names no other token folder; with `dir: design` the first test
 * finds the manifest under .corvalen.
 */
const MANIFEST = 'tokens/brands.json';

let project: Project;

beforeEach(async () => {
  project = await freshProject();
});

/**
 * Resolves the layout at each call, because the tests lay `corvalen.yml` only after the project
 * was made.
 */
const read = () => readBrandsManifest(resolveTokenLayout(project.root));

test('a missing manifest is created with the brands that the project fixes', async () => {
  await project.lay({ 'corvalen.yml': 'tokens: {dir: design, brands: [globex, acme]}' });
  const expected = { active: 'globex', brands: ['globex', 'acme'] };
  expect(await read()).toEqual(expected);
  expect(await project.text('.corvalen/brands.json')).toBe(
    '{\n  "active": "globex",\n  "brands": ["globex", "acme"]\n}\n',
  );
  const { brand, layout } = await openActiveBrand(project.root);
  expect(brandDirPath(layout, brand)).toBe(project.at('design/globex'));
  // The layout was opened for globex, so even a question about acme leads to globex's file.
  expect(tokenFilePath(layout, 'acme', 'primitive')).toBe(project.at('design/globex/primitive.tokens.json'));
});

test('nothing is created while the configuration that places it is broken', async () => {
  await project.lay({ 'corvalen.yml': 'tokens: {' });
  expect(await read()).toEqual({ active: 'default', brands: ['default'] });
  expect(existsSync(project.at('tokens'))).toBe(false);
});

// An active brand that isn't listed gives way to `default` if that is listed, otherwise to the
// first one: `old` with a and b becomes a. Names that are no text are left out, and an empty list
// counts as `default` alone.
test.each([
  ['{"active": "b", "brands": ["a", "b"]}', { active: 'b', brands: ['a', 'b'] }],
  ['{"active": "old", "brands": ["a", "b"]}', { active: 'a', brands: ['a', 'b'] }],
  ['{"active": 5, "brands": [1, "a", "default"]}', { active: 'default', brands: ['a', 'default'] }],
  ['{"active": "a", "brands": []}', { active: 'default', brands: ['default'] }],
  ['[]', { active: 'default', brands: ['default'] }],
])('the manifest %s reads as %j and stays as it is', async (text, expected) => {
  await project.lay({ [MANIFEST]: text });
  expect(await read()).toEqual(expected);
  expect(await project.text(MANIFEST)).toBe(text);
});

test('a change of the active brand leaves the rest of the manifest', async () => {
  await project.lay({
    'corvalen.yml': 'tokens: { brands: [x, y] }',
    [MANIFEST]: { active: 'a', brands: ['a', 'b'], note: 'ours' },
  });
  // The callback sees x and y, the brands that the project fixes, so y can be chosen although the
  // file lists a and b. That list stays stored.
  await updateBrandsManifest(resolveTokenLayout(project.root), (manifest) => ({ ...manifest, active: 'y' }));
  expect(await project.json(MANIFEST)).toEqual({ active: 'y', brands: ['a', 'b'], note: 'ours' });
  expect(await read()).toEqual({ active: 'y', brands: ['x', 'y'] });
});

test('a manifest that is no JSON is neither read nor replaced', async () => {
  await project.lay({ [MANIFEST]: '{"active": "a",}' });
  const path = project.at(MANIFEST);
  const sentence = `${path} is not valid JSON. Fix or delete it to let Corvalen recreate it.`;
  await expect(read()).rejects.toThrow(sentence);
  // Even a change that alters nothing must fail here, or the write would replace text that
  // somebody can still repair.
  await expect(updateBrandsManifest(resolveTokenLayout(project.root), (manifest) => manifest)).rejects.toThrow(
    sentence,
  );
  expect(await project.text(MANIFEST)).toBe('{"active": "a",}');
});
