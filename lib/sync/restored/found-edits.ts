/** What was changed in a copy since its sync last looked, and by whom: the studio, git or somebody else. */

import { createHash } from 'node:crypto';
import { TEXT_KINDS } from '../../../common/sync/branches.ts';
import { withLineFeeds } from '../../../common/text/line-ends.ts';
import { isSameValue } from '../../../common/values/records.ts';
import { blobSha, type Content } from '../../files/content.ts';
import type { OwnSave } from '../../files/own-saves.ts';
import { takingPauses } from '../../files/pauses.ts';
import { committedContents, committedText } from '../../git/committed-files.ts';
import type { Repository } from '../../git/git-command.ts';
import { TEXT_FILES } from '../../layout/root-files.ts';
import type { LocalCopy } from '../copy.ts';
import { readEdited } from '../texts/shared-text.ts';
import { type EditedToken, findEditedTokens, findTokensAsIn, tokensIn } from '../tokens/edited-tokens.ts';
import { type Edit, findEditedUnits } from '../units/edited-units.ts';
import type { TeamWork } from './team-work.ts';

export type FoundEdit = Edit | { id: string; name: string; token: EditedToken };

export async function findEdits(copy: LocalCopy, options?: { withRemovals: boolean }): Promise<FoundEdit[]> {
  const texts = TEXT_KINDS.map(async (kind): Promise<Edit[]> => {
    const edited = await readEdited(kind, copy);
    if (edited === null) return [];
    const file = TEXT_FILES[kind];
    const changes = [{ known: edited.known, now: blobSha(edited.text) }];
    return [{ id: `${file} ${edited.text}`, name: file, changes, files: [file], contents: async () => [edited.text] }];
  });
  const tokens = (await findEditedTokens(copy)).map((token) => {
    const { file, edit } = token;
    return { id: JSON.stringify({ file, edit }), name: edit.path, token };
  });
  const edits = [...(await Promise.all(texts)).flat(), ...(await findEditedUnits(copy, options)), ...tokens];
  return edits.map((edit) => ({ ...edit, id: createHash('sha256').update(edit.id).digest('base64url').slice(0, 12) }));
}

/** What the studio has saved in one file. */
export class SavedChange {
  readonly save: OwnSave;
  #hashes: { from: string[]; to: string[] } | undefined;
  #tokens: { from: ReturnType<typeof tokensIn>; to: ReturnType<typeof tokensIn> } | undefined;

  constructor(save: OwnSave) {
    this.save = save;
  }

  /** Whether it has made this of what the sync knew. On top of older files, it hasn't made those. */
  hasMade({ known, now }: Edit['changes'][number]): boolean {
    const { from, to } = this.save;
    this.#hashes ??= { from: hashesOf(from), to: hashesOf(to) };
    return this.#hashes.to.includes(now) && (known === null ? from === null : this.#hashes.from.includes(known));
  }

  hasMadeToken({ file, edit, known }: EditedToken): boolean {
    const { path, from, to } = this.save;
    if (path !== file) return false;
    this.#tokens ??= { from: tokensIn(from), to: tokensIn(to) };
    const [before, after] = [this.#tokens.from, this.#tokens.to].map((tokens) => tokens.get(edit.path) ?? null);
    return isSameValue(before, known) && isSameValue(after, edit.value);
  }

  /** Whether it has a part in an edit. */
  concerns(edit: FoundEdit): boolean {
    return 'token' in edit ? this.hasMadeToken(edit.token) : edit.changes.some((change) => this.hasMade(change));
  }
}

export function isOwn(edit: FoundEdit, saved: readonly SavedChange[]): boolean {
  if ('token' in edit) return saved.some((one) => one.hasMadeToken(edit.token));
  return !edit.isRemoval && edit.changes.every((change) => saved.some((one) => one.hasMade(change)));
}

/** The edits that take back anything of what teammates have sent, but for what the studio itself has made. */
export async function findUndoing(
  edits: readonly FoundEdit[],
  saved: readonly SavedChange[],
  team: TeamWork,
): Promise<Set<FoundEdit>> {
  const undoing = new Set<FoundEdit>();
  const pause = takingPauses();
  for (const edit of edits) {
    await pause();
    const isUndoing =
      'token' in edit
        ? team.isTokenTakenBack(edit.token.file, edit.token.edit.path, edit.token.edit.value)
        : (await filesOf(edit, team)).some(
            ({ path, content, change }) =>
              !(change && saved.some((one) => one.hasMade(change))) && team.isTakenBack(path, content),
          );
    if (isUndoing) undoing.add(edit);
  }
  return undoing;
}

/** From here on they are the designer's own, whatever they take back. */
export async function acceptEdits(edits: readonly FoundEdit[], team: TeamWork): Promise<void> {
  const pause = takingPauses();
  for (const edit of edits) {
    await pause();
    if ('token' in edit) continue;
    for (const { path, content, change } of await filesOf(edit, team)) {
      // Git may have put another one there since the look.
      const isAsFound = content === null || hashesOf(content).includes(change?.now ?? '');
      if (isAsFound && team.isTakenBack(path, content)) await team.accept(path, content);
    }
  }
}

async function filesOf({ files, changes, contents }: Edit, team: TeamWork) {
  if (!files.some((path) => team.files.has(path))) return [];
  const now = await contents();
  return files.map((path, index) => ({ path, content: now[index] ?? null, change: changes[index] }));
}

export interface Evidence {
  saved: readonly SavedChange[];
  /** The names of units that git has put back before. Whatever is made of them is still made of older files. */
  restored: readonly string[];
  repository: Repository;
}

/** The edits that only bring back what is committed, or are made on top of that. */
export async function findOlder(edits: FoundEdit[], { saved, restored, repository }: Evidence): Promise<FoundEdit[]> {
  if (edits.length === 0) return [];
  const tokens = edits.flatMap((edit) => ('token' in edit ? [edit.token] : []));
  const olderTokens = new Set(await findTokensAsIn(tokens, (path) => committedText(repository, path)));
  const isCommitted = tokens.length < edits.length ? await committedContents(repository) : () => false;
  const before = (content: Content) =>
    saved.find(({ save }) => withLineFeeds(save.to) === content)?.save.from ?? content;
  const older: FoundEdit[] = [];
  for (const edit of edits) {
    if ('token' in edit) {
      if (olderTokens.has(edit.token)) older.push(edit);
      continue;
    }
    const isOthers = (_: Content, index: number) =>
      !saved.some((one) => one.hasMade(edit.changes[index] as Edit['changes'][number]));
    const contents = async () => (await edit.contents()).filter(isOthers).map(before);
    if (restored.includes(edit.name) || (await contents()).every(isCommitted)) older.push(edit);
  }
  return older;
}

const hashesOf = (content: Content | null) =>
  content === null ? [] : [blobSha(content), ...(typeof content === 'string' ? [blobSha(withLineFeeds(content))] : [])];
