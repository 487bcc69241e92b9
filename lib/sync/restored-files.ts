/**
 * Git puts older files on the disk, by a switch, a stash or when changes are discarded. Nobody means these as edits, and
 * sent to the team they would undo its work.
 */
import { TEXT_KINDS } from '../../common/sync/branches.ts';
import { listedNames } from '../../common/text/listed-names.ts';
import { TransportError, UnansweredError } from '../account/control-plane.ts';
import { forgetOwnSaves, ownSaves } from '../files/own-saves.ts';
import {
  checkedOut,
  filesPutBack,
  hasLeft,
  isInRepository,
  readCheckedOut,
  readIndexStamp,
  unfinishedWork,
  unmergedFiles,
} from '../git/committed-files.ts';
import { interruptedChange } from '../git/folder-change.ts';
import { openRepository, type Repository } from '../git/git-command.ts';
import { requireReadableConfig } from '../layout/corvalen-config.ts';
import type { LocalCopy } from './copy.ts';
import {
  acceptEdits,
  type FoundEdit,
  findEdits,
  findOlder,
  findUndoing,
  isOwn,
  SavedChange,
} from './restored/found-edits.ts';
import { findTeamWork } from './restored/team-work.ts';
import type { CopyNotes } from './state/sync-file.ts';
import { copyNotes, noteOnBranch, noteOnCopy } from './state/sync-notes.ts';
import type { SyncIndex } from './sync-state.ts';
import { distrustUnits } from './units/edited-units.ts';

/** Nothing is sent or written until git is done, or the files are back, or the designer says whose versions win. */
export class SyncPausedError extends Error {
  override readonly name = 'SyncPausedError';
  /** Git is at work in the files, which only its user can end. */
  readonly isGitAtWork: boolean;

  constructor(message: string, isGitAtWork = false) {
    super(message);
    this.isGitAtWork = isGitAtWork;
  }
}

/**
 * Runs a pass, unless git has put older files here. It goes on asking `requireOwnFiles` before it sends or writes anything:
 * only then does git have to be started.
 */
export async function besideGit<End>(copy: LocalCopy, pass: () => Promise<End>): Promise<End> {
  await requireNothingRestored(copy);
  const before = copyNotes(copy.index);
  try {
    const end = await pass();
    // Nothing was sent where the state is the one that was read before.
    if (copyNotes(copy.index) !== before) await forgetSent(copy);
    return end;
  } catch (error) {
    const isOfCloud = error instanceof TransportError || error instanceof UnansweredError;
    // What can't be read may be half merged.
    if (!(isOfCloud || error instanceof SyncPausedError)) await requireOwnFiles(copy);
    throw error;
  }
}

/** Looks closer where git has been here since the last look, and files aren't as the sync has left them. */
async function requireNothingRestored(copy: LocalCopy): Promise<void> {
  const { projectRoot, index } = copy;
  if (!isInRepository(projectRoot) || !index.readFile()) return;
  // A crash may have left half of another branch, which goes back first.
  const interrupted = await interruptedChange(openRepository(projectRoot));
  if (interrupted !== null) throw new SyncPausedError(`Sync waits. ${interrupted}`, true);
  const { gitHead, gitIndex, isPaused } = copyNotes(index);
  // Before the look: a checkout that comes meanwhile is news to the next one.
  const [head, stamp] = [readCheckedOut(projectRoot), readIndexStamp(projectRoot)];
  if (!isPaused && head !== undefined && head === gitHead && stamp === gitIndex) return;
  const edits = isPaused || head === undefined ? null : await findReadableEdits(copy).catch(() => null);
  if (head !== undefined && edits?.length === 0) noteLook(index, { gitHead: head, gitIndex: stamp }, []);
  else await requireOwnFiles(copy);
}

/**
 * Belongs right before files are sent to the cloud, or written here from there: git may be at work meanwhile. What the
 * studio itself has changed in files that the sync knew is nobody else's, and nothing is git's while it has written no index.
 * Of other changes, one that is just as committed can be an undo by hand, unless git has just put files back; several at once
 * were put there by git, unless commits have recorded them. None may take back what a teammate has sent: a commit of something
 * else records no such change.
 */
export async function requireOwnFiles(copy: LocalCopy): Promise<void> {
  const { projectRoot, index } = copy;
  if (!isInRepository(projectRoot) || !index.readFile()) return;
  const repository = openRepository(projectRoot);
  const { head, isSilent } = await checkedOut(repository);
  if (head === '') return;
  const obstacle = unfinishedWork(repository);
  if (obstacle !== null) throw new SyncPausedError(`Sync waits. ${obstacle}`, true);

  const { gitHead, gitIndex, seenEdits = [], isPaused = false, restored = [] } = copyNotes(index);
  // Before the files: what is saved, or put back, in between stays noted.
  const saved = await savedChanges(projectRoot);
  const stamp = readIndexStamp(projectRoot);
  const edits = await findReadableEdits(copy);
  const isUntouched = stamp !== undefined && stamp === gitIndex && stamp === readIndexStamp(projectRoot);
  const isAway = gitHead !== undefined && gitHead !== head && (await hasLeft(repository, gitHead));
  // Other programs that show a repository renew its index all the time, and without git nobody can tell why.
  const [unmerged] = isUntouched || isSilent ? [] : await unmergedFiles(repository);
  if (unmerged !== undefined) {
    const nextStep = `settle the two versions of ${unmerged}, then mark it with "git add".`;
    throw new SyncPausedError(`Sync waits. A merge isn’t finished: ${nextStep}`, true);
  }
  const mayHavePutBack = !isUntouched && (isAway || !isSilent);
  const seen = new Set(seenEdits);
  const unseen = edits.filter((edit) => !seen.has(edit.id));
  const team = await findTeamWork(repository, isSilent ? null : head, filesOf(unseen));
  if (gitHead !== undefined && (isPaused || mayHavePutBack)) {
    const others = unseen.filter((edit) => !isOwn(edit, saved));
    const isPutBack = isAway && (isSilent || (await filesPutBack(repository, gitHead)).length > 0);
    const isRecorded = gitHead !== head && !isAway;
    const most = isPaused || isPutBack ? 0 : isRecorded ? Infinity : 1;
    // Without git's answer, any of them may be.
    const found = new Set(isSilent ? others : await findOlder(others, { saved, restored, repository }));
    const undoing = await findUndoing(others, saved, team);
    // Whoever deletes a file of their own may do so.
    const older = others.filter((edit) => undoing.has(edit) || (found.has(edit) && !('isRemoval' in edit)));
    if (older.length > most || undoing.size > 0) {
      const units = older.flatMap((edit) => ('contents' in edit ? [edit.name] : []));
      if (!isPaused) noteOnCopy(index, { isPaused: true, restored: units });
      const names = older.map(({ name }) => name);
      throw new SyncPausedError(restoredText(names, isSilent));
    }
  }
  await acceptEdits(unseen, team);
  noteLook(index, { gitHead: head, gitIndex: stamp }, edits);
  forgetSavesBut(edits, saved, projectRoot);
}

/** What was sent is what the next save begins from. Should git bring it back later on, that is news. */
export async function forgetSent(copy: LocalCopy): Promise<void> {
  const { projectRoot, index } = copy;
  if (!index.readFile()) return;
  const saved = await savedChanges(projectRoot);
  const { seenEdits = [] } = copyNotes(index);
  if (saved.length + seenEdits.length === 0) return;
  const edits = await findReadableEdits(copy);
  forgetSavesBut(edits, saved, projectRoot);
  const left = seenEdits.filter((id) => edits.some((edit) => edit.id === id));
  if (left.length < seenEdits.length) noteOnCopy(index, { seenEdits: left });
}

const savedChanges = async (projectRoot: string) => (await ownSaves(projectRoot)).map((save) => new SavedChange(save));

function forgetSavesBut(edits: readonly FoundEdit[], saved: readonly SavedChange[], projectRoot: string): void {
  const over = saved.filter((one) => !edits.some((edit) => one.concerns(edit)));
  forgetOwnSaves(
    projectRoot,
    over.map(({ save }) => save),
  );
}

function restoredText(names: string[], isSilent: boolean): string {
  const cause = isSilent
    ? `Git doesn’t answer here, and may have put older files into this project`
    : 'Git has put older files into this project';
  return `${cause}, so nothing is sent to your team: ${listedNames(names)}. Sync goes on once they are back. On the Releases page, “Check now” takes your team’s versions instead and keeps copies of yours; “These are my changes: send them” keeps what is here.`;
}

/** The designer has made these changes, whatever git holds: they are sent like all others. */
export async function claimFiles(copy: LocalCopy): Promise<void> {
  if (!areFilesPutBack(copy)) return;
  const repository = openRepository(copy.projectRoot);
  const git = await lookAtGit(repository);
  const edits = await findAllEdits(copy);
  await acceptEdits(edits, await findTeamWork(repository, git.gitHead || null, filesOf(edits)));
  noteLook(copy.index, git, edits);
}

/**
 * The designer wants a sync although git has put older files back: the cloud's take their place, as in a fresh clone. Unsent
 * edits stay, and so does what git is still at work in.
 */
export async function letTeamWin(copy: LocalCopy): Promise<void> {
  const { projectRoot, index } = copy;
  if (!areFilesPutBack(copy)) return;
  await distrustUnits(copy);
  noteOnBranch(index, { tokenDocuments: {}, texts: {} });
  for (const kind of TEXT_KINDS) index.setTextVersion(kind, 0);
  noteLook(index, await lookAtGit(openRepository(projectRoot)), await findAllEdits(copy));
}

const areFilesPutBack = ({ projectRoot, index }: LocalCopy): boolean =>
  copyNotes(index).isPaused === true && unfinishedWork(openRepository(projectRoot)) === null;

const filesOf = (edits: readonly FoundEdit[]) =>
  edits.flatMap((edit) => ('token' in edit ? [edit.token.file] : edit.files));

type GitState = Pick<CopyNotes, 'gitHead' | 'gitIndex'>;

async function lookAtGit(repository: Repository): Promise<GitState> {
  const gitIndex = readIndexStamp(repository.folder);
  return { gitHead: (await checkedOut(repository)).head, gitIndex };
}

/** The state of git is from before the edits were looked for. */
function noteLook(index: SyncIndex, git: GitState, edits: FoundEdit[]): void {
  const before = copyNotes(index);
  const seenEdits = edits.map(({ id }) => id);
  const isSameGit = before.gitHead === git.gitHead && before.gitIndex === git.gitIndex;
  const isNoted = isSameGit && !before.isPaused && before.seenEdits?.join() === seenEdits.join();
  if (!isNoted) noteOnCopy(index, { ...git, seenEdits, isPaused: undefined, restored: undefined });
}

async function findReadableEdits(copy: LocalCopy): Promise<FoundEdit[]> {
  // Broken, it would declare no tokens.
  requireReadableConfig(copy.projectRoot);
  return findAllEdits(copy);
}

const findAllEdits = (copy: LocalCopy) => findEdits(copy, { withRemovals: true });
