import type { NodeNpmCheck } from '../../common/account/settings.ts';
import { saveSettings, validateNodeNpm } from '../bridge/settings.ts';
import { createStore, createTurns } from '../store/store.ts';
import { mirrorSettings, settings } from './settings.ts';

/** Whether the chosen Node.js and npm can run the libraries' tools. Null until that is known. */
export const nodeCheck = createStore<{ result: NodeNpmCheck | null; isDismissed: boolean }>({
  result: null,
  isDismissed: false,
});

export const isNodeSound = ({ nodeOk, npmOk }: NodeNpmCheck): boolean => nodeOk && npmOk;

const turn = createTurns();

export async function checkNode(): Promise<void> {
  const isNewest = turn();
  const result = await validateNodeNpm(settings.get().useSystemNode).catch(() => null);
  if (isNewest()) nodeCheck.set({ result });
}

let checkedChoice: boolean | null = null;

/** Looks when the other runtime is chosen, and when the user comes back to a complaint, perhaps having mended it. */
export function watchNode(): () => void {
  const look = () => {
    const { useSystemNode } = settings.get();
    if (useSystemNode === checkedChoice) return;
    checkedChoice = useSystemNode;
    nodeCheck.set({ isDismissed: false });
    void checkNode();
  };
  const lookAgain = () => {
    const { result } = nodeCheck.get();
    if (result && !isNodeSound(result)) void checkNode();
  };
  look();
  const stop = settings.subscribe(look);
  window.addEventListener('focus', lookAgain);
  return () => {
    stop();
    window.removeEventListener('focus', lookAgain);
  };
}

export async function chooseBundledNode(): Promise<void> {
  await saveSettings({ useSystemNode: false });
  mirrorSettings({ useSystemNode: false });
}
