/*
 * Holds the ignore rules against git itself. One unit is filled with awkward names and nested
 * .gitignore files, then the paths that git lists are compared with the keys that the opened
 * library reads for Button.
 */
import { expect, test } from 'vitest';
import { freshRepository } from '../../e2e/harness/repository.ts';
import { openCopy } from '../sync/copy.ts';
import { openLibrary } from './library.ts';

const BUTTON = 'platforms/react/ds-lib/src/components/Button';

test('what belongs to a unit is what git would add', async () => {
  const paths = [
    'Button.tsx',
    'keep.log',
    'drop.log',
    'a b.txt',
    'CASE.TXT',
    'case.txt',
    'icons/add.ts',
    'icons/drop.ts',
    'icons/deep/drop.ts',
    'icons/deep/keep.ts',
    'generated/one.ts',
    'generated/.gitignore',
    'data/one.json',
    'data/deep/two.json',
    'data/deep/keep.json',
    '#hash',
    'trailing ',
    'file[1].ts',
  ];
  const rules = {
    '.gitignore': `*.log\n/Button.tsx\n${BUTTON}/generated/\ncase.txt\n\\#hash\n`,
    'platforms/react/.gitignore': 'ds-lib/**/deep/drop.ts\n!drop.log\n*.log\n',
    [`${BUTTON}/.gitignore`]:
      '!keep.log\ndata/**\n!data/deep/\n!data/deep/keep.json\nfile[1].ts\n/drop.ts\n*\\ b.txt\n',
  };
  const { project, run } = await freshRepository({
    'platforms/platforms.json': { active: 'react', platforms: ['react'] },
    ...Object.fromEntries(paths.map((path) => [`${BUTTON}/${path}`, ''])),
    ...rules,
  });
  // Tracked and untracked files together, less the ignored ones. With -z git quotes no names, so
  // "trailing " and "#hash" arrive as they are.
  const listed = await run('ls-files', '-z', '--cached', '--others', '--exclude-standard', BUTTON);
  const added = listed.split('\0').filter(Boolean);
  const { files } = await openLibrary(await openCopy(project.root), 'react');
  expect(Object.keys(files.read('Button'))).toEqual(added.map((path) => path.slice(BUTTON.length + 1)).sort());
  // Two empty lists would be equal as well, so this makes sure that the comparison had something
  // to compare.
  expect(added.length).toBeGreaterThan(6);
});
