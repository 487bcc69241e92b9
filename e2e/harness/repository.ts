import { chmod } from 'node:fs/promises';
import { delimiter } from 'node:path';
import { git, openRepository, type Repository } from '../../lib/git/git-command.ts';
import { freshHome, freshProject, type Project } from './project.ts';

export interface TestRepository {
  project: Project;
  /** What the service's functions take. */
  repository: Repository;
  /** Runs git in the project's folder. */
  run: (...args: string[]) => Promise<string>;
}

export const AUTHOR = '[user]\nname = Ada\nemail = ada@example.org\n';

/** A project under git, its files in a first commit on "main"; without files, a repository that has none yet. */
export async function freshRepository(
  files: Record<string, string | object> = {},
  config = AUTHOR,
): Promise<TestRepository> {
  await freshHome({ '.gitconfig': `${config}[init]\ndefaultBranch = main\n[protocol "file"]\nallow = always\n` });
  const opened = openProject(await freshProject(files));
  await opened.run('init', '--quiet');
  if (Object.keys(files).length > 0) await commitAll(opened, 'First');
  return opened;
}

export function openProject(project: Project): TestRepository {
  const repository = openRepository(project.root);
  return { project, repository, run: (...args) => git(repository, args) };
}

/** All files in a first commit on "main". The author is the repository's own: the application has another home folder. */
export async function putUnderGit(project: Project): Promise<TestRepository> {
  const opened = openProject(project);
  await opened.run('init', '--quiet', '--initial-branch=main');
  await opened.run('config', 'user.name', 'Ada');
  await opened.run('config', 'user.email', 'ada@example.org');
  await commitAll(opened, 'First');
  return opened;
}

export async function commitAll({ run }: TestRepository, message: string): Promise<void> {
  await run('add', '--all');
  await run('commit', '--quiet', '--message', message);
}

/** Signs all commits from here on. As most who do, the designer has git show the signatures; each look at one is noted. */
export async function signCommits({ project, run }: TestRepository): Promise<{ looks: () => Promise<string> }> {
  const signer = project.at('.git/signer');
  // Git fails where it can't write all that is to be signed.
  const sign = "cat > /dev/null; printf '\\n[GNUPG:] SIG_CREATED \\n' >&2; echo signed";
  const look = `echo "$*" >> "$0-looks"; echo 'Good signature' >&2`;
  await project.lay({ '.git/signer': `#!/bin/sh\ncase "$*" in *--verify*) ${look};; *) ${sign};; esac\n` });
  await chmod(signer, 0o755);
  await run('config', 'gpg.program', signer);
  for (const name of ['commit.gpgSign', 'log.showSignature']) await run('config', name, 'true');
  return { looks: () => project.text('.git/signer-looks').catch(() => '') };
}

/** Another copy of the repository, which both push to and pull from. Answers its folder. */
export async function withRemote({ run }: TestRepository): Promise<Project> {
  const remote = await freshProject();
  await run('init', '--quiet', '--bare', remote.root);
  await run('remote', 'add', 'origin', remote.root);
  await run('push', '--quiet', '--set-upstream', 'origin', 'main');
  await run('remote', 'set-head', 'origin', 'main');
  return remote;
}

/** A colleague's commit with other files is on the remote, and not here yet. */
export async function behindRemote(
  files: Record<string, string | object>,
  theirs: Record<string, string>,
  config = AUTHOR,
): Promise<TestRepository> {
  const here = await freshRepository(files, config);
  await withRemote(here);
  await here.project.lay(theirs);
  // Also what git ignores.
  await here.run('add', '--force', '--', ...Object.keys(theirs));
  await here.run('commit', '-m', 'Theirs');
  await here.run('push');
  await here.run('reset', '--hard', 'HEAD^');
  return here;
}

/** Git's own files stay small enough for it. */
export async function onSmallDisk({ repository }: TestRepository, work: () => Promise<unknown>): Promise<void> {
  const folder = await freshProject({
    git: `#!/bin/sh\ntrap '' XFSZ\nulimit -f 2\nPATH=\${PATH#*${delimiter}}\nexec git "$@"`,
  });
  await chmod(folder.at('git'), 0o755);
  const { PATH } = repository.env;
  repository.env.PATH = `${folder.root}${delimiter}${PATH}`;
  await work();
  repository.env.PATH = PATH;
}
