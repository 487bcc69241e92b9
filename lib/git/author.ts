import type { GitAnswer, GitAuthor } from '../../common/project/git.ts';
import { attempt, failureText, git, type Repository, refused, succeeds } from './git-command.ts';

/** For commits of this repository only: the designer may have another name elsewhere. */
export function setAuthor(repository: Repository, { name, email }: GitAuthor): Promise<GitAnswer> {
  return attempt(async () => {
    if (!name.trim() || !email.trim()) return refused('Git needs a name and an e-mail address.');
    await git(repository, ['config', '--local', 'user.name', name.trim()]);
    await git(repository, ['config', '--local', 'user.email', email.trim()]);
    return { ok: true };
  });
}

/** As `attempt`, for what makes a commit: says so when it failed for want of an author. */
export async function attemptCommit<Answer>(repository: Repository, work: () => Promise<Answer>) {
  try {
    return await work();
  } catch (failure) {
    const hasAuthor = await succeeds(git(repository, ['var', 'GIT_COMMITTER_IDENT']));
    return { ...refused(failureText(failure)), ...(!hasAuthor && { needsAuthor: true as const }) };
  }
}
