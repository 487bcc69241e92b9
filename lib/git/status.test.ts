import { join } from 'node:path';
import { expect, test } from 'vitest';
import { DEFAULT_GIT_STATE } from '../../common/project/git.ts';
import { freshHome, freshProject, Project } from '../../e2e/harness/project.ts';
import {
  commitAll,
  freshRepository,
  openProject,
  type TestRepository,
  withRemote,
} from '../../e2e/harness/repository.ts';
import { init } from './commits.ts';
import { openRepository } from './git-command.ts';
import { push } from './push.ts';
import { parseRemoteUrl } from './repository/remotes.ts';
import { status } from './status.ts';

const told = async ({ repository }: Pick<TestRepository, 'repository'>) => {
  const { branch, changedFiles, defaultBranch, upstream, ahead, behind, initialized } = await status(repository);
  return { initialized, branch, changedFiles, defaultBranch, upstream, distance: `+${ahead} -${behind}` };
};

test('without git, and without a repository, there is nothing to tell', async () => {
  await freshHome();
  const { root } = await freshProject({ 'a.txt': '' });
  const repository = openRepository(root);
  expect(await status({ ...repository, env: { PATH: '/nowhere' } })).toEqual(DEFAULT_GIT_STATE);
  const version = expect.stringMatching(/^\d+\.\d+/);
  expect(await status(repository)).toEqual({ ...DEFAULT_GIT_STATE, available: true, version });
});

test('a repository without a commit has no branch yet', async () => {
  const here = await freshRepository();
  await here.project.lay({ 'tokens/a.json': '' });
  expect(await told(here)).toEqual({
    initialized: true,
    branch: '',
    changedFiles: ['tokens/'],
    defaultBranch: null,
    upstream: null,
    distance: '+0 -0',
  });
});

test('names come as they are, a renamed file by its new one', async () => {
  const here = await freshRepository({ 'old.json': '{ "a": 1 }', 'b.json': '' });
  await here.run('mv', 'old.json', 'größe 尺寸.json');
  await here.project.lay({ ' blank.json': '', 'b.json': '1', '"quoted" [x].json': '' });
  const { changedFiles } = await told(here);
  expect(changedFiles).toEqual(['b.json', 'größe 尺寸.json', ' blank.json', '"quoted" [x].json']);
});

test('a branch is compared with its upstream, or with all that remotes hold', async () => {
  const here = await freshRepository({ 'a.txt': '' });
  const remote = await withRemote(here);
  await here.run('commit', '--allow-empty', '-m', 'Theirs');
  await here.run('push');
  await here.run('reset', '--hard', 'HEAD^');
  await here.run('commit', '--allow-empty', '-m', 'Ours');
  expect(await told(here)).toMatchObject({ upstream: 'origin/main', distance: '+1 -1', defaultBranch: 'main' });
  expect((await status(here.repository)).remote).toMatchObject({ name: 'origin', url: remote.root, isGitHub: false });

  await here.run('checkout', '-b', 'component/card');
  // Git calls a branch "heads/…" where a tag bears its name.
  await here.run('tag', 'component/card');
  expect(await told(here)).toMatchObject({ branch: 'component/card', upstream: null, distance: '+1 -0' });
  expect(await push(here.repository)).toEqual({ ok: true });
  await here.run('update-ref', '-d', 'refs/remotes/origin/component/card');
  expect(await told(here), 'deleted on the remote').toMatchObject({ upstream: null, distance: '+1 -0' });
  await here.run('checkout', '--detach');
  expect(await told(here)).toMatchObject({ branch: 'HEAD', upstream: null });
});

test('a repository that only lives here may begin with a branch of any name', async () => {
  const here = await freshRepository({ 'a.txt': '' });
  await here.run('branch', '--move', 'trunk');
  expect(await told(here)).toMatchObject({ defaultBranch: null });
  await here.run('config', 'init.defaultBranch', 'trunk');
  expect(await told(here)).toMatchObject({ defaultBranch: 'trunk' });
});

test('a project below the top folder counts only its own files, in a further work tree too', async () => {
  const here = await freshRepository({ 'design/a.json': '', 'app/b.ts': '' });
  await here.run('worktree', 'add', '-b', 'side', 'elsewhere');
  await here.project.lay({ 'elsewhere/design/a.json': '1', 'elsewhere/app/b.ts': '1' });
  const below = openProject(new Project(join(here.project.root, 'elsewhere', 'design')));
  expect(await told(below)).toMatchObject({ branch: 'side', changedFiles: ['design/a.json'], defaultBranch: 'main' });
});

test('a project that the repository around it ignores can have one of its own', async () => {
  const here = await freshRepository({ '.gitignore': 'design/' });
  await here.project.lay({ 'design/a.json': '' });
  const design = openProject(new Project(here.project.at('design')));
  expect(await told(design)).toMatchObject({ initialized: false });
  expect(await init(design.repository)).toEqual({ ok: true });
  expect(await told(design)).toMatchObject({ initialized: true, branch: 'main', changedFiles: [] });
});

test('uncommitted work inside a submodule is none of the project', async () => {
  const icons = await freshRepository({ 'icon.svg': '' });
  const here = await freshRepository({ 'a.txt': '' });
  await here.run('submodule', 'add', '--quiet', icons.project.root, 'icons');
  await commitAll(here, 'Icons');
  await here.project.lay({ 'icons/icon.svg': '1' });
  expect(await told(here)).toMatchObject({ changedFiles: [] });
  await commitAll(openProject(new Project(here.project.at('icons'))), 'New icon');
  expect(await told(here)).toMatchObject({ changedFiles: ['icons'] });
});

const AT = '@';
test.each([
  [`git${AT}github.com:team/design.git`, 'github.com team design https://github.com/team/design true'],
  [
    `ssh://git${AT}git.example.org:7999/a/b/design.GIT`,
    'git.example.org b design https://git.example.org/b/design false',
  ],
  [
    'https://ada:secret@GitHub.example.org/team/design/',
    'github.example.org team design https://github.example.org/team/design true',
  ],
  ['github.com:design', 'github.com null design null true'],
  ['../design', ' null null null false'],
  ['', ' null null null false'],
])('the remote %s', (url, expected) => {
  const { host, owner, repo, webUrl, isGitHub } = parseRemoteUrl(url);
  expect([host, owner, repo, webUrl, isGitHub].join(' ').replace(/(?<= )(?= |$)/g, 'null')).toBe(expected);
});
