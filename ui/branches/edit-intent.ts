/** What is about to be changed. A suggested branch name is made from it. */
export interface EditIntent {
  kind?: 'new' | 'recipe' | 'change';
  /** The component, brand or other thing that the work is about. */
  name?: string;
  /** The user's request, or a few words for the action. */
  prompt?: string;
}

/** Runs the work as soon as the user may edit, which can be later or never. */
export type BeforeWork = (intent: EditIntent, work: () => void) => void;

export const proceedImmediately: BeforeWork = (_intent, work) => work();
