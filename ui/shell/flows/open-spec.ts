import { isSpecSaved, saveSpec } from '../../components/components.tsx';
import { documents, readArtifact } from './documents.ts';
import { session } from './session.ts';

export function changeSpec(componentName: string, text: string): void {
  // A field that is left for another document saves itself when that one is already in hand.
  if (session.get().componentName === componentName) session.set({ spec: text });
  void saveSpec(componentName, text);
}

/** Reads the open spec again, and drops what couldn't be saved of it. */
export async function reloadSpec(): Promise<void> {
  const { current } = documents.get();
  const { spec } = session.get();
  if (!current) return;
  const snapshot = await readArtifact(current).catch(() => null);
  if (snapshot && documents.get().current === current && session.get().spec === spec)
    session.set({ spec: snapshot.spec });
}

/** For a file that may have been edited elsewhere: the next edit here would undo that. */
export async function refreshSpec(): Promise<void> {
  const { componentName, spec, isRunning } = session.get();
  if (!isRunning && (await isSpecSaved(componentName, spec))) await reloadSpec();
}
