/** While another branch's files take the place of those here. What was made meanwhile would belong to neither. */
import type { CopyProgress } from '../../common/sync/branches.ts';
import { onCopyProgress } from '../bridge/branches.ts';
import { createStore } from '../store/store.ts';

export const movement = createStore<{ isUnderWay: boolean; progress: string | null }>({
  isUnderWay: false,
  progress: null,
});

/** One may be part of another. */
let depth = 0;

export async function whileMoving<End>(work: () => Promise<End>): Promise<End> {
  depth += 1;
  movement.set({ isUnderWay: true });
  const stop = depth === 1 ? onCopyProgress((now) => movement.set({ progress: progressText(now) })) : () => {};
  try {
    return await work();
  } finally {
    stop();
    depth -= 1;
    if (depth === 0) movement.set({ isUnderWay: false, progress: null });
  }
}

/** Calls once nothing is under way any more. */
export function onceMoved(then: () => void): void {
  const stop = movement.subscribe(() => {
    if (movement.get().isUnderWay) return;
    stop();
    then();
  });
}

function progressText(progress: CopyProgress): string {
  switch (progress.step) {
    case 'sending':
      return 'Sending what you changed here…';
    case 'fetching':
      return `Fetching files: ${progress.done.toLocaleString('en')} of ${progress.total.toLocaleString('en')}…`;
    case 'placing':
      return 'Putting the files in their places…';
  }
}
