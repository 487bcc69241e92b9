import { existsSync } from 'node:fs';
import { resolve } from 'node:path';
import { git, otherwise, type Repository } from '../git-command.ts';

/** What git keeps in its own folder meanwhile. A rebase may hold a cherry-pick, so it comes first. */
const TRACES = {
  'rebase-merge': 'rebase',
  'rebase-apply': 'rebase',
  MERGE_HEAD: 'merge',
  CHERRY_PICK_HEAD: 'cherry-pick',
  REVERT_HEAD: 'revert',
};

/**
 * Why the branch can't change now, or null. Git itself would go ahead and forget the merge or rebase that somebody has
 * begun, and with it how they settled its conflicts.
 */
export async function unfinishedWork(repository: Repository): Promise<string | null> {
  const names = Object.keys(TRACES);
  const asked = names.flatMap((name) => ['--git-path', name]);
  const paths = (await git(repository, ['rev-parse', ...asked]).catch(otherwise(''))).split('\n').filter(Boolean);
  const found = names.find((_, index) => paths[index] && existsSync(resolve(repository.folder, paths[index])));
  if (!found) return null;
  const work = TRACES[found as keyof typeof TRACES];
  return `A ${work} is still under way in this repository. Finish or abort it where it was started, then try again.`;
}
