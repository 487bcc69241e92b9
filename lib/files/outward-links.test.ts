/*
 * Takes one project through writes, removals and sends by way of links, and checks which link
 * stops each. The steps share one folder tree and build on each other: a `.git` folder made midway
 * widens the boundary for writing, and files written earlier are removed or sent later.
 */
import { mkdir, readFile, symlink } from 'node:fs/promises';
import { afterEach, expect, test } from 'vitest';
import { freshHome } from '../../e2e/harness/project.ts';
import { writeFileAtomic } from './atomic-file.ts';
import { rm } from './held-files.ts';
import { heedLinksOf, requireOwn } from './outward-links.ts';

afterEach(() => heedLinksOf(() => null));

test('nothing is written, removed or sent through a link that leads out, and the link is named', async () => {
  const home = await freshHome({
    '.profile': 'mine',
    'beside/2020-01-01/kept': 'mine',
    'work/packages/ui/kept': 'of the repository',
    'work/app/own/kept': 'own',
  });
  const project = home.at('work/app');
  const links = {
    'variables.css': '../../.profile',
    'later.css': '../../.bash_login',
    beside: '../../beside',
    ui: '../packages/ui',
    near: 'own',
    node_modules: '../../beside',
  };
  // Targets are relative to `work/app`, so `../../` is the home folder. `.bash_login` isn't there,
  // which covers a link to nothing yet.
  for (const [name, target] of Object.entries(links)) await symlink(target, home.at(`work/app/${name}`));
  heedLinksOf(() => project);
  // Shortens a refusal to link and boundary, as in `ui of project`; any other error comes back
  // itself and fails the comparison.
  const tried = async (doing: () => unknown) => {
    try {
      await doing();
      return 'done';
    } catch (error) {
      return (
        /^(\S+) is a link that leads out of the (\w+)/
          .exec((error as Error).message)
          ?.slice(1)
          .join(' of ') ?? error
      );
    }
  };
  const write = (name: string) => tried(() => writeFileAtomic(`${project}/${name}`, 'new'));
  const remove = (name: string) => tried(() => rm(`${project}/${name}`, { recursive: true }));
  const send = (name: string) => tried(() => requireOwn(project, `${project}/${name}`));

  expect(await Promise.all(['ui/new', 'variables.css', 'later.css', 'beside/new/file'].map(write))).toEqual([
    'ui of project',
    'variables.css of project',
    'later.css of project',
    'beside of project',
  ]);
  // Makes `work` the repository: `ui` now ends inside it, while `beside` still leads out.
  await mkdir(home.at('work/.git'));
  expect(await Promise.all(['ui/new', 'near/new', 'node_modules/new', 'beside/new'].map(write))).toEqual([
    'done',
    'done',
    'done',
    'beside of repository',
  ]);
  // A folder's removal is held to the project even within a repository. For `variables.css` only
  // the way to the link is checked, so the link may go.
  expect(await Promise.all(['beside/2020-01-01', 'ui/kept', 'near/kept', 'variables.css'].map(remove))).toEqual([
    'beside of project',
    'ui of project',
    'done',
    'done',
  ]);
  // A stylesheet that the next token build is to write, say.
  const removeFile = (name: string) => tried(() => rm(`${project}/${name}`, { force: true }));
  expect(await Promise.all(['ui/new', 'beside/2020-01-01/kept'].map(removeFile))).toEqual([
    'done',
    'beside of repository',
  ]);
  expect(await Promise.all(['beside/2020-01-01/kept', 'ui', 'near/new'].map(send))).toEqual([
    'beside of project',
    'ui of project',
    'done',
  ]);
  expect([await readFile(home.at('.profile'), 'utf8'), await home.text('beside/2020-01-01/kept')]).toEqual([
    'mine',
    'mine',
  ]);
});
