import { writesSettled } from '../files/atomic-file.ts';

/** Longer than a child takes that refuses to go. Whatever is still open then ends with this process. */
const LIMIT_MS = 10_000;

type Step = () => unknown;

/** In the order of opening. */
const open = new Set<Step>();
const afterwards = new Set<Step>();

/**
 * Belongs on the line that opens a server, a socket, a timer, a child: quitting calls `close` and waits for it. Answers
 * how to take it back, for what may close earlier.
 */
export function closeAtQuit(close: Step): () => void {
  open.add(close);
  return () => void open.delete(close);
}

/** For what may only begin once everything is closed and the windows are gone. */
export function runAfterQuit(step: Step): void {
  afterwards.add(step);
}

/** Closes all that is open at once, also what is opened meanwhile, and lets files that are being written be finished. */
export async function closeEverything(limitMs = LIMIT_MS): Promise<void> {
  const { promise: timeIsUp, resolve } = Promise.withResolvers<void>();
  const timer = setTimeout(resolve, limitMs);
  await Promise.race([closeUntilNothingIsOpen(), timeIsUp]);
  clearTimeout(timer);
  await takeAll(afterwards);
}

async function closeUntilNothingIsOpen(): Promise<void> {
  do {
    await takeAll(open);
    await writesSettled();
  } while (open.size > 0);
}

async function takeAll(steps: Set<Step>): Promise<void> {
  const taken = [...steps];
  steps.clear();
  await Promise.all(taken.map(take));
}

async function take(step: Step): Promise<void> {
  try {
    await step();
  } catch (error) {
    console.error('[quit]', error);
  }
}
