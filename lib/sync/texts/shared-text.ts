/** Keeps a document that travels as a whole in step with the cloud. */
import { createHash } from 'node:crypto';
import { join } from 'node:path';
import { DEFAULT_BRANCH, type TextKind } from '../../../common/sync/branches.ts';
import { type CloudText, pullText, pushText } from '../../cloud/texts.ts';
import { inTurn, readTextFile, updateFile } from '../../files/atomic-file.ts';
import { rm } from '../../files/held-files.ts';
import type { Copy, LocalCopy } from '../copy.ts';
import { branchNotes, noteOnBranch } from '../state/sync-notes.ts';
import type { SyncIndex } from '../sync-state.ts';

export interface SharedText {
  kind: TextKind;
  /** In the project's folder. */
  file: string;
  /** A project can do without it. */
  isOptional?: boolean;
  /** What the cloud wants to know of a text that it gets. */
  about(projectRoot: string, text: string): Record<string, unknown>;
  /** The cloud's text as this folder is to have it. Fails for one that nobody could read here. */
  landed(text: string): string;
}

export interface TextPassEnd {
  /** "pulled" when the file was written. */
  action: 'noop' | 'pushed' | 'pulled';
  /** The cloud's, with which this folder is in step. */
  version: number;
}

/**
 * Sends what was changed here. Once the cloud has moved on, its text takes the file's place, and an edited one is kept.
 * `mayChange` fails where neither is to happen.
 */
export async function syncText(shared: SharedText, copy: Copy, mayChange: () => Promise<void>): Promise<TextPassEnd> {
  const { projectRoot, config } = copy;
  const { local, remote, agreed } = await compare(shared, copy);
  if (local === remote.yaml) return agree(shared, copy, agreed, { action: 'noop', version: remote.version }, local);
  await mayChange();
  const mayFollow = agreed === remote.version || remote.yaml === null;
  if (local === null || !mayFollow) return take(shared, copy, agreed, local, remote);
  const push = { yaml: local, baseVersion: remote.version, about: shared.about(projectRoot, local) };
  const outcome = await pushText(config, shared.kind, push);
  if ('conflict' in outcome) return take(shared, copy, agreed, local, outcome.conflict);
  return agree(shared, copy, agreed, { action: 'pushed', version: outcome.version }, local);
}

/** The branch's text. What it answers puts it into the folder and sends nothing. */
export async function fetchText(shared: SharedText, copy: Copy): Promise<() => Promise<TextPassEnd>> {
  const { config } = copy;
  const { remote } = await compare(shared, copy);
  const isMissing = async () => (await pullText({ ...config, branch: DEFAULT_BRANCH }, shared.kind)).yaml === null;
  // A branch may go by the text of "main" as long as it has none of its own.
  const isOthers = shared.isOptional && remote.yaml === null && (await isMissing());
  return async () => {
    if (isOthers) await removeText(shared, copy);
    const local = await readTextFile(join(copy.projectRoot, shared.file));
    return take(shared, copy, agreedVersion(shared, copy.index), local, remote);
  };
}

/** It belongs to another branch, and would reach this one as if somebody had just written it. */
async function removeText(shared: SharedText, { projectRoot, index, replaced }: Copy): Promise<void> {
  const path = join(projectRoot, shared.file);
  await inTurn(path, async () => {
    const local = await readTextFile(path);
    if (local !== null && !isInCloud(shared, index, local)) await replaced.keep(path);
    await rm(path, { force: true });
  });
}

/** The file's text when it was edited since the last pass, with the hash of what it was then; else null. */
export async function readEdited(
  { kind, file }: SharedText,
  { projectRoot, index }: LocalCopy,
): Promise<{ text: string; known: string } | null> {
  const text = await readTextFile(join(projectRoot, file));
  const known = branchNotes(index).texts?.[kind];
  return text === null || !known || hashOf(text) === known ? null : { text, known };
}

async function compare(shared: SharedText, { projectRoot, config, index, onProject }: Copy) {
  const agreed = agreedVersion(shared, index);
  const local = await readTextFile(join(projectRoot, shared.file));
  const remote = await pullText(config, shared.kind);
  onProject(remote.projectId);
  return { local, remote, agreed };
}

function agreedVersion({ kind }: SharedText, index: SyncIndex): number {
  return kind === 'config' ? index.configVersion() : index.guidanceVersion();
}

async function take(
  shared: SharedText,
  copy: Copy,
  agreed: number,
  local: string | null,
  { yaml, version }: CloudText,
): Promise<TextPassEnd> {
  const { projectRoot, index, replaced } = copy;
  if (yaml === null) return agree(shared, copy, agreed, { action: 'noop', version }, null);
  const unchanged: TextPassEnd = { action: 'noop', version: agreed };
  let next: string;
  try {
    next = shared.landed(yaml);
  } catch (error) {
    // Whoever broke it has it still, and can mend it.
    console.warn(
      `[sync] the cloud's ${shared.file} was left there, since it can't be read: ${(error as Error).message}`,
    );
    return unchanged;
  }
  if (next === local) return agree(shared, copy, agreed, { action: 'noop', version }, local);
  const path = join(projectRoot, shared.file);
  let isWritten = false;
  await updateFile(path, async (current) => {
    // Somebody has saved it meanwhile. The next pass decides.
    if (current !== local) return null;
    if (local !== null && !isInCloud(shared, index, local)) await replaced.keep(path);
    isWritten = true;
    return next;
  });
  return isWritten ? agree(shared, copy, agreed, { action: 'pulled', version }, next) : unchanged;
}

/** Notes what the cloud and this folder have in common from now on. */
function agree(
  { kind }: SharedText,
  { index }: Copy,
  agreed: number,
  end: TextPassEnd,
  text: string | null,
): TextPassEnd {
  const { texts = {}, mainTexts } = branchNotes(index);
  const hash = text === null ? '' : hashOf(text);
  // Branches are cut from here.
  const onMain = index.branch === DEFAULT_BRANCH ? { mainTexts: { ...mainTexts, [kind]: text ?? '' } } : {};
  const isNoted = texts[kind] === hash && (!onMain.mainTexts || mainTexts?.[kind] === onMain.mainTexts[kind]);
  if (isNoted && agreed === end.version) return end;
  noteOnBranch(index, { texts: { ...texts, [kind]: hash }, ...onMain });
  if (kind === 'config') index.setConfigVersion(end.version);
  else index.setGuidanceVersion(end.version);
  return end;
}

/** Whether the text is as some branch had it when it was last in step. */
function isInCloud({ kind }: SharedText, index: SyncIndex, text: string): boolean {
  const hash = hashOf(text);
  return Object.values(index.readFile()?.notes ?? {}).some(({ texts }) => texts?.[kind] === hash);
}

const hashOf = (text: string) => createHash('sha256').update(text).digest('hex');
