/*
 * Checks Node and npm through the bridge and stores the answer, null if the call fails.
 */
import type { NodeNpmCheck } from '../../../common/settings.ts';
import { validateNodeNpm } from '../../bridge/settings.ts';
import { createStore } from '../../store/store.ts';

export const nodeCheck = createStore<{ result: NodeNpmCheck | null; isDismissed: boolean }>({
  result: null,
  isDismissed: false,
});

export async function checkNode(useSystemNode: boolean): Promise<void> {
  const result = await validateNodeNpm(useSystemNode).catch(() => null);
  // `set` merges, so `isDismissed` survives a new check.
  nodeCheck.set({ result });
}
