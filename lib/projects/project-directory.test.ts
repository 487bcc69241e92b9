import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { validateProjectDirectory } from './project-directory.ts';

let root: string;

beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'project-directory-'));
});
afterEach(() => rmSync(root, { recursive: true }));

const found = (directory = root) =>
  Object.entries(validateProjectDirectory(directory))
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
  ['a configuration that names a missing folder', ['tokens'], 'tokens: { dir: design }', ['exists']],
  ['a configuration that cannot be read', ['tokens'], 'tokens: [', ['valid', 'exists', 'hasTokens']],
])('recognises %s', (_, folders, config, expected) => {
  for (const folder of folders) mkdirSync(join(root, folder));
  if (config) writeFileSync(join(root, 'corvalen.yml'), config);
  expect(found()).toEqual(expected);
});

it('takes neither a missing folder nor a file for one', () => {
  const file = join(root, 'notes.txt');
  writeFileSync(file, '');
  expect([found(file), found(join(root, 'gone'))]).toEqual([[], []]);
});
