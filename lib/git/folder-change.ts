/** What replaces the project's files by those of another commit, one thing at a time. */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { GitAnswer, GitRefusal } from '../../common/project/git.ts';
import { withGateClosed } from '../files/project-gate.ts';
import { createQueues } from '../files/queues.ts';
import { attempt, type Repository, refused, tipOf } from './git-command.ts';
import { writeJoined } from './own-writing.ts';
import { type ChangeNote, dropNote, keepNote, readNote } from './replacing/change-note.ts';
import { differingFiles } from './replacing/differing-files.ts';
import { settleChange } from './replacing/interrupted-change.ts';
import { otherSpellingIn } from './replacing/spellings.ts';
import { listNewestStash, newestStash, stashHalfChange } from './replacing/stash.ts';
import { movedSubmodules, updateSubmodules } from './replacing/submodules.ts';
import { requireFilters } from './repository/filters.ts';
import { mayHaveStash } from './repository/head-file.ts';
import { fromTop, readWorkTree } from './repository/work-tree.ts';

/** By the project's folder. Git works on one thing at a time; a second command would only find its lock. */
const queues = createQueues();

export function inGitTurn<Answer>({ folder }: Repository, work: () => Promise<Answer>): Promise<Answer> {
  return queues.take(folder, work);
}

/** For what replaces files: the studio's saves wait meanwhile. What comes from the network is fetched before. */
export function replacingFiles<Answer extends { ok: boolean }>(
  repository: Repository,
  work: () => Promise<Answer>,
): Promise<Answer | GitRefusal> {
  return inGitTurn(repository, async () => {
    // Whatever is saved from now on is made in the new files.
    let moved: string[] = [];
    const answer = await withGateClosed(repository.folder, async () => {
      moved = await movedSubmodules(repository);
      const obstacle = await settleChange(repository);
      if (obstacle) return refused(obstacle);
      const done = await work();
      await updateSubmodules(repository, moved, ['--no-fetch']);
      return done;
    });
    // Some may have to be fetched, for which nobody waits.
    await updateSubmodules(repository, moved);
    await writeJoined(repository);
    return answer;
  });
}

/**
 * Does what takes the files to `commits`, one after the other, or brings back the stash entry `returning`. After a failure
 * they are as they were, or the answer says that they aren't.
 */
export async function noted<Answer extends { ok: boolean }>(
  repository: Repository,
  { target, commits, returning }: { target: string; commits: string[]; returning?: string },
  work: () => Promise<Answer>,
): Promise<Answer | GitRefusal> {
  await keepNote(repository, await noteFor(repository, target, commits, returning));
  const answer = await attempt(work);
  if (answer.ok) {
    await dropNote(repository);
    return answer;
  }
  const left = await settleChange(repository, returning === undefined);
  return left ? { ...answer, ...refused(`${(answer as GitRefusal).error}\n${left}`) } : answer;
}

/** The projects whose stashed changes this process has looked through: only a power cut takes any off their list. */
const relisted = new Set<string>();

async function relistStash(repository: Repository): Promise<void> {
  relisted.add(repository.folder);
  if (!mayHaveStash(repository.folder)) return;
  await listNewestStash(repository).catch((error) => console.warn('[git] reading the list of stashed changes:', error));
}

/** Why the files aren't as they should be, for somebody who only looks. A change that is under way is none of it. */
export async function interruptedChange(repository: Repository): Promise<string | null> {
  if (queues.isTaken(repository.folder)) return null;
  if (!relisted.has(repository.folder)) await inGitTurn(repository, () => relistStash(repository));
  if (!(await readNote(repository))) return null;
  return inGitTurn(repository, () => settleInTurn(repository));
}

/** As `interruptedChange`, for whoever has the turn. */
export async function settleInTurn(repository: Repository): Promise<string | null> {
  return (await readNote(repository)) && withGateClosed(repository.folder, () => settleChange(repository));
}

/** Puts the files back whoever has changed them since: all changes wait in the stash afterwards. */
export function putFilesBack(repository: Repository): Promise<GitAnswer> {
  return attempt(() =>
    inGitTurn(repository, () =>
      withGateClosed(repository.folder, async () => {
        if ((await settleChange(repository)) !== null) {
          await stashHalfChange(repository);
          await dropNote(repository);
        }
        return { ok: true };
      }),
    ),
  );
}

async function noteFor(
  repository: Repository,
  target: string,
  names: string[],
  returning: string | undefined,
): Promise<ChangeNote> {
  const tips = await Promise.all(['HEAD', ...names].map((name) => tipOf(repository, `${name}^{commit}`)));
  // Git says itself what it can't find.
  const commits = tips.filter((tip) => tip !== '');
  const steps = commits.slice(1).map((to, index) => differingFiles(repository, commits[index] as string, to));
  const top = await fromTop(repository);
  const [stash, { changes }, ...theirs] = await Promise.all([
    newestStash(repository),
    readWorkTree(top, 'all'),
    ...steps,
  ]);
  const paths = theirs.flatMap((files) => [...files.keys()]);
  await requireFilters(top, paths);
  const changed = new Set(changes.map(({ path }) => path));
  const own = [...changed].filter((path) => returning !== undefined || theirs.some((files) => files.has(path)));
  const isTracked = (path: string) => theirs.some((files) => files.get(path)?.here);
  const trackedSpelling = otherSpellingIn(top.folder, paths.filter(isTracked));
  const created = paths.filter((path) => !changed.has(path) && !isTracked(path));
  const ignored = created.filter((path) => existsSync(join(top.folder, path)) && !trackedSpelling(path));
  return { target, commits, stash, own, ignored, ...(returning && { returning }) };
}
