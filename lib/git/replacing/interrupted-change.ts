/** Files that git was replacing when a crash or a full disk came between. */

import { failureText, git, otherwise, type Repository, tipOf } from '../git-command.ts';
import { readCheckedOut } from '../repository/head-file.ts';
import { currentGitBranch, fromTop } from '../repository/work-tree.ts';
import { writeOut } from '../repository/written-out.ts';
import { type ChangeNote, dropNote, readNote } from './change-note.ts';
import { differingFiles } from './differing-files.ts';
import { changedFiles, findLeftovers, putBack } from './leftovers.ts';
import { changesInStash, nameOfStash, newestStash, restoreStash } from './stash.ts';

/**
 * Finishes or takes back what was interrupted. Answers why that can't be: somebody has changed the files since, and then
 * nothing is touched, or the cause is still there. Changes that were put aside come back, unless that is what has just
 * failed. Belongs behind the closed gate.
 */
export async function settleChange(repository: Repository, bringsBack = true): Promise<string | null> {
  const note = await readNote(repository);
  if (note === null) return null;
  const obstacle = await settle(repository, note, bringsBack);
  if (obstacle) return `The way to ${note.target} was interrupted, and the files are partly from there. ${obstacle}`;
  await dropNote(repository);
  return null;
}

/** For another try at what has just failed: takes back what was replaced, and leaves the note. Null also when nothing was. */
export async function takeBack(repository: Repository): Promise<string | null> {
  const note = await readNote(repository);
  return note && settle(repository, note, false);
}

async function settle(repository: Repository, note: ChangeNote, bringsBack: boolean): Promise<string | null> {
  const head = await tipOf(repository, 'HEAD');
  const step = note.commits.lastIndexOf(head);
  if (head === '' && readCheckedOut(repository.folder) !== undefined) return 'Git doesn’t answer here.';
  // Somebody has gone on from there in a terminal.
  if (step === -1) return null;
  try {
    await git(repository, ['revert', '--quit']).catch(otherwise(''));
    const newest = await newestStash(repository);
    const entry = note.returning ?? (newest === note.stash ? '' : newest);
    const isAside = entry !== '' && (await nameOfStash(repository, entry)) !== null;
    const compare = (other: string | undefined) => (other ? differingFiles(repository, head, other) : new Map());
    const [earlier, later] = [await compare(note.commits[step - 1]), await compare(note.commits[step + 1])];
    const top = await fromTop(repository);
    // The changes that were put aside lie in the stash by now.
    const own = new Set([...(isAside && !note.returning ? [] : note.own), ...note.ignored]);
    const stashed = isAside ? await changesInStash(repository, entry) : new Map();
    const { ours, foreign } = await findLeftovers(top, [earlier, later, stashed], own);
    const changed = foreign.find((path) => later.has(path));
    if (changed) return `Somebody has changed ${changed} since, so nothing was touched.`;
    await putBack(top, ours);
    await writeOut(
      repository.folder,
      top.folder,
      ours.map(([path]) => path),
    );
    // What can't come back goes on waiting there.
    if (isAside && bringsBack) await restoreStash(repository, entry).catch(otherwise(false));
    return null;
  } catch (failure) {
    return failureText(failure);
  }
}

/**
 * Has a command of git's replace the files, and sees to it that they are whole, or all as before: what the disk had no room
 * for, git leaves cut off, counts as changed and says that all went well. What it has written, a power cut would leave empty.
 */
export async function replacedWhole(repository: Repository, command: string[]): Promise<void> {
  const standing = () => Promise.all([tipOf(repository, 'HEAD'), currentGitBranch(repository)]);
  const [commit, branch] = await standing();
  try {
    await git(repository, command);
  } catch (failure) {
    // Git also reports a hook that fails after the change, as one does that misses its program.
    const [reached, now] = await standing();
    if (reached === commit && now === branch) throw failure;
  }
  try {
    await completeFiles(repository, commit);
  } catch (failure) {
    const [reached, now] = await standing();
    const back = branch === 'HEAD' ? [commit] : now !== branch ? [branch] : ['--no-track', '-B', branch, commit];
    await git(repository, ['checkout', ...back, '--']);
    await completeFiles(repository, reached);
    throw failure;
  }
}

/** Completes the files that differ from those of the commit before, and has the disk keep them. */
async function completeFiles(repository: Repository, before: string): Promise<void> {
  // The branch's first commit has come.
  if (before === '') return;
  const top = await fromTop(repository);
  const replaced = await differingFiles(repository, 'HEAD', before);
  const changed = new Set(await changedFiles(top));
  const doubtful = [...replaced].filter(([path]) => changed.has(path));
  if (doubtful.length > 0) await putBack(top, (await findLeftovers(top, [new Map(doubtful)])).ours);
  await writeOut(repository.folder, top.folder, replaced.keys());
}
