/*
 * Lays small projects on disk and compares the names of the flags that the check sets to true.
 * Folders and `corvalen.yml` decide these together: `tokens` counts only where the configuration
 * doesn't name another folder.
 */
import { expect, it } from 'vitest';
import { freshProject } from '../../e2e/harness/project.ts';
import { validateProjectDirectory } from './project-directory.ts';

/**
 * Keeps the order of the fields in the returned object, so the expected lists must follow it:
 * `valid` before `exists`.
 */
const found = async (directory: string) =>
  Object.entries(await validateProjectDirectory(directory))
    .filter(([, value]) => value === true)
    .map(([name]) => name);

it.each([
  ['an empty folder', [], null, ['exists']],
  ['specs alone', ['specs'], null, ['valid', 'exists', 'hasSpecs']],
  ['tokens without a manifest', ['tokens'], null, ['valid', 'exists', 'hasTokens']],
  [
    'tokens that the configuration names',
    ['design', 'platforms'],
    'tokens: { dir: design }',
    ['valid', 'exists', 'hasTokens', 'hasPlatforms', 'hasBrandsJson', 'tokensConfigured'],
  ],
  ['a configuration that names a missing folder', ['tokens'], 'tokens: { dir: design }', ['exists', 'hasBrandsJson']],
  ['a configuration that cannot be read', ['tokens'], 'tokens: [', ['valid', 'exists', 'hasTokens', 'hasBrandsJson']],
])('recognises %s', async (_, folders, config, expected) => {
  // A `null` configuration spreads to nothing, so no `corvalen.yml` is written.
  const { root } = await freshProject({
    ...Object.fromEntries(folders.map((folder) => [`${folder}/.keep`, ''])),
    ...(config && { 'corvalen.yml': config }),
  });
  expect(await found(root)).toEqual(expected);
});

it('takes neither a missing folder nor a file for one', async () => {
  const project = await freshProject({ 'notes.txt': '' });
  expect([await found(project.at('notes.txt')), await found(project.at('gone'))]).toEqual([[], []]);
});

it('reads nothing of a folder that gives no answer', async () => {
  // With `specs` there the folder would be valid, so only the `null` answer can make it count as
  // missing.
  const { root } = await freshProject({ 'specs/.keep': '' });
  expect(await validateProjectDirectory(root, Promise.resolve(null))).toMatchObject({ valid: false, exists: false });
});
