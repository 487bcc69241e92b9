import { agentRun } from '../../agent/run.ts';
import { isSpecSaved, saveSpec } from '../../components/spec-saving.ts';
import { artifact } from '../../workspace/artifact.ts';
import { documents } from '../../workspace/documents.ts';
import { readArtifact } from './documents.ts';

export function changeSpec(componentName: string, text: string): void {
  // A field that is left for another document saves itself when that one is already in hand.
  if (artifact.get().componentName === componentName) artifact.set({ spec: text });
  void saveSpec(componentName, text);
}

/** Reads the open spec again, and drops what couldn't be saved of it. */
export async function reloadSpec(): Promise<void> {
  const { current } = documents.get();
  const { spec } = artifact.get();
  if (!current) return;
  const snapshot = await readArtifact(current).catch(() => null);
  if (snapshot && documents.get().current === current && artifact.get().spec === spec)
    artifact.set({ spec: snapshot.spec });
}

/** For a file that may have been edited elsewhere: the next edit here would undo that. */
export async function refreshSpec(): Promise<void> {
  const { componentName, spec } = artifact.get();
  if (!agentRun.get().isRunning && (await isSpecSaved(componentName, spec))) await reloadSpec();
}
