/*
 * Lays small projects on disk, each given as a map from path to content, and compares the main
 * file that storybookSettings finds with the one expected. The cases follow its order of
 * preference: folders named in package scripts, then the usual one, then a search through the
 * tree. A null stands for a project without settings.
 */
import { expect, test } from 'vitest';
import { freshProject } from '../../e2e/harness/project.ts';
import { storybookSettings } from './storybook-settings.ts';

/**
 * The search accepts a main file by its "stories" key, whereas a named or usual folder needs no
 * such content, so its file may be empty.
 */
const MAIN = 'export default { stories: ["../src/**/*.stories.tsx"] };';
const script = (line: string) => ({ scripts: { dev: 'vite', book: line } });

// In the last case "storybook" is the value of eslint's own -c, with no option after it, so no
// folder is named; the search then passes over storybook/main.ts, which has no "stories".
test.each<[string, Record<string, string | object>, string | null]>([
  ['usually', { '.storybook/main.mjs': '', 'src/main.ts': MAIN }, '.storybook/main.mjs'],
  [
    'named',
    { 'package.json': script('storybook dev -c config/sb -p 9'), 'config/sb/main.ts': '' },
    'config/sb/main.ts',
  ],
  [
    'named by an older program, beside the usual one',
    {
      'package.json': script('tsc && cross-env A=b start-storybook -p 9 --config-dir="./our book"'),
      'our book/main.js': '',
      '.storybook/main.js': '',
    },
    'our book/main.js',
  ],
  [
    'named by the script of that name before another one',
    {
      'package.json': { scripts: { a11y: 'storybook dev -c a', storybook: 'npx storybook dev -c b' } },
      'a/main.ts': '',
      'b/main.ts': '',
    },
    'b/main.ts',
  ],
  [
    'named, but gone',
    { 'package.json': script('storybook dev -c old'), '.storybook/main.ts': '' },
    '.storybook/main.ts',
  ],
  [
    "in a folder of another name, beside an application's own start",
    {
      'tools/storybook/main.js': MAIN,
      'src/main.ts': 'createApp()',
      'packages/b/package.json': {},
      'packages/b/sb/main.js': MAIN,
    },
    'tools/storybook/main.js',
  ],
  ['nowhere', { 'package.json': script('eslint -c storybook'), 'storybook/main.ts': '' }, null],
])('finds settings that lie %s', async (_, files, main) => {
  const project = await freshProject(files);
  const found = await storybookSettings(project.root);
  expect(found.main).toBe(main && project.at(main));
});
