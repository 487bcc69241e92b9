/*
 * Runs scriptsBehind on a small workspace on disk and compares the scripts it finds, in any order,
 * with those that a command line should lead to.
 */
import { readFile } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { freshProject } from '../../e2e/harness/project.ts';
import { scriptsBehind } from './package-scripts.ts';

/**
 * One line can lead far: format brings preformat and starts lint, which brings postlint and,
 * through the pattern, lint:css. Lines such as "a" start no script, so the search ends there.
 */
const SCRIPTS = {
  format: 'npm run lint -- --fix',
  preformat: 'a',
  postlint: 'b',
  lint: 'run-s lint:*',
  'lint:css': 'c',
  test: 'vitest',
  start: 'd',
  prepare: 'husky',
  other: 'e',
};

// The last case names two scripts but no script runner, so nothing is found.
test.each([
  ['src', 'npm run format', ['preformat', 'format', 'lint', 'postlint', 'lint:css']],
  ['src', 'npm test', ['test']],
  ['src', 'yarn lint:css', ['lint:css']],
  ['.', 'pnpm t && cd packages/ui && pnpm build', ['test', 'ui build']],
  ['.', 'npm --prefix packages/ui run build', ['ui build']],
  ['.', 'npm run build --workspaces', ['ui build']],
  ['packages/app', 'yarn workspace ui build', ['ui build']],
  ['.', 'npx nx run ui:build', ['ui build']],
  ['.', '"C:\\Program Files\\nodejs\\npm.cmd" run start', ['start']],
  ['.', 'npm restart', ['start']],
  ['.', 'npm ci', ['prepare']],
  ['.', 'node --run start', ['start']],
  ['.', 'eslint lint format', []],
])('in %s "%s" stands for its scripts', async (folder, line, names) => {
  const project = await freshProject({
    'package.json': { scripts: SCRIPTS, workspaces: ['packages/*'] },
    'packages/ui/package.json': { scripts: { build: 'x' } },
    'packages/app/package.json': {},
    'src/a.ts': '',
  });
  // A missing manifest has to read as empty text: from src, the search then goes on to the folder
  // above.
  const read = (file: string) => readFile(file, 'utf8').catch(() => '');
  const found = await scriptsBehind([{ line, cwd: project.at(folder) }], read);
  const named = found.map(({ name, cwd }) => (cwd === project.root ? name : `ui ${name}`));
  expect(named.toSorted()).toEqual(names.toSorted());
});
