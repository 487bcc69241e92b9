import { type CanvasStoryEntry, storiesByComponent } from '../../../common/canvas/protocol.ts';
import { isSameValue } from '../../../common/values/records.ts';
import { agentRun, reset, restoreSession, type SessionSnapshot } from '../../agent/run.ts';
import { readComponent, readRecipe } from '../../bridge/components.ts';
import { createStore, createTurns } from '../../store/store.ts';
import { requestPanel } from '../../studio/panel-request.ts';
import { artifact } from '../../workspace/artifact.ts';
import {
  documents,
  giveTab,
  hasTab,
  isSameDoc,
  type LibrarySelection,
  type OpenDoc,
} from '../../workspace/documents.ts';
import { refreshLibrary } from '../../workspace/library-files.ts';
import { libraryLists } from '../../workspace/library-lists.ts';
import { noticeFailure } from '../../workspace/notice.ts';

const turn = createTurns();

let wasRunning = false;
agentRun.subscribe(() => {
  const { isRunning } = agentRun.get();
  // Whatever is still being read would put an end to the run when it comes.
  if (isRunning && !wasRunning) turn();
  wasRunning = isRunning;
});

/** Opens what `read` answers, unless something else was asked for in the meantime. Answers whether it did. */
export async function openSnapshot(read: () => Promise<SessionSnapshot>): Promise<boolean> {
  const isNewest = turn();
  const snapshot = await read();
  if (!isNewest()) return false;
  restoreSession(snapshot);
  return true;
}

/** While the agent is at work, what it works on stays in hand. */
export async function selectArtifact({ view, storyId, name, kind }: LibrarySelection): Promise<void> {
  const { current } = documents.get();
  const isCurrent = isSameDoc({ name, kind }, current);
  if (!isCurrent && agentRun.get().isRunning) return;
  documents.set({ view, requestedStoryId: view === 'preview' ? (storyId ?? null) : null });
  if (!isCurrent) {
    await openSnapshot(() => readArtifact({ name, kind })).catch(noticeFailure(`Unable to open "${name}"`));
    return;
  }
  // Whatever is still being read is no longer wanted.
  turn();
  if (current) giveTab(current);
}

/** Shows a story in the component or recipe that it belongs to. */
export function openOwner(story: CanvasStoryEntry): Promise<void> {
  const { components, recipes } = libraryLists.get();
  const listed = [
    ...(components ?? []).map((name): OpenDoc => ({ name, kind: 'component' })),
    ...recipes.map((name): OpenDoc => ({ name, kind: 'recipe' })),
  ];
  const storiesOf = storiesByComponent(
    [story],
    listed.map(({ name }) => name),
  );
  const owner = listed.find(({ name }) => storiesOf(name).length > 0);
  const doc = owner ?? { name: story.componentName, kind: 'component' };
  return selectArtifact({ ...doc, view: 'preview', storyId: story.id });
}

export async function readArtifact(doc: OpenDoc): Promise<SessionSnapshot> {
  return snapshotOf(doc, await (doc.kind === 'recipe' ? readRecipe(doc.name) : readComponent(doc.name)));
}

interface ArtifactTexts {
  tsx: string;
  css: string;
  stories: string;
  spec: string;
}

export function snapshotOf({ name, kind }: OpenDoc, { tsx, css, stories, spec }: ArtifactTexts): SessionSnapshot {
  const component = { tsx, css, stories };
  return { artifactKind: kind, componentName: name, component, spec: spec || `name: ${name}`, chatMessages: [] };
}

/** The document in front gives way to its right neighbour, or else to its left one. */
export async function closeDocuments(closed: OpenDoc[]): Promise<void> {
  const isLeft = (doc: OpenDoc) => !closed.some((other) => isSameDoc(doc, other));
  const { open: before, current } = documents.get();
  documents.set({ open: before.filter(isLeft) });
  if (!current || isLeft(current)) return;
  const place = before.findIndex((doc) => isSameDoc(doc, current));
  const next = before.slice(place + 1).find(isLeft) ?? before.slice(0, place).findLast(isLeft);
  if (!next) return resetStudio();
  await selectArtifact({ ...next, view: 'preview' });
  // The neighbour can't be read.
  if (documents.get().current === current && !hasTab(current)) reset();
}

export async function revealInLibrary(doc: OpenDoc): Promise<void> {
  requestPanel('library');
  documents.set({ reveals: documents.get().reveals + 1 });
  if (!isSameDoc(doc, documents.get().current)) await selectArtifact({ ...doc, view: 'preview' });
}

/** After a component was deleted. */
export async function dropComponent(name: string): Promise<void> {
  const deleted: OpenDoc = { name, kind: 'component' };
  refreshLibrary();
  const wasInFront = isSameDoc(deleted, documents.get().current);
  const closing = closeDocuments([deleted]);
  // The neighbour may take a moment to come.
  if (wasInFront) reset();
  await closing;
}

/** After the project's files were replaced under the studio. */
export async function reloadArtifact(): Promise<void> {
  const { current } = documents.get();
  if (!current) return;
  const snapshot = await readArtifact(current).catch(() => null);
  // What can't be read now may be whole: a missing file reads as an empty one.
  if (!snapshot || documents.get().current !== current) return;
  if (snapshot.component?.tsx) artifact.set({ component: snapshot.component, spec: snapshot.spec });
  else await closeDocuments([current]);
}

/** For files that may have been edited elsewhere. A run knows what it writes. */
export async function refreshFiles(): Promise<void> {
  const { current } = documents.get();
  if (!current || agentRun.get().isRunning) return;
  const before = artifact.get().component;
  const { component } = await readArtifact(current);
  const isNews = component?.tsx && !isSameValue(component, before);
  if (isNews && artifact.get().component === before) artifact.set({ component });
}

/** Back to nothing in hand. */
export function resetStudio(): void {
  turn();
  reset();
}

/** How often the designer has begun something new. */
export const newWork = createStore({ count: 0 });

/** Puts away what is in hand, for something new. */
export function startNewWork(): void {
  requestPanel('agent', true);
  resetStudio();
  newWork.set({ count: newWork.get().count + 1 });
}
