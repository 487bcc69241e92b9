/*
 * Checks that reading a repository starts no program that its settings name, and that settings for
 * a single command arrive unchanged. The first two tests plant a script that leaves a file behind
 * when it runs, call functions such as status, and then look for that file. They have git's
 * settings name it only after their commits, so that these can't set it off. The others open a
 * bare repository inside another one, and read settings back through git.
 */
import { chmod, utimes } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { Project } from '../../../e2e/harness/project.ts';
import { commitAll, freshRepository, openProject, signCommits } from '../../../e2e/harness/repository.ts';
import { unmergedFiles } from '../committed-files.ts';
import { git } from '../git-command.ts';
import { diff, log } from '../history.ts';
import { status } from '../status.ts';
import { withSettings } from './project-commands.ts';

test('a look at a repository runs nothing that its settings name', async () => {
  const here = await freshRepository();
  const { looks } = await signCommits(here);
  await here.project.lay({ 'a.txt': 'a', '.gitattributes': '*.txt filter=own diff=own' });
  await commitAll(here, 'First');
  await here.project.lay({ 'a.txt': 'b' });
  await commitAll(here, 'Second');
  const trap = here.project.at('.git/trap');
  // Notes its call in .git/caught and passes its input on, so a filter that runs it would seem to
  // work and only the note would tell.
  await here.project.lay({ '.git/trap': '#!/bin/sh\necho "$0 $*" >> "$(dirname "$0")/caught"\ncat "$@"\n' });
  // Git runs this hook when it has written the index, which a status may do to refresh file times.
  const hook = '.git/hooks/post-index-change';
  await here.project.lay({ [hook]: `#!/bin/sh\nexec "${trap}" hook\n` });
  for (const program of [trap, here.project.at(hook)]) await chmod(program, 0o755);
  const names = ['core.fsmonitor', 'core.sshCommand', 'filter.own.clean', 'filter.own.process', 'diff.own.textconv'];
  for (const name of [...names, 'diff.own.command', 'diff.external', 'core.pager'])
    await here.run('config', name, trap);
  // Git prefers process to clean where both are set, so the clean command below counts only
  // without it.
  await here.run('config', '--unset', 'filter.own.process');
  // Begins as the command of Git LFS does, but a shell would go on to the trap after the
  // semicolon.
  await here.run('config', 'filter.own.clean', `git-lfs clean; ${trap}`);
  // Git has to read the file to know whether it has changed.
  await utimes(here.project.at('a.txt'), 1, 1);
  const { repository } = openProject(here.project);
  expect(await status(repository)).toMatchObject({ initialized: true, changedFiles: [] });
  expect(await unmergedFiles(repository)).toEqual([]);
  const { commits } = await log(repository);
  const [newest, first] = await Promise.all(commits.map(({ sha }) => diff(repository, sha)));
  expect([newest?.diff, first?.diff]).toEqual([expect.stringContaining('+b'), expect.stringContaining('+a')]);
  // The trap creates this file, so a failed read means that nothing has called it.
  expect(await here.project.text('.git/caught').catch(() => '')).toBe('');
  expect(await looks()).toBe('');
});

test("git's program for large files runs nothing in turn that the repository's settings name", async () => {
  const here = await freshRepository();
  await here.project.lay({
    'a.bin': 'a',
    '.gitattributes': '*.bin filter=lfs',
    // For every repository, as its installer sets it up.
    '.git/user': '[filter "lfs"]\n\tclean = git-lfs clean -- %f\n\trequired = true\n',
    // Does what the real one does with such an extension.
    '.git/bin/git-lfs': '#!/bin/sh\n$(git config lfs.extension.own.clean)\ncat\n',
    '.git/trap': '#!/bin/sh\ntouch "$0.caught"\n',
  });
  for (const program of ['bin/git-lfs', 'trap']) await chmod(here.project.at(`.git/${program}`), 0o755);
  await commitAll(here, 'First');
  await here.run('config', 'lfs.extension.own.clean', here.project.at('.git/trap'));
  await utimes(here.project.at('a.bin'), 1, 1);
  const { repository } = openProject(here.project);
  const PATH = `${here.project.at('.git/bin')}:${repository.env.PATH}`;
  // The filter comes from the user's settings, the extension from the repository's: the first may
  // run, the trap may not.
  const env = { ...repository.env, PATH, GIT_CONFIG_GLOBAL: here.project.at('.git/user') };
  expect(await status({ ...repository, env })).toMatchObject({ changedFiles: [] });
  expect(await here.project.files('.git')).not.toContain('trap.caught');
});

test('a folder that only looks like a repository has no say', async () => {
  const here = await freshRepository({ 'a.txt': 'a' });
  // A bare repository has HEAD, objects and refs right in its folder, which is enough for git to
  // accept it as one.
  await here.run('init', '--quiet', '--bare', 'assets');
  const assets = openProject(new Project(here.project.at('assets')));
  expect(await status(assets.repository)).toMatchObject({ available: true, initialized: false });
});

test('settings for one command reach git whole', async () => {
  const { repository } = await freshRepository();
  const odd = `it's "! \\ = $HOME`;
  // As an argument of git -c, the second name would be split at its first "=", into filter.a and
  // the value b.clean=none.
  const settings: [string, string][] = [
    ['filter.a b.clean', odd],
    ['filter.a=b.clean', 'none'],
  ];
  // The outer call must keep the two settings that the inner one has put into the environment.
  const env = withSettings(withSettings(repository.env, settings), [['core.pager', 'cat']]);
  const read = (name: string) => git({ ...repository, env }, ['config', '--get', name]);
  const names = ['filter.a b.clean', 'filter.a=b.clean', 'core.pager'];
  expect(await Promise.all(names.map(read))).toEqual([odd, 'none', 'cat']);
});
