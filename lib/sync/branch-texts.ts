/**
 * The settings and the guidance of a branch beside those of "main". Of two that both have changed, the cloud keeps one when
 * the branch is added, so that what is to hold then has to be on the branch before.
 */

import { join } from 'node:path';
import type { TextChoice } from '../../common/contract/change-requests.ts';
import { DEFAULT_BRANCH, TEXT_KINDS, type TextKind } from '../../common/sync/branches.ts';
import type { TextDifference } from '../../common/sync/change-requests.ts';
import { isMissing } from '../account/control-plane.ts';
import { pullText, pushText } from '../cloud/texts.ts';
import { readTextFile, updateFile } from '../files/atomic-file.ts';
import { blobSha } from '../files/content.ts';
import { TEXT_FILES } from '../layout/root-files.ts';
import { type Copy, onBranch } from './copy.ts';
import { branchNotes, noteOnBranch } from './state/sync-notes.ts';
import { joinTexts } from './texts/join-texts.ts';
import { PROJECT_TEXTS } from './texts/project-texts.ts';

/** Texts that aren't there are empty. */
export interface ComparedText extends TextDifference {
  own: string;
  main: string;
  /** What both began from; null where nobody knows. */
  base: string | null;
}

/** Those that differ. */
export async function compareTexts(copy: Copy, branch: string): Promise<ComparedText[]> {
  const known = branchNotes(onBranch(copy, branch).index).mainTexts ?? {};
  const compared = TEXT_KINDS.map(async (kind) => {
    const [own, main] = await Promise.all([textOn(copy, branch, kind), textOn(copy, DEFAULT_BRANCH, kind)]);
    // A branch without one goes by that of "main".
    if (!own || own === main) return [];
    const base = known[kind] ?? null;
    const clashes = joinTexts(base, own, main).clashes.map(({ place, first, second }) => ({
      place,
      source: first,
      target: second,
    }));
    return { kind, own, main, base, clashes, seen: blobSha(JSON.stringify([kind, own, main])) };
  });
  return (await Promise.all(compared)).flat();
}

export const isChangedOnBranch = ({ own, base }: ComparedText): boolean => base !== own;
export const isChangedOnMain = ({ main, base }: ComparedText): boolean => base !== null && base !== main;

export const differenceOf = ({ kind, clashes, seen }: ComparedText): TextDifference => ({ kind, clashes, seen });

/**
 * Has `update` bring the branch what else "main" has got, and sees to it that the texts then have the changes of both. Where
 * they clash and nobody has chosen, the branch's own stays, to be chosen about later.
 */
export async function joinWithMain<Update>(
  copy: Copy,
  branch: string,
  compared: readonly ComparedText[],
  choices: readonly TextChoice[],
  update: () => Promise<Update>,
): Promise<Update> {
  const { index } = onBranch(copy, branch);
  const decided = compared.map((text) => {
    const { own, main, base, clashes } = text;
    const choice = choices.find(({ seen }) => seen === text.seen);
    const isOpen = clashes.length > 0 && !choice;
    const isMainFirst = choice?.side === 'target';
    const joined = isMainFirst ? joinTexts(base, main, own).text : joinTexts(base, own, main).text;
    return { ...text, isOpen, isMainFirst, joined: isOpen ? own : joined };
  });
  // The cloud may add only what has changed since it last brought the two in step, so what is to be added comes after that.
  for (const { kind, own, main, base, clashes, isOpen, isMainFirst } of decided.filter(isChangedOnBranch)) {
    if (isOpen || main === '' || main === base) {
      await putText(copy, branch, kind, `${own}\n`);
      continue;
    }
    if (clashes.length > 0 && !isMainFirst) await copy.replaced.keepText(TEXT_FILES[kind], main);
    await copy.replaced.keepText(TEXT_FILES[kind], own);
    await putText(copy, branch, kind, main);
  }
  const updated = await update();
  for (const { kind, joined, main, isOpen } of decided) {
    await putText(copy, branch, kind, joined);
    if (!isOpen) noteOnBranch(index, { mainTexts: { ...branchNotes(index).mainTexts, [kind]: main } });
  }
  return updated;
}

/**
 * The texts of this disk go along to a branch that was just cut, with what "main" has changed in them. Where the two clash,
 * the ones here count until the branch is added. Answers what is left to do once the files belong to the branch.
 */
export async function takeTextsAlong(copy: Copy, branch: string): Promise<() => Promise<void>> {
  const { projectRoot, index } = copy;
  const { mainTexts: known = {}, texts: agreed = {} } = branchNotes(index);
  const mainTexts = { ...known };
  const joined: { path: string; here: string; text: string }[] = [];
  for (const kind of TEXT_KINDS) {
    const path = join(projectRoot, TEXT_FILES[kind]);
    const [here, main] = [await readTextFile(path), await textOn(copy, branch, kind)];
    if (!here || !main) {
      mainTexts[kind] = main;
      continue;
    }
    // A teammate's branch can have the text of "main" still.
    const base = known[kind] ?? (agreed[kind] === blobSha(main) ? main : null);
    const { text, clashes } = joinTexts(base, here, main);
    await putText(copy, branch, kind, text);
    if (clashes.length === 0) mainTexts[kind] = main;
    if (text === here) continue;
    joined.push({ path, here, text });
    // The settings say which tokens there are.
    copy.stylesheets.areOld = true;
  }
  return async () => {
    noteOnBranch(onBranch(copy, branch).index, { mainTexts });
    for (const { path, here, text } of joined) await updateFile(path, (now) => (now === here ? text : null));
  };
}

/** Of the copy's branch, which was just cut. Answers how to note what it begins with, once this folder knows the branch. */
export async function readOrigin(copy: Copy): Promise<() => void> {
  const texts = TEXT_KINDS.map(async (kind) => [kind, await textOn(copy, copy.config.branch, kind)] as const);
  // Where it can't be had, the designer is asked about more than is needed.
  const mainTexts = await Promise.all(texts).then(Object.fromEntries, () => undefined);
  return () => noteOnBranch(copy.index, { mainTexts });
}

async function textOn({ config }: Copy, branch: string, kind: TextKind): Promise<string> {
  try {
    return (await pullText({ ...config, branch }, kind)).yaml ?? '';
  } catch (error) {
    // Older control planes keep no such documents, or none for branches.
    if (isMissing(error)) return '';
    throw error;
  }
}

async function putText({ projectRoot, config }: Copy, branch: string, kind: TextKind, yaml: string) {
  const place = { ...config, branch };
  const now = await pullText(place, kind);
  if (now.yaml === yaml) return;
  const about = PROJECT_TEXTS[kind].about(projectRoot, yaml);
  const outcome = await pushText(place, kind, { yaml, baseVersion: now.version, about });
  if ('conflict' in outcome) throw new Error(`${TEXT_FILES[kind]} was changed by somebody else just now. Try again.`);
}
