/**
 * Git puts older files on the disk, by a switch, a stash or when changes are discarded. Nobody means these as edits, and
 * sent to the team they would undo its work.
 */
import { createHash } from 'node:crypto';
import { ownMember } from '../../common/values/records.ts';
import { TransportError, UnansweredError } from '../account/control-plane.ts';
import {
  checkedOut,
  committedText,
  committedTexts,
  filesPutBack,
  hasLeft,
  isInRepository,
  readCheckedOut,
  unfinishedWork,
} from '../git/committed-files.ts';
import { openRepository, type Repository } from '../git/git-command.ts';
import { requireReadableConfig } from '../layout/corvalen-config.ts';
import type { LocalCopy } from './copy.ts';
import { copyNotes, noteOnBranch, noteOnCopy } from './state/sync-notes.ts';
import type { SyncIndex } from './sync-state.ts';
import { configText, guidanceText } from './texts/project-texts.ts';
import { readEdited } from './texts/shared-text.ts';
import { countTokensAsIn, type EditedToken, findEditedTokens } from './tokens/edited-tokens.ts';
import { distrustUnits, type Edit, findEditedUnits } from './units/edited-units.ts';

/** Nothing is sent or written until the files are back, or the designer lets the team's versions win. */
export class SyncPausedError extends Error {
  override readonly name = 'SyncPausedError';
}

const RESTORED =
  'Git has put older files into this project, so nothing is sent to your team. Sync goes on once they are back. “Check now” on the Releases page takes your team’s versions instead; replaced files are kept as copies.';

/**
 * Runs a pass, unless git has put older files here. It goes on asking `requireOwnFiles` before it sends or writes anything:
 * only then does git have to be started.
 */
export async function besideGit<End>(copy: LocalCopy, pass: () => Promise<End>): Promise<End> {
  await requireNothingRestored(copy);
  try {
    return await pass();
  } catch (error) {
    const isOfCloud = error instanceof TransportError || error instanceof UnansweredError;
    // What can't be read may be half merged.
    if (!(isOfCloud || error instanceof SyncPausedError)) await requireOwnFiles(copy);
    throw error;
  }
}

/** Looks closer where another commit was checked out since the last look, and files aren't as the sync has left them. */
async function requireNothingRestored(copy: LocalCopy): Promise<void> {
  const { projectRoot, index } = copy;
  if (!isInRepository(projectRoot) || !index.readFile()) return;
  const { gitHead, isPaused } = copyNotes(index);
  // Before the look: a checkout that comes meanwhile is news to the next one.
  const head = readCheckedOut(projectRoot);
  if (!isPaused && head !== undefined && head === gitHead) return;
  const edits = isPaused || head === undefined ? null : await findReadableEdits(copy).catch(() => null);
  if (head !== undefined && edits?.length === 0) noteLook(index, head, []);
  else await requireOwnFiles(copy);
}

/**
 * Belongs right before files are sent to the cloud, or written here from there: git may be at work meanwhile. One change that is just as committed can be an undo by hand, unless
 * git has just put files back; several at once were put there by git, unless commits have recorded them.
 */
export async function requireOwnFiles(copy: LocalCopy): Promise<void> {
  const { projectRoot, index } = copy;
  if (!isInRepository(projectRoot)) return;
  if (!index.readFile()) return;
  const repository = openRepository(projectRoot);
  const [head, obstacle] = await Promise.all([checkedOut(repository), unfinishedWork(repository)]);
  if (head === '') return;
  if (obstacle !== null) throw new SyncPausedError(`Sync waits. ${obstacle}`);

  const { gitHead, seenEdits = [], isPaused = false } = copyNotes(index);
  const edits = await findReadableEdits(copy);
  if (gitHead !== undefined && (isPaused || gitHead === head || (await hasLeft(repository, gitHead)))) {
    const seen = new Set(seenEdits);
    const fresh = edits.filter(({ id }) => !seen.has(id));
    const most = isPaused || (await filesPutBack(repository, gitHead)).length > 0 ? 0 : 1;
    if (await areMoreCommitted(most, fresh, repository)) {
      if (!isPaused) noteOnCopy(index, { isPaused: true });
      throw new SyncPausedError(RESTORED);
    }
  }
  noteLook(index, head, edits);
}

/** The designer wants a sync although git has put older files back: they give way. What git is still at work in stays. */
export async function letTeamWin(copy: LocalCopy): Promise<void> {
  const { isPaused } = copyNotes(copy.index);
  if (isPaused && (await unfinishedWork(openRepository(copy.projectRoot))) === null) await distrustFiles(copy);
}

/** Whether this copy holds anything that its branch doesn't have, because it wasn't sent yet or was refused. */
export async function hasUnsentWork(copy: LocalCopy): Promise<boolean> {
  const { index } = copy;
  const file = index.readFile();
  if (!file) return false;
  if (copyNotes(index).checkout !== undefined) return true;
  if ((ownMember(file.branches, file.branch)?.outbox ?? []).length > 0) return true;
  return (await findEdits(copy)).length > 0;
}

/** What the folder holds may be older than the cloud's, as a fresh clone's: the cloud's wins. Unsent edits stay. */
async function distrustFiles(copy: LocalCopy): Promise<void> {
  const { projectRoot, index } = copy;
  await distrustUnits(copy);
  noteOnBranch(index, { tokenDocuments: {}, texts: {} });
  index.setConfigVersion(0);
  index.setGuidanceVersion(0);
  noteLook(index, await checkedOut(openRepository(projectRoot)), await findEdits(copy));
}

function noteLook(index: SyncIndex, gitHead: string, edits: FoundEdit[]): void {
  const before = copyNotes(index);
  const seenEdits = edits.map(({ id }) => id);
  const isNoted = before.gitHead === gitHead && !before.isPaused && before.seenEdits?.join() === seenEdits.join();
  if (!isNoted) noteOnCopy(index, { gitHead, seenEdits, isPaused: undefined });
}

type FoundEdit = Edit | { id: string; token: EditedToken };

async function findReadableEdits(copy: LocalCopy): Promise<FoundEdit[]> {
  // Broken, it would declare no tokens.
  requireReadableConfig(copy.projectRoot);
  return findEdits(copy);
}

async function findEdits(copy: LocalCopy): Promise<FoundEdit[]> {
  const texts = [configText(null), guidanceText].map(async (text): Promise<Edit[]> => {
    const edited = await readEdited(text, copy);
    return edited === null ? [] : [{ id: `${text.file} ${edited}`, texts: async () => [edited] }];
  });
  const tokens = (await findEditedTokens(copy)).map((token) => ({ id: JSON.stringify(token), token }));
  const edits = [...(await Promise.all(texts)).flat(), ...(await findEditedUnits(copy)), ...tokens];
  return edits.map((edit) => ({ ...edit, id: createHash('sha256').update(edit.id).digest('base64url').slice(0, 12) }));
}

async function areMoreCommitted(most: number, edits: FoundEdit[], repository: Repository): Promise<boolean> {
  const tokens = edits.flatMap((edit) => ('token' in edit ? [edit.token] : []));
  const others = edits.flatMap((edit) => ('texts' in edit ? [edit] : []));
  let count = await countTokensAsIn(tokens, (path) => committedText(repository, path));
  if (count > most || count + others.length <= most) return count > most;
  const isCommitted = await committedTexts(repository);
  for (const edit of others) {
    if ((await edit.texts()).every(isCommitted)) count += 1;
    if (count > most) return true;
  }
  return false;
}
