/**
 * Moves the files on disk between the cloud's branches. They always belong to one of them: what was changed is in the
 * cloud before another takes its place, or goes along to a new one. Whoever calls this has the sync's turn.
 */
import {
  type BranchList,
  type BranchRecord,
  type BranchUpdateResult,
  type CreateOutcome,
  DEFAULT_BRANCH,
  type SwitchOutcome,
  type TextNews,
  type UpdateOutcome,
} from '../../common/sync/branches.ts';
import { plainLetters } from '../../common/text/plain-letters.ts';
import { TransportError } from '../account/control-plane.ts';
import * as cloud from '../cloud/branches.ts';
import { listChangeRequests } from '../cloud/change-requests.ts';
import { readSettings } from '../settings/settings-store.ts';
import {
  type ComparedText,
  compareTexts,
  isChangedOnMain,
  joinWithMain,
  readOrigin,
  takeTextsAlong,
} from '../sync/branch-texts.ts';
import { checkOutBranch, finishCheckout, unfinishedCheckout } from '../sync/checkout.ts';
import { inTurnToSettle } from '../sync/conflicts.ts';
import { type Copy, type LocalCopy, onBranch } from '../sync/copy.ts';
import { flushBranch } from '../sync/flush.ts';
import { requireOwnFiles } from '../sync/restored-files.ts';
import { noteStanding, standingOf, standings } from '../sync/standing.ts';
import { undertake } from '../sync/undertaking.ts';
import type { Renderings } from '../sync/unit-components.ts';
import { byComponent, holdingsOn } from './changed-components.ts';
import { findRecord, flushUnlessGone, leave, refusalToLeave, takesWorkAlong } from './leave-branch.ts';
import { findOverruledTokens } from './overruled-tokens.ts';
import { refusalFor } from './unsent-work.ts';

export async function listBranches(copy: Copy): Promise<BranchList> {
  const branches = await cloud.listBranches(copy.config);
  return { branches, current: copy.index.currentBranch(), standings: standings(copy) };
}

/** What was changed on a branch that is only looked at is left behind when the designer says so. */
export function switchBranch(copy: Copy, name: string, { leavesUnsent = false } = {}): Promise<SwitchOutcome> {
  return undertake(copy, async (): Promise<SwitchOutcome> => {
    let isFormerGone = false;
    // Files of two branches belong to none, and there is nothing to send from them.
    if (unfinishedCheckout(copy) === undefined) {
      if (copy.config.branch === name) return { ok: true };
      const left = await leave(copy, await findRecord(copy), { leavesUnsent });
      if (!left.ok) return left;
      isFormerGone = left.isGone;
    }
    // Before its files are here: the next pass would send what is changed in them.
    await settleStanding(copy, name);
    await checkOutBranch(onBranch(copy, name), { isFormerGone });
    return { ok: true, standing: standingOf(copy, name) };
  });
}

/** Cuts a branch from "main" and moves to it. Nothing is cut while something keeps the files on their branch. */
export function createBranch(copy: Copy, name: string): Promise<CreateOutcome> {
  return undertake(copy, async (): Promise<CreateOutcome> => {
    await finishCheckout(copy);
    const { config, index } = copy;
    const record = await findRecord(copy);
    let goesAlong = takesWorkAlong(copy, record);
    if (!goesAlong) {
      const flushed = await flushUnlessGone(copy, record);
      // The new branch begins with what "main" has by now. What that didn't take goes along, as does what is saved from here on.
      goesAlong = flushed === null || config.branch === DEFAULT_BRANCH;
      const reason = goesAlong ? null : refusalToLeave(flushed, config.branch);
      if (reason !== null) throw new Error(reason);
    }
    if (goesAlong) await requireOwnFiles(copy);
    const branch = await cutBranch(copy, name);
    if (!branch) {
      const proposal = await freeName(copy);
      const reason = `The cloud takes no copy called “${name}”. “${proposal}” would do.`;
      return { ok: false, branch, reason, proposal };
    }
    const target = onBranch(copy, branch.name);
    noteStanding(copy, branch.name, 'own');
    if (!goesAlong) {
      const noteOrigin = await readOrigin(target);
      const left = await leave(copy, record);
      if (!left.ok) return { branch, ...left };
      noteOrigin();
      await checkOutBranch(target);
      return { branch, ok: true };
    }
    const landTexts = await takeTextsAlong(copy, branch.name);
    index.forkBranch(branch.name, config.branch);
    await landTexts();
    const reason = refusalFor(await flushBranch(target), {
      conflicts: 'Resolve the pending sync conflicts on the new copy.',
      heldBack: `“${branch.name}” takes no changes from here.`,
      action: 'sharing the new copy',
    });
    return reason === null ? { branch, ok: true } : { branch, ok: false, reason };
  });
}

async function freeName({ config }: Copy): Promise<string> {
  const taken = (await cloud.listBranches(config)).map(({ name }) => name.toLowerCase());
  let free = 'new-work';
  for (let number = 2; taken.includes(free); number += 1) free = `new-work-${number}`;
  return free;
}

/** Where the cloud doesn't take the name, without what it may not like. Null where nothing is left of it then. */
async function cutBranch({ config }: Copy, name: string): Promise<BranchRecord | null> {
  try {
    return await cloud.createBranch(config, name);
  } catch (error) {
    const plain = plainLetters(name)
      .replace(/[^\w.-]+/g, '-')
      .replace(/^[^a-z\d]+|-+$/gi, '');
    const isRefused = error instanceof TransportError && [400, 422].includes(error.status);
    if (!isRefused || plain === name) throw error;
    return plain === '' ? null : cloud.createBranch(config, plain);
  }
}

/** From now on the current branch, which was only looked at, gets what is changed here. */
export function joinBranch(copy: LocalCopy): { ok: true } {
  noteStanding(copy, copy.index.currentBranch(), 'joined');
  return { ok: true };
}

/** A branch that comes here for the first time is a teammate's, unless whoever is signed in has shared it for review. */
async function settleStanding(copy: Copy, name: string): Promise<void> {
  if (name === DEFAULT_BRANCH || standingOf(copy, name)) return;
  const { corvalenUserName, corvalenUserEmail } = await readSettings();
  const requests = await listChangeRequests(copy.config);
  const people = [corvalenUserName, corvalenUserEmail].filter(Boolean);
  const isOwn = requests.some(({ source, author }) => source === name && people.includes(author));
  noteStanding(copy, name, isOwn ? 'own' : 'visited');
}

/** Brings the current branch what "main" has got since it was cut. Units that both have changed stay, and are named. */
export function updateBranchFromBase(copy: Copy): Promise<UpdateOutcome> {
  return undertake(copy, async (): Promise<UpdateOutcome> => {
    await finishCheckout(copy);
    const { branch } = copy.config;
    // The cloud goes by what the branch holds there.
    const before = await flushBranch(copy);
    const reason = refusalFor(before, {
      conflicts: 'Resolve the pending sync conflicts before getting the latest changes.',
      heldBack: `“${branch}” only takes changes that were reviewed.`,
      action: 'getting the latest changes',
    });
    if (reason !== null) return { ok: false, reason };
    const [texts, held, overruledTokens] = await Promise.all([
      compareTexts(copy, branch),
      holdingsOn(copy, branch),
      findOverruledTokens(copy, branch, DEFAULT_BRANCH),
    ]);
    const update = await joinWithMain(copy, branch, texts, [], () => cloud.updateBranchFromBase(copy.config, branch));
    const after = await flushBranch(copy);
    const tokensWritten = before.tokensWritten + after.tokensWritten;
    const conflicts = await inTurnToSettle(copy, update.conflicts);
    const components = await nameNews(copy, update, held);
    return { ok: true, tokensWritten, overruledTokens, ...update, components, conflicts, texts: newsOf(texts) };
  });
}

export async function getBranchUpdateStatus(copy: Copy): Promise<BranchUpdateResult> {
  const { config } = copy;
  const [update, texts] = await Promise.all([
    cloud.getBranchUpdateStatus(config, config.branch),
    compareTexts(copy, config.branch),
  ]);
  return { ...update, components: await nameNews(copy, update), texts: newsOf(texts) };
}

/** `held` is what the branch had before an update that it has got by now. */
async function nameNews(
  copy: Copy,
  { base, components }: Pick<BranchUpdateResult, 'base' | 'components'>,
  held?: Renderings | null,
): Promise<BranchUpdateResult['components']> {
  if (components.length === 0) return components;
  const [before, now] = await Promise.all([held ?? holdingsOn(copy, copy.config.branch), holdingsOn(copy, base)]);
  return byComponent(copy, components, { fromVersion: 0, toVersion: 0 }, before, now);
}

const newsOf = (texts: ComparedText[]): TextNews[] =>
  texts.filter(isChangedOnMain).map(({ kind, clashes }) => ({ kind, isContested: clashes.length > 0 }));

export async function closeBranch({ config }: Copy, name: string): Promise<BranchRecord> {
  if (name === config.branch) throw new Error('Switch to another branch before closing this one.');
  return cloud.closeBranch(config, name);
}
