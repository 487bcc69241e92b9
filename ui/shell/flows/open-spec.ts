import { agentRun } from '../../agent/run.ts';
import { dropUnsaved, saveAgain, saveSpec, withUnsaved } from '../../components/spec-saving.ts';
import { type Artifact, artifact } from '../../workspace/artifact.ts';
import { documents } from '../../workspace/documents.ts';
import { readArtifact } from './documents.ts';

/** `before` is the text that the edit was made in. */
export async function changeSpec(name: string, text: string, before: string): Promise<void> {
  // A field that is left for another document saves itself when that one is already in hand.
  if (isInHand(name) && artifact.get().spec === before) artifact.set({ spec: text });
  await show(name, saveSpec(name, text, before));
}

/** Puts what couldn't be saved into the file, also in the place of what others have written there. */
export async function saveSpecAgain(name: string): Promise<void> {
  await show(name, saveAgain(name));
}

/** Gives up what couldn't be saved. */
export async function dropSpecEdits(name: string): Promise<void> {
  dropUnsaved(name);
  await refreshSpec();
}

/** For a file that may have been edited elsewhere. */
export async function refreshSpec(): Promise<void> {
  const { current } = documents.get();
  if (!current || agentRun.get().isRunning) return;
  const read = async () => (await readArtifact(current)).spec;
  const reading = current.kind === 'component' ? withUnsaved(current.name, read) : read();
  await show(
    current.name,
    reading.catch(() => null),
    current.kind,
  );
}

/** Unless another one has come meanwhile. */
async function show(name: string, coming: Promise<string | null>, kind?: Artifact['artifactKind']): Promise<void> {
  const shown = artifact.get().spec;
  const spec = await coming;
  if (spec !== null && isInHand(name, kind) && artifact.get().spec === shown) artifact.set({ spec });
}

function isInHand(name: string, kind: Artifact['artifactKind'] = 'component'): boolean {
  const { componentName, artifactKind } = artifact.get();
  return componentName === name && artifactKind === kind;
}
