/** What is about to be changed. A suggested branch name is made from it. */
export interface EditIntent {
  kind?: 'new' | 'recipe' | 'change';
  /** The component, brand or other thing that the work is about. */
  name?: string;
  /** The user's request, or a few words for the action. */
  prompt?: string;
}

/** Runs the work as soon as the user may edit, which can be later. When they would rather not, `onDropped` runs instead. */
export type WorkGate = (intent: EditIntent, work: () => void, onDropped?: () => void) => void;

let gate: WorkGate | null = null;

/** Every change that a screen starts asks here first. Without a gate it begins at once. */
export const requestWork: WorkGate = (intent, work, onDropped) => (gate ? gate(intent, work, onDropped) : work());

/** Has the gate decide from here on. Answers a function that takes it away. */
export function guardWork(next: WorkGate): () => void {
  gate = next;
  return () => {
    if (gate === next) gate = null;
  };
}
