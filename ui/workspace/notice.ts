import { failureText } from '../../common/text/failure-text.ts';
import { createStore } from '../store/store.ts';

/** A sentence that waits for the user to have read it. */
export const notice = createStore<{ text: string | null; title: string }>({ text: null, title: '' });

export function showNotice(text: string, title = 'That didn’t work'): void {
  notice.set({ text, title });
}

/** For a `catch`: tells what couldn't be done, and why. */
export const noticeFailure = (what: string) => (reason: unknown) => showNotice(`${what}: ${failureText(reason)}`);
