/*
 * Runs copyProject on real folders: one project holds a React library, and a second, empty one is
 * the workspace that receives the copy. The first test fills the library with links of several
 * kinds and then writes into the copy to see that the project stays as it was. The second takes
 * the installed packages away and expects an error.
 */
import { rm, symlink, writeFile } from 'node:fs/promises';
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { freshProject, type Project } from '../../../e2e/harness/project.ts';
import { heedLinksOf } from '../../files/outward-links.ts';
import { getPlatformContext } from '../../layout/platform-context.ts';
import { resolveTokenLayout } from '../../layout/token-layout.ts';
import { copyProject } from './project-copy.ts';

const LIBRARY = 'platforms/react/ds-lib';

let project: Project;
let workspace: Project;
beforeEach(async () => {
  workspace = await freshProject();
  project = await freshProject({
    'shared/Card.tsx': 'ours',
    [`${LIBRARY}/package.json`]: {},
    [`${LIBRARY}/dist/index.js`]: '',
    [`${LIBRARY}/src/dist/kept.ts`]: '',
    [`${LIBRARY}/node_modules/vite/package.json`]: {},
    'node_modules/further-up/package.json': {},
  });
});

/**
 * The platform and the layout are read at the time of the call, so a test can change the project
 * first.
 */
const copy = async () =>
  copyProject({
    workspace: workspace.root,
    platform: await getPlatformContext(project.root, 'react'),
    layout: resolveTokenLayout(project.root),
    brands: ['default'],
  });

test('what is written into the copy never reaches the project, not even through a link', async () => {
  // The system stores the target as given, and a relative one counts from the folder of the link:
  // four steps up from src lead to the root of the project.
  const link = (target: string, path: string) => symlink(target, project.at(`${LIBRARY}/src/${path}`));
  await link('../../../../shared', 'shared');
  await link('Card.tsx', '.#Card.tsx');
  // Leads from src to the library that contains it, so following it would never end.
  await link('..', 'loop');
  // A copied folder may bring links to the user's other files, which would be published.
  await workspace.lay({ letter: 'mine' });
  await link(workspace.at('letter'), 'letter.ts');
  heedLinksOf(() => project.root);
  // The setting outlives the test, so it is taken back even when an expectation fails.
  onTestFinished(() => heedLinksOf(() => null));
  const { platform } = await copy();
  // The dist of the library is gone, but the one within src stays, as the filter compares whole
  // paths. Both broken or circular links and the letter are missing, while shared has become a
  // real folder.
  expect(await workspace.files(LIBRARY)).toEqual([
    'node_modules',
    'package.json',
    'src/dist/kept.ts',
    'src/shared/Card.tsx',
  ]);
  // Were shared still a link, this write would land in the project's own Card.tsx.
  await writeFile(`${platform.dsLibDir}/src/shared/Card.tsx`, 'theirs');
  expect(await project.text('shared/Card.tsx')).toBe('ours');
  expect(await workspace.text('node_modules/further-up/package.json')).toBe('{}');
});

test('without packages nothing can be built, and it says where to install them', async () => {
  // Packages are searched from the library upwards to the root, so both folders have to go.
  await rm(project.at('node_modules'), { recursive: true });
  await rm(project.at(`${LIBRARY}/node_modules`), { recursive: true });
  await expect(copy()).rejects.toThrow('Run "npm install" in platforms/react/ds-lib');
});
