/*
 * Lays one file of many kinds into a project that is a subfolder of a git repository, and checks
 * which of them `unsharedFiles` names. The answer goes from null without git, through a list of
 * paths relative to the project, to an empty list once all is committed.
 */
import { rename } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { freshProject, Project } from '../../e2e/harness/project.ts';
import { commitAll, openProject, putUnderGit } from '../../e2e/harness/repository.ts';
import { unsharedFiles } from './unshared-files.ts';

test('names the changed files that no sync carries, each once', async () => {
  const outer = await freshProject();
  const design = { 'design/platforms/platforms.json': { active: 'react', platforms: ['react'] } };
  await outer.lay({ ...design, 'design/scripts/old.ts': 'a script that moves\n'.repeat(5), 'app.ts': '' });
  const project = openProject(new Project(outer.at('design')));
  const { root } = project.project;
  // Null says that there is no repository to ask, unlike the empty list at the end.
  expect(await unsharedFiles(root)).toBe(null);
  await putUnderGit(outer);

  // Staged below as a move, of which only the new name may appear. The space and the umlaut matter
  // because git quotes such names in its usual output.
  await rename(outer.at('design/scripts/old.ts'), outer.at('design/scripts/new ü.ts'));
  await project.run('add', '--all');
  // `app.ts` lies outside the project and must not be named, while `..notes` lies inside it,
  // though its name begins like a path that leads out.
  await outer.lay({
    'app.ts': 'somebody else’s',
    'design/..notes': '',
    'design/build.mjs': '',
    'design/corvalen.yml': 'tokens: { builtCss: [dist/tokens.css] }\n',
    'design/system-guidance.yaml': 'intent: Calm\n',
    'design/AGENTS.md': '',
    'design/.corvalen/sync.json': '{}',
    'design/dist/tokens.css': '',
    'design/specs/button.spec.yaml': '',
    'design/platforms/react/ds-lib/src/theme.css': '',
    'design/tokens/brands.json': { active: 'default', brands: ['default'] },
    'design/tokens/default/primitive.tokens.json': {},
    'design/tokens/default/fonts.json': {},
    'design/tokens/default/fonts/Inter.woff2': '',
    'design/tokens/default/fonts/LICENSE.txt': '',
  });
  expect(await unsharedFiles(root)).toEqual([
    '..notes',
    'build.mjs',
    'scripts/new ü.ts',
    'tokens/default/fonts/LICENSE.txt',
  ]);
  await commitAll(project, 'All');
  expect(await unsharedFiles(root)).toEqual([]);
});
