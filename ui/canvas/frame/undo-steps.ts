export type Args = Record<string, unknown>;
export type Globals = Record<string, string>;

/** What the designer had changed before a change. */
export interface UndoStep {
  args: Args;
  changedGlobals: Globals;
  /** The arg that was changed; null for a change that always is a step of its own. */
  arg: string | null;
  /** When it was last added to. */
  at: number;
}

const MAX_STEPS = 100;
/** Typing and dragging change an arg many times. Changes that follow each other sooner are undone together. */
const PAUSE_MS = 1000;

type Before = Pick<UndoStep, 'args' | 'changedGlobals'>;

export function withStep(steps: UndoStep[], { args, changedGlobals }: Before, arg: string | null): UndoStep[] {
  const at = Date.now();
  const newest = steps.at(-1);
  if (newest && arg !== null && newest.arg === arg && at - newest.at < PAUSE_MS) {
    return [...steps.slice(0, -1), { ...newest, at }];
  }
  return [...steps, { args, changedGlobals, arg, at }].slice(-MAX_STEPS);
}

/** The args go with their story, and the globals stay for the next one. */
export function stepsOfGlobals({
  undoSteps,
  changedGlobals,
}: {
  undoSteps: UndoStep[];
  changedGlobals: Globals;
}): UndoStep[] {
  return undoSteps.flatMap((step, place) => {
    const after = undoSteps[place + 1]?.changedGlobals ?? changedGlobals;
    return step.changedGlobals === after ? [] : [{ ...step, args: {} }];
  });
}
