import { failureText } from '../../common/failure-text.ts';
import { createStore } from '../store/store.ts';

/** A sentence that waits for the user to have read it. */
export const notice = createStore<{ text: string | null }>({ text: null });

export function showNotice(text: string): void {
  notice.set({ text });
}

/** For a `catch`: tells what couldn't be done, and why. */
export const noticeFailure = (what: string) => (reason: unknown) => showNotice(`${what}: ${failureText(reason)}`);
