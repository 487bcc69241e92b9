import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Repository } from '../git-command.ts';
import { gitFolder } from './head-file.ts';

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
export function unfinishedWork(repository: Repository): string | null {
  const work = workUnderWay(repository);
  return work && stillUnderWay(work);
}

/** Why nothing can be committed now, or null. A commit finishes all else, but belongs to no branch while one is rebased. */
export function unfinishedRebase(repository: Repository): string | null {
  return workUnderWay(repository) === 'rebase' ? stillUnderWay('rebase') : null;
}

/** The branch that is being rebased, or null. Meanwhile git has a single commit open, as without a branch. */
export function rebasedBranch({ folder }: Repository): string | null {
  const own = gitFolder(folder);
  const places = own === null ? [] : ['rebase-merge', 'rebase-apply'].map((name) => join(own, name, 'head-name'));
  const noted = places.find((path) => existsSync(path));
  return (noted && /^refs\/heads\/(.+)/.exec(readFileSync(noted, 'utf8'))?.[1]) ?? null;
}

function workUnderWay({ folder }: Repository): string | null {
  const own = gitFolder(folder);
  return (own && Object.entries(TRACES).find(([name]) => existsSync(join(own, name)))?.[1]) ?? null;
}

const stillUnderWay = (work: string) =>
  `A ${work} is still under way in this repository. Finish or abort it where it was started, then try again.`;
