import { createStore } from '../store/store.ts';

/** A sentence that waits for the user to have read it. */
export const notice = createStore<{ text: string | null }>({ text: null });

export function showNotice(text: string): void {
  notice.set({ text });
}
