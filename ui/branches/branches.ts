/** The cloud's branches of the open project, and which of them the files on disk belong to. */
import { type BranchList, type BranchRecord, DEFAULT_BRANCH, type Refusal } from '../../common/sync/branches.ts';
import * as bridge from '../bridge/branches.ts';
import { cloudFailureText } from '../bridge/cloud-failure.ts';
import { createStore, createTurns } from '../store/store.ts';
import { noteCopies, tellReplacedFiles } from '../workspace/library-files.ts';
import { project } from '../workspace/project.ts';
import { settings } from '../workspace/settings.ts';
import { whileMoving } from './movement.ts';

export interface Branches {
  /** As last read, also when the cloud can't be reached by now; null before that. */
  all: readonly BranchRecord[] | null;
  current: string;
  standings: BranchList['standings'];
  /** Why they couldn't be read the last time. */
  error: string | null;
  /** Whose project it is: the list of another team's tells nothing. */
  owner: string;
}

const UNREAD: Branches = { all: null, current: DEFAULT_BRANCH, standings: {}, error: null, owner: '' };

export const branches = createStore<Branches>(UNREAD);

/** Without any list, nobody waits longer for the first one. It still counts when it comes. */
const PATIENCE_MS = 3000;

const turn = createTurns();
let reading: { owner: string; end: Promise<Branches> } | null = null;

const ownerNow = () => {
  const { corvalenTeamSlug, controlPlaneUrl } = settings.get();
  return JSON.stringify([project.get().root, corvalenTeamSlug, controlPlaneUrl]);
};

/** What is known without asking anybody. */
export function branchesNow(): Branches {
  const owner = ownerNow();
  if (branches.get().owner !== owner) branches.set({ ...UNREAD, owner });
  return branches.get();
}

/** Reads them anew, or waits for whoever does. A failure stands in the answer. */
export function loadBranches(): Promise<Branches> {
  const { owner } = branchesNow();
  if (reading?.owner !== owner) {
    const forget = () => {
      if (reading === own) reading = null;
    };
    const own = { owner, end: read(turn()).finally(forget) };
    reading = own;
  }
  return reading.end;
}

async function read(isNewest: () => boolean): Promise<Branches> {
  let news: Partial<Branches>;
  const patience = setTimeout(() => {
    const { all, error } = branchesNow();
    if (isNewest() && !all && error === null) branches.set({ error: 'The cloud doesn’t answer.' });
  }, PATIENCE_MS);
  try {
    const { branches: all, current, standings } = await bridge.listBranches();
    news = { all, current, standings, error: null };
  } catch (error) {
    news = { error: cloudFailureText(error) };
  } finally {
    clearTimeout(patience);
  }
  if (isNewest()) branches.set(news);
  return branches.get();
}

/** Once there is a list, or none to be had soon. */
export function branchesKnown(): Promise<Branches> {
  return new Promise((resolve) => {
    const stop = branches.subscribe(() => {
      const now = branches.get();
      if (!now.all && now.error === null) return;
      stop();
      resolve(now);
    });
    void loadBranches();
  });
}

/** What was being read is from before. */
function standOn(current: string): void {
  turn();
  reading = null;
  branches.set({ current });
}

export const recordOf = ({ all, current }: Branches, name = current): BranchRecord | undefined =>
  all?.find((branch) => branch.name === name);

/** How a move to another branch has ended. */
export type Move =
  | {
      ok: true;
      name: string;
      /** The folder with copies of what only this disk had. */
      replacedIn?: string | undefined;
      /** What is still to be settled there. */
      remark?: string;
    }
  | (Refusal & {
      /** A name that the cloud takes. */
      proposal?: string;
    });

/**
 * Puts another branch onto the disk. What was changed on one that was only looked at has to be left behind by name:
 * `leavesUnsent`.
 */
export const moveToBranch = (name: string, leavesUnsent = false): Promise<Move> =>
  whileMoving(() => move(name, leavesUnsent));

async function move(name: string, leavesUnsent = false): Promise<Move> {
  try {
    const outcome = await bridge.switchBranch(name, leavesUnsent);
    if (!outcome.ok) return outcome;
    standOn(name);
    noteCopies(outcome.replacedIn);
    const { standing } = outcome;
    if (standing) branches.set({ standings: { ...branches.get().standings, [name]: standing } });
    return { ok: true, name, replacedIn: outcome.replacedIn };
  } finally {
    // What teammates have made may have come along in any case.
    tellReplacedFiles();
  }
}

/** A branch that was cut though the files couldn't move to it, by the name that was asked for. */
let unreached: { asked: string; name: string } | null = null;

/** The name is taken, but by what `startBranch` goes on with. */
export const isUnreached = (name: string): boolean => unreached?.asked === name;

/** Cuts a branch for new work, and moves there. After a refusal the same name goes on from where that has ended. */
export const startBranch = (asked: string): Promise<Move> => whileMoving(() => start(asked));

async function start(asked: string): Promise<Move> {
  if (unreached?.asked === asked) {
    const moved = await move(unreached.name);
    if (moved.ok) unreached = null;
    return moved;
  }
  const before = branchesNow().current;
  try {
    const outcome = await bridge.createBranch(asked);
    if (!outcome.branch) return outcome;
    const { name } = outcome.branch;
    if (outcome.ok) {
      const others = branchesNow().all?.filter((branch) => branch.name !== name) ?? [];
      branches.set({ all: [...others, outcome.branch] });
      standOn(name);
      branches.set({ standings: { ...branches.get().standings, [name]: 'own' } });
      noteCopies(outcome.replacedIn);
      return { ok: true, name, replacedIn: outcome.replacedIn };
    }
    const { current, error } = await loadAnew();
    if (error === null && current === name) return { ok: true, name, remark: outcome.reason };
    unreached = { asked, name };
    return outcome;
  } catch (failure) {
    // The connection may have gone once the files had moved.
    const { current, error } = await loadAnew();
    if (error !== null || current !== asked || current === before) throw failure;
    return { ok: true, name: current };
  } finally {
    tellReplacedFiles();
  }
}

/** From now on the open branch, which was only looked at, gets what is changed here. */
export async function joinOpenBranch(): Promise<void> {
  await bridge.joinBranch();
  const { standings, current } = branches.get();
  branches.set({ standings: { ...standings, [current]: 'joined' } });
}

/** For after a change, which an answer that is under way may not know. */
export function loadAnew(): Promise<Branches> {
  reading = null;
  return loadBranches();
}
