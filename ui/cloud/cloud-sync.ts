/** How the open project stands with the cloud, and what the user decides about it. */
import type { ComponentConflict, FileChoice } from '../../common/sync/components.ts';
import { isSameValue } from '../../common/values/records.ts';
import { cloudFailureText } from '../bridge/cloud-failure.ts';
import { createStore } from '../store/store.ts';
import { tellReplacedFiles } from '../workspace/library-files.ts';
import { onceNobodyTypes } from '../workspace/typing.ts';
import { type ConflictChoice, conflictKey, mergeConflicts } from './conflicts/conflict-list.ts';

export { type ConflictChoice, conflictKey } from './conflicts/conflict-list.ts';

/** What came of a decision, in a sentence for the user. */
export interface DecisionEnd {
  isFailure: boolean;
  text: string;
}

export interface CloudSync {
  /** What this user and a teammate have both changed: one entry for each unit of a platform. */
  conflicts: readonly ComponentConflict[];
  /** The choices that are being carried out, by `conflictKey`. */
  resolving: Readonly<Record<string, ConflictChoice>>;
  /** How the last decisions ended, until the next one begins. */
  decisionEnds: readonly DecisionEnd[];
  isDialogOpen: boolean;
}

export const cloudSync = createStore<CloudSync>({
  conflicts: [],
  resolving: {},
  decisionEnds: [],
  isDialogOpen: false,
});

/**
 * For whoever has synced everything: what isn't reported any more was settled elsewhere, or belongs to another branch.
 * The first conflicts bring up the dialog once nobody types; closed, it stays away until all are settled.
 */
export function reportConflicts(reported: readonly ComponentConflict[]): void {
  const { conflicts } = cloudSync.get();
  const keys = new Set(reported.map(conflictKey));
  const now = mergeConflicts(conflicts, reported).filter((conflict) => keys.has(conflictKey(conflict)));
  if (!isSameValue(now, conflicts)) cloudSync.set({ conflicts: now });
  if (conflicts.length > 0 || now.length === 0) return;
  onceNobodyTypes(() => {
    if (cloudSync.get().conflicts.length > 0) showConflicts();
  });
}

/** What was told of earlier decisions has been read once the dialog is closed. */
export function showConflicts(isDialogOpen = true): void {
  cloudSync.set({ isDialogOpen, ...(!isDialogOpen && { decisionEnds: [] }) });
}

let pass: Promise<unknown> = Promise.resolve();

/** For whoever begins a pass: what is decided from here on is carried out after it. */
export function holdDecisions(until: Promise<unknown>): void {
  pass = until;
}

const decisions = new Set<Promise<void>>();

/** Whether a decision is being carried out. A pass that nobody has asked for gives way to it. */
export const isDeciding = (): boolean => decisions.size > 0;

/** For a pass that the user has asked for. */
export async function decisionsCarriedOut(): Promise<void> {
  while (decisions.size > 0) await Promise.all(decisions);
}

/**
 * Carries out what the user has chosen. How that ended stands in the store, and the dialog says so. `chosen` names the
 * files that go with what the agent combines.
 */
export function decideConflict(
  conflict: ComponentConflict,
  choice: ConflictChoice,
  chosen?: FileChoice,
): Promise<void> {
  const key = conflictKey(conflict);
  const { resolving } = cloudSync.get();
  if (resolving[key]) return Promise.resolve();
  cloudSync.set({ resolving: { ...resolving, [key]: choice }, decisionEnds: [] });
  const decision = carryOut(conflict, choice, chosen).finally(() => decisions.delete(decision));
  decisions.add(decision);
  return decision;
}

async function carryOut(conflict: ComponentConflict, choice: ConflictChoice, chosen?: FileChoice): Promise<void> {
  const key = conflictKey(conflict);
  let reported: readonly ComponentConflict[] = [conflict];
  let ends: DecisionEnd[];
  try {
    await pass.catch(() => {});
    const { resolveSyncConflict } = await import('./conflicts/resolve-conflict.ts');
    const outcome = await resolveSyncConflict(conflict, choice, chosen);
    reported = outcome.conflicts;
    ends = [{ isFailure: outcome.isFailure ?? false, text: outcome.notice }];
  } catch (error) {
    ends = [{ isFailure: true, text: cloudFailureText(error) }];
  }
  const { conflicts, resolving, decisionEnds } = cloudSync.get();
  const isOpen = (listed: ComponentConflict) =>
    conflictKey(listed) !== key || reported.some((other) => conflictKey(other) === key);
  const { [key]: _, ...others } = resolving;
  cloudSync.set({
    conflicts: mergeConflicts(conflicts, reported).filter(isOpen),
    resolving: others,
    decisionEnds: [...decisionEnds, ...ends],
    // It may have been closed while the agent was at work.
    isDialogOpen: true,
  });
  // A failure can come after the files were written.
  tellReplacedFiles();
}
