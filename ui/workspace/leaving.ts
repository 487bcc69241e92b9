/** What ends with the page, such as the agent's work, is asked about before the page goes. */
import { mayStopAgent } from '../bridge/agent-streams.ts';

const works = new Set<() => boolean>();
const isAtWork = () => [...works].some((isRunning) => isRunning());

/** For the agent's work in any of its conversations. Answers how to take it back. */
export function endsWithPage(isRunning: () => boolean): () => void {
  works.add(isRunning);
  return () => void works.delete(isRunning);
}

/** Before another project, another team or another version takes the place of what is open. */
export const mayLeave = async (): Promise<boolean> => !isAtWork() || (await mayStopAgent());

/** Whoever loads the page anew has asked already. */
let isReload = false;
globalThis.navigation?.addEventListener('navigate', ({ navigationType }) => {
  isReload = navigationType === 'reload';
});
// The shell then keeps the window open and asks.
globalThis.addEventListener?.('beforeunload', (event) => {
  if (isAtWork() && !isReload) event.preventDefault();
});
