/** What is done with the branches: one thing at a time, and how it goes stands in the stage where it began. */

import { branchesNow } from '../../branches/branches.ts';
import { movement, whileMoving } from '../../branches/movement.ts';
import { cloudFailureText } from '../../bridge/cloud-failure.ts';
import { sync } from '../../cloud/background-sync.ts';
import { createStore } from '../../store/store.ts';

export type Undertaking = 'switch' | 'start' | 'share' | 'latest' | 'add';
export type StageName = 'work' | 'review';

/** In sentences for the designer. */
export interface Said {
  progress: string | null;
  success: string | null;
  /** The branch that `success` says is waiting for review. */
  waiting: string | null;
  error: string | null;
}

const SILENT: Said = { progress: null, success: null, waiting: null, error: null };

/** It lives as long as the window: the agent may combine for minutes, and the page can be left meanwhile. */
export const branchWork = createStore<{ underWay: Undertaking | null } & Record<StageName, Said>>({
  underWay: null,
  work: SILENT,
  review: SILENT,
});

const say = (stage: StageName, said: Partial<Said>) =>
  branchWork.set({ [stage]: { ...branchWork.get()[stage], ...said } });

/** Teammates may have looked at it since it was said to wait. */
export function endWaiting(isWaiting: (branch: string) => boolean): void {
  const { waiting } = branchWork.get().work;
  if (waiting !== null && !isWaiting(waiting)) say('work', { success: null, waiting: null });
}

/** What is over has been read once the page is left. */
export function forgetSaid(): boolean {
  if (branchWork.get().underWay !== null) return false;
  branchWork.set({ work: SILENT, review: SILENT });
  return true;
}

/** Does nothing while something else is under way. What `work` fails with is shown, or `fallback` when that says nothing. */
export async function undertake(
  what: Undertaking,
  stage: StageName,
  fallback: string,
  work: (onProgress: (text: string) => void) => Promise<Partial<Said> | undefined>,
): Promise<void> {
  if (branchWork.get().underWay !== null) return;
  branchWork.set({ underWay: what, work: SILENT, review: SILENT });
  const onProgress = (progress: string) => say(stage, { progress });
  const stop = movement.subscribe(() => {
    const { progress } = movement.get();
    if (progress !== null) onProgress(progress);
  });
  let end: Partial<Said> | undefined;
  try {
    end = await (what === 'share' ? work(onProgress) : whileMoving(() => work(onProgress)));
  } catch (error) {
    end = { error: cloudFailureText(error) || fallback };
  }
  stop();
  const waiting = what === 'share' && end?.success ? branchesNow().current : null;
  say(stage, { ...end, waiting, progress: null });
  branchWork.set({ underWay: null });
}

/** For a refusal, which is shown as a failure is. */
export function refuse(reason: string): never {
  throw new Error(reason);
}

/** The files on disk have changed: what they are now is sent, and its end is shown. */
export const syncSoon = (): void => void sync();
