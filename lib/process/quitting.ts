import { writesSettled } from '../files/atomic-file.ts';

/** Longer than a child takes that refuses to go. Whatever is still open then ends with this process. */
const LIMIT_MS = 10_000;
/** The part of the limit in which work that is under way may finish. */
const FINISHING_SHARE = 0.4;

/** `worked` resolves once the work that was under way is finished, or has had its time. */
type Step = (worked: Promise<void>) => unknown;

/** In the order of opening. */
const open = new Set<Step>();
const afterwards = new Set<Step>();
const underWay = new Set<Promise<unknown>>();
/** Tells quitting of what is opened meanwhile. */
let whenOpened = () => {};

/**
 * Belongs on the line that opens a server, a socket, a timer, a child: quitting calls `close` and waits for it. Answers
 * how to take it back, for what may close earlier.
 */
export function closeAtQuit(close: Step): () => void {
  open.add(close);
  whenOpened();
  return () => void open.delete(close);
}

/** For what may only begin once everything is closed and the windows are gone. */
export function runAfterQuit(step: Step): void {
  afterwards.add(step);
}

/** For what the user has asked for: broken off, it could leave changes where nobody looks for them. */
export function finishBeforeQuit<Result>(work: Promise<Result>): Promise<Result> {
  underWay.add(work);
  const leave = () => void underWay.delete(work);
  work.then(leave, leave);
  return work;
}

/** Closes all that is open at once, also what is opened meanwhile, and lets files that are being written be finished. */
export async function closeEverything(limitMs = LIMIT_MS): Promise<void> {
  const { promise: timeIsUp, resolve } = Promise.withResolvers<void>();
  const timer = setTimeout(resolve, limitMs);
  await Promise.race([closeUntilNothingIsOpen(AbortSignal.timeout(limitMs * FINISHING_SHARE)), timeIsUp]);
  clearTimeout(timer);
  await takeAll(afterwards);
}

async function closeUntilNothingIsOpen(patience: AbortSignal): Promise<void> {
  let isSettled = false;
  do {
    const worked = workFinished(patience);
    await Promise.all([worked, takeAll(open, worked)]);
    // Work on a file may open something itself and wait for that.
    const opened = new Promise<boolean>((resolve) => {
      whenOpened = () => resolve(false);
      if (open.size > 0) whenOpened();
    });
    isSettled = await Promise.race([writesSettled().then(() => true), opened]);
  } while (!isSettled || open.size > 0 || (underWay.size > 0 && !patience.aborted));
}

async function workFinished(patience: AbortSignal): Promise<void> {
  const timeIsUp = new Promise((resolve) => patience.addEventListener('abort', resolve));
  while (underWay.size > 0 && !patience.aborted) await Promise.race([Promise.allSettled(underWay), timeIsUp]);
}

async function takeAll(steps: Set<Step>, worked = Promise.resolve()): Promise<void> {
  const taken = [...steps];
  steps.clear();
  await Promise.all(taken.map((step) => take(step, worked)));
}

async function take(step: Step, worked: Promise<void>): Promise<void> {
  try {
    await step(worked);
  } catch (error) {
    console.error('[quit]', error);
  }
}
