import { setImmediate as othersTurn } from 'node:timers/promises';

/** Another's read of a small file takes several turns, and each of them waits for as long. */
const BUSY_MS = 4;

/** For long work that never waits for anything. What it answers belongs after each piece, and lets others have their turn. */
export function takingPauses(): () => Promise<void> {
  let busySince = performance.now();
  return async () => {
    if (performance.now() - busySince < BUSY_MS) return;
    await othersTurn();
    busySince = performance.now();
  };
}
