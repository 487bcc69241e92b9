import { failureText } from '../../../common/text/failure-text.ts';
import type { Store } from '../../store/store.ts';

/**
 * Sets one field for as long as the work takes, unless another action has taken it over by then. A failure shows its
 * sentence.
 */
export async function during<State extends { error: string }, Name extends keyof State>(
  state: Store<State>,
  name: Name,
  value: State[Name],
  rest: State[Name],
  work: () => Promise<void>,
): Promise<void> {
  const set = (change: object) => state.set(change as Partial<State>);
  set({ [name]: value });
  try {
    await work();
  } catch (error) {
    set({ error: failureText(error) });
  }
  if (state.get()[name] === value) set({ [name]: rest });
}
