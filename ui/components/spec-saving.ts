import { writeSpec } from '../bridge/components.ts';
import { createStore, useStore } from '../store/store.ts';

interface Refusal {
  text: string;
  reason: string;
}

/** By component name: the last text of each that did not reach its file. */
const refusals = createStore<Record<string, Refusal | undefined>>({});

let lastSave: Promise<void> = Promise.resolve();

/** Writes one text after the other. A failure is not thrown: `useSpecSaveError` tells it for as long as the text shows. */
export function saveSpec(name: string, text: string): Promise<void> {
  lastSave = lastSave.then(async () => {
    try {
      await writeSpec(name, text);
      refusals.set({ [name]: undefined });
    } catch (error) {
      refusals.set({ [name]: { text, reason: (error as Error).message } });
    }
  });
  return lastSave;
}

/** Whether the file holds this text, once everything that is on its way there has arrived. */
export async function isSpecSaved(name: string, text: string): Promise<boolean> {
  await lastSave;
  return refusals.get()[name]?.text !== text;
}

/** Why this text of the component's spec isn't in its file; null when nothing speaks against it. */
export function useSpecSaveError(name: string, text: string): string | null {
  return useStore(refusals, (now) => (now[name]?.text === text ? (now[name]?.reason ?? null) : null));
}
