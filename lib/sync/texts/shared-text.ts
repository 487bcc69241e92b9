/** Keeps a document that travels as a whole in step with the cloud. */

import { join } from 'node:path';
import { DEFAULT_BRANCH, type TextKind } from '../../../common/sync/branches.ts';
import { type CloudText, pullText, pushText } from '../../cloud/texts.ts';
import { inTurn, readTextFile, updateFile } from '../../files/atomic-file.ts';
import { blobSha } from '../../files/content.ts';
import { rm } from '../../files/held-files.ts';
import { isLeftEmpty } from '../../files/left-empty.ts';
import { requireOwn } from '../../files/outward-links.ts';
import { noteReceived } from '../../git/received-files.ts';
import { TEXT_FILES } from '../../layout/root-files.ts';
import type { Copy, LocalCopy } from '../copy.ts';
import { branchNotes, noteOnBranch } from '../state/sync-notes.ts';
import type { SyncIndex } from '../sync-state.ts';
import { PROJECT_TEXTS } from './project-texts.ts';

/**
 * Sends what was changed here. Once the cloud has moved on, its text takes the file's place, and an edited one is kept.
 * `mayChange` fails where neither is to happen. Answers whether the file was written.
 */
export async function syncText(kind: TextKind, copy: Copy, mayChange: () => Promise<void>): Promise<boolean> {
  const { projectRoot, config, index } = copy;
  const { local, remote } = await compare(kind, copy);
  if (local === remote.yaml) {
    agree(kind, copy, remote.version, local);
    return false;
  }
  await mayChange();
  const mayFollow = index.textVersion(kind) === remote.version || remote.yaml === null;
  const isLost = isLostText(kind, copy, local);
  if (local === null || !mayFollow || isLost) {
    const isTaken = await take(kind, copy, local, remote);
    if (isLost && isTaken) copy.refilled.add(join(projectRoot, TEXT_FILES[kind]));
    return isTaken;
  }
  const push = { yaml: local, baseVersion: remote.version, about: PROJECT_TEXTS[kind].about(projectRoot, local) };
  const outcome = await pushText(config, kind, push);
  if ('conflict' in outcome) return take(kind, copy, local, outcome.conflict);
  agree(kind, copy, outcome.version, local);
  return false;
}

/** The branch's text. What it answers puts it into the folder and sends nothing. */
export async function fetchText(kind: TextKind, copy: Copy): Promise<() => Promise<void>> {
  const { config } = copy;
  const { remote } = await compare(kind, copy);
  const isMissing = async () => (await pullText({ ...config, branch: DEFAULT_BRANCH }, kind)).yaml === null;
  // A branch may go by the text of "main" as long as it has none of its own.
  const isOthers = PROJECT_TEXTS[kind].isOptional && remote.yaml === null && (await isMissing());
  return async () => {
    if (isOthers) await removeText(kind, copy);
    const local = await readTextFile(join(copy.projectRoot, TEXT_FILES[kind]));
    await take(kind, copy, local, remote);
  };
}

/** It belongs to another branch, and would reach this one as if somebody had just written it. */
async function removeText(kind: TextKind, { projectRoot, index, replaced }: Copy): Promise<void> {
  const path = join(projectRoot, TEXT_FILES[kind]);
  await inTurn(path, async () => {
    const local = await readTextFile(path);
    if (local !== null && !isInCloud(kind, index, local)) await replaced.keep(path);
    await rm(path, { force: true });
  });
}

/** The file's text when it was edited since the last pass, with the hash of what it was then; else null. */
export async function readEdited(kind: TextKind, copy: LocalCopy): Promise<{ text: string; known: string } | null> {
  const text = await readTextFile(join(copy.projectRoot, TEXT_FILES[kind]));
  const known = branchNotes(copy.index).texts?.[kind];
  const isUnchanged = text === null || !known || blobSha(text) === known;
  return isUnchanged || isLostText(kind, copy, text) ? null : { text, known };
}

/** Whether a power cut has emptied the file since the last pass. */
function isLostText(kind: TextKind, { projectRoot, index }: LocalCopy, text: string | null): boolean {
  const known = branchNotes(index).texts?.[kind];
  return text === '' && Boolean(known) && known !== blobSha('') && isLeftEmpty(join(projectRoot, TEXT_FILES[kind]));
}

async function compare(kind: TextKind, { projectRoot, config, onProject }: Copy) {
  requireOwn(projectRoot, join(projectRoot, TEXT_FILES[kind]));
  const local = await readTextFile(join(projectRoot, TEXT_FILES[kind]));
  const remote = await pullText(config, kind);
  onProject(remote.projectId);
  return { local, remote };
}

/** Answers whether the file was written. */
async function take(kind: TextKind, copy: Copy, local: string | null, { yaml, version }: CloudText): Promise<boolean> {
  const { projectRoot, config, index, replaced, stylesheets } = copy;
  let next: string | null;
  try {
    next = yaml === null ? null : PROJECT_TEXTS[kind].landed(yaml, local, config.projectKey);
  } catch (error) {
    // Whoever broke it has it still, and can mend it.
    console.warn(
      `[sync] the cloud's ${TEXT_FILES[kind]} was left there, since it can't be read: ${(error as Error).message}`,
    );
    return false;
  }
  if (next === null || next === local) {
    agree(kind, copy, version, next);
    return false;
  }
  const path = join(projectRoot, TEXT_FILES[kind]);
  let isWritten = false;
  const replace = async (current: string | null) => {
    // Somebody has saved it meanwhile. The next pass decides.
    if (current !== local) return null;
    if (local && !isInCloud(kind, index, local)) await replaced.keep(path);
    await noteReceived(projectRoot, [{ path, content: next }]);
    isWritten = true;
    return next;
  };
  await updateFile(path, replace, { keepSaved: replaced.take });
  if (!isWritten) return false;
  agree(kind, copy, version, next);
  // The settings say how they are built.
  if (kind === 'config') stylesheets.areOld = true;
  return true;
}

/** Notes what the cloud and this folder have in common from now on. */
function agree(kind: TextKind, { index }: Copy, version: number, text: string | null): void {
  const { texts = {}, mainTexts } = branchNotes(index);
  const hash = text === null ? '' : blobSha(text);
  // Branches are cut from here.
  const onMain = index.branch === DEFAULT_BRANCH ? { mainTexts: { ...mainTexts, [kind]: text ?? '' } } : {};
  const isNoted = texts[kind] === hash && (!onMain.mainTexts || mainTexts?.[kind] === onMain.mainTexts[kind]);
  if (isNoted && index.textVersion(kind) === version) return;
  noteOnBranch(index, { texts: { ...texts, [kind]: hash }, ...onMain });
  index.setTextVersion(kind, version);
}

/** Whether the text is as some branch had it when it was last in step. */
function isInCloud(kind: TextKind, index: SyncIndex, text: string): boolean {
  const hash = blobSha(text);
  return Object.values(index.readFile()?.notes ?? {}).some(({ texts }) => texts?.[kind] === hash);
}
