import { createStore } from '../store/store.ts';

/** What the designer is writing to the agent. There is one such text, whichever field it is typed in. */
export interface RequestDraft {
  text: string;
  images: readonly { dataUrl: string; name: string }[];
  /** What the studio adds below the designer's words, for the model alone. */
  addition: string;
}

/** Where the text shows: in the bar below the stage, or in the agent's panel. It follows the focus. */
export type DraftPlace = 'bar' | 'panel';

export const EMPTY_DRAFT: RequestDraft = { text: '', images: [], addition: '' };

export const requestDraft = createStore<RequestDraft & { place: DraftPlace }>({ ...EMPTY_DRAFT, place: 'bar' });

const isEmpty = ({ text, images }: RequestDraft) => text.trim() === '' && images.length === 0;

/** Takes what was written out of the field, to be sent. */
export function takeDraft(): RequestDraft {
  const { text, images, addition } = requestDraft.get();
  requestDraft.set(EMPTY_DRAFT);
  return { text, images, addition };
}

/** Puts back what couldn't be sent, unless something else was written there since. */
export function giveBackDraft(draft: RequestDraft): void {
  if (isEmpty(requestDraft.get())) requestDraft.set(draft);
}
