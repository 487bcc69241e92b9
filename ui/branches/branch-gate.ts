/**
 * Asks whether to start a branch before the first change on one that takes changes only after a review. What comes while
 * another branch takes the place of this one waits until that is over.
 */
import { DEFAULT_BRANCH } from '../../common/sync/branches.ts';
import { createStore } from '../store/store.ts';
import { whereCopiesLie } from '../workspace/library-files.ts';
import { showNotice } from '../workspace/notice.ts';
import { departures, project } from '../workspace/project.ts';
import { isSignedIn, settings } from '../workspace/settings.ts';
import {
  type Branches,
  branchesKnown,
  branchesNow,
  isUnreached,
  loadBranches,
  recordOf,
  startBranch,
} from './branches.ts';
import { movement, onceMoved } from './movement.ts';
import { suggestBranchName } from './question/branch-name.ts';
import { type EditIntent, guardWork } from './work-gate.ts';

export interface BranchQuestion {
  /** The branch that takes no changes without a review. */
  current: string;
  suggested: string;
  existing: string[];
}

export const branchQuestion = createStore<{ asked: BranchQuestion | null; isHeldUp: boolean }>({
  asked: null,
  /** The work waits for files that are being replaced. */
  isHeldUp: false,
});

interface Waiting {
  work: () => void;
  onDropped?: (() => void) | undefined;
}

/** What waits for an answer, or for the first list of branches. Null when nothing waits. */
let waiting: Waiting[] | null = null;
/** Where the designer wants to go on without a branch, until the window reloads. */
const continued = new Set<string>();

/** Answers how to let everything pass again. */
export function guardBranches(): () => void {
  const stops = [guardWork(request), departures.subscribe(() => release(false))];
  return () => {
    for (const stop of stops) stop();
    release(false);
  };
}

function request(intent: EditIntent, work: () => void, onDropped?: () => void): void {
  if (!isSignedIn(settings.get()) || project.get().root === null) {
    work();
    return;
  }
  if (waiting) {
    waiting.push({ work, onDropped });
    return;
  }
  const own = [{ work, onDropped }];
  waiting = own;
  const proceed = () => void (waiting === own && lookAt(intent, own));
  if (movement.get().isUnderWay) {
    branchQuestion.set({ isHeldUp: true });
    onceMoved(proceed);
  } else proceed();
}

function lookAt(intent: EditIntent, own: Waiting[]): void {
  branchQuestion.set({ isHeldUp: false });
  const known = branchesNow();
  if (known.all || known.error !== null) {
    decide(known, intent);
    // For the next time: nobody waits for the cloud.
    void loadBranches();
  } else {
    void branchesKnown().then((found) => waiting === own && decide(found, intent));
  }
}

function decide(found: Branches, intent: EditIntent): void {
  const { current } = found;
  if (!recordOf(found)?.requiresReview || continued.has(placeOf(current))) {
    release(true);
    return;
  }
  const existing = (found.all ?? []).map(({ name }) => name);
  branchQuestion.set({ asked: { current, suggested: suggestBranchName(intent, existing), existing } });
}

const placeOf = (branch: string) => `${project.get().root}|${branch}`;

function release(mayRun: boolean): void {
  const released = waiting ?? [];
  waiting = null;
  branchQuestion.set({ asked: null, isHeldUp: false });
  for (const { work, onDropped } of released) {
    if (mayRun) work();
    else onDropped?.();
  }
}

/** The work goes on where it was asked about. */
export function continueHere(): void {
  continued.add(placeOf(branchQuestion.get().asked?.current ?? DEFAULT_BRANCH));
  release(true);
}

/** Nothing of what waits is done. */
export const dismissQuestion = (): void => release(false);

/** Answers why the branch couldn't be started; null once the work goes on there. */
export async function branchOff(name: string): Promise<string | null> {
  const move = await startBranch(name);
  if (!move.ok) return move.reason;
  release(true);
  const remark = [move.remark, whereCopiesLie(move.replacedIn)].filter(Boolean).join(' ').trim();
  if (remark) showNotice(remark, `You are on ${move.name} now`);
  return null;
}

export const isTaken = (name: string, existing: readonly string[]): boolean =>
  existing.includes(name) && !isUnreached(name);
