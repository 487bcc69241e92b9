/** The last commit, and how it is taken back where it also holds what others have sent past git. */
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { inTemporaryFolder } from '../files/folders.ts';
import { git, gitFields, type Repository, tipOf } from './git-command.ts';
import { commitTree } from './repository/loose-commit.ts';
import { withPathList } from './repository/many-paths.ts';
import { projectPrefix } from './repository/staging.ts';

/** What stays of the last commit when it is taken back. All paths are in the project. */
export interface StayingWork {
  /** What designers call it. */
  names: string[];
  /** The files that stay as they are committed. */
  files: string[];
  /** What becomes of files of which only a part stays. */
  texts: ReadonlyMap<string, string>;
  /** Files that follow from the others, and who builds them. */
  built: { files: string[]; build: () => Promise<void> } | null;
}

/** The project's files in which the last commit differs from the one before, with whether either has them. */
export async function lastChanges(repository: Repository): Promise<Map<string, { was: boolean; is: boolean }>> {
  const list = ['diff', '--name-status', '--no-renames', '--relative', '-z', 'HEAD^', 'HEAD', '--'];
  const fields = await gitFields(repository, list);
  const changes = new Map<string, { was: boolean; is: boolean }>();
  for (let index = 0; index < fields.length; index += 2) {
    changes.set(fields[index + 1] as string, { was: fields[index] !== 'A', is: fields[index] !== 'D' });
  }
  return changes;
}

/** The project's files in the last commit. */
export const lastFiles = (repository: Repository): Promise<string[]> =>
  gitFields(repository, ['ls-tree', '-r', '--name-only', '-z', 'HEAD']);

/**
 * Makes a commit that takes back the last one, but for what stays. It is on no branch yet. Null where everything stays.
 */
export async function undoneBut(repository: Repository, staying: StayingWork): Promise<string | null> {
  const tree = await treeBut(repository, staying);
  if (tree === (await tipOf(repository, 'HEAD^{tree}'))) return null;
  const [sha, subject] = (await git(repository, ['log', '-1', '--format=%H%n%s'])).split('\n');
  const cause = `This reverts commit ${sha}, but for what the team had sent.`;
  return commitTree(repository, tree, ['HEAD'], `Revert "${subject}"`, cause);
}

function treeBut(repository: Repository, staying: StayingWork): Promise<string> {
  return inTemporaryFolder('corvalen-git-', async (folder) => {
    const apart = { ...repository, env: { ...repository.env, GIT_INDEX_FILE: join(folder, 'index') } };
    await git(apart, ['read-tree', 'HEAD^']);
    const whole = [...staying.files, ...(staying.built?.files ?? [])];
    if (whole.length > 0) {
      await withPathList(whole, (list) =>
        git(apart, ['--literal-pathspecs', 'restore', '--source=HEAD', '--staged', ...list]),
      );
    }
    const prefix = await projectPrefix(repository);
    for (const [path, text] of staying.texts) {
      const file = join(folder, 'text');
      await writeFile(file, text);
      const name = await git(repository, ['hash-object', '-w', `--path=${prefix}${path}`, '--', file]);
      const [mode = '100644'] = (await git(repository, ['ls-tree', 'HEAD', '--', path])).split(' ');
      await git(apart, ['update-index', '--add', '--cacheinfo', `${mode},${name},${prefix}${path}`]);
    }
    return git(apart, ['write-tree']);
  });
}

/** Has the files that follow from others built anew, and takes them into the last commit, which nobody else has yet. */
export async function buildIntoLast(repository: Repository, { files, build }: NonNullable<StayingWork['built']>) {
  await build();
  const changed = await gitFields(repository, ['diff', '--name-only', '--relative', '-z', 'HEAD', '--', ...files]);
  if (changed.length === 0) return;
  await withPathList(changed, (list) =>
    git(repository, ['--literal-pathspecs', 'commit', '--amend', '--no-edit', '--no-verify', '--only', ...list]),
  );
}
