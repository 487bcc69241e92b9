import { existsSync } from 'node:fs';
import { beforeEach, expect, test } from 'vitest';
import { freshProject, type Project } from '../../e2e/harness/project.ts';
import { getActiveBrandDir, readBrandsManifest, sharedLayerPath, updateBrandsManifest } from './brands-manifest.ts';
import { resolveProjectPaths } from './project-paths.ts';

const MANIFEST = 'tokens/brands.json';

let project: Project;

beforeEach(async () => {
  project = await freshProject();
});

const read = () => {
  const { brandsJsonPath, tokenLayout } = resolveProjectPaths(project.root);
  return readBrandsManifest(brandsJsonPath, tokenLayout);
};

test('a missing manifest is created with the brands that the project fixes', async () => {
  await project.lay({ 'corvalen.yml': 'tokens: {dir: design, brands: [globex, acme]}' });
  const expected = { active: 'globex', brands: ['globex', 'acme'] };
  expect(await read()).toEqual(expected);
  expect(await project.text('.corvalen/brands.json')).toBe(
    '{\n  "active": "globex",\n  "brands": ["globex", "acme"]\n}\n',
  );
  expect(await getActiveBrandDir(project.root)).toBe(project.at('design/globex'));
  expect(sharedLayerPath(resolveProjectPaths(project.root).tokenLayout)).toBe(
    project.at('design/globex/primitive.tokens.json'),
  );
});

test('nothing is created while the configuration that places it is broken', async () => {
  await project.lay({ 'corvalen.yml': 'tokens: {' });
  expect(await read()).toEqual({ active: 'default', brands: ['default'] });
  expect(existsSync(project.at('tokens'))).toBe(false);
});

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
  const { tokenLayout } = resolveProjectPaths(project.root);
  await updateBrandsManifest(project.at(MANIFEST), tokenLayout, (manifest) => ({ ...manifest, active: 'y' }));
  expect(await project.json(MANIFEST)).toEqual({ active: 'y', brands: ['a', 'b'], note: 'ours' });
  expect(await read()).toEqual({ active: 'y', brands: ['x', 'y'] });
});

test('a manifest that is no JSON is neither read nor replaced', async () => {
  await project.lay({ [MANIFEST]: '{"active": "a",}' });
  const path = project.at(MANIFEST);
  const sentence = `${path} is not valid JSON. Fix or delete it to let Corvalen recreate it.`;
  await expect(read()).rejects.toThrow(sentence);
  await expect(updateBrandsManifest(path, undefined, (manifest) => manifest)).rejects.toThrow(sentence);
  expect(await project.text(MANIFEST)).toBe('{"active": "a",}');
});
