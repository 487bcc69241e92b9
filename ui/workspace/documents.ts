import { createStore } from '../store/store.ts';
import { type Artifact, artifact } from './artifact.ts';

/** A component or recipe that is open on the stage, with a tab of its own. */
export interface OpenDoc {
  name: string;
  kind: Artifact['artifactKind'];
}

/** What the stage shows of the open document: the live preview, or its spec. */
export type DocView = 'preview' | 'spec';

/** What the library opens, and how. */
export interface LibrarySelection extends OpenDoc {
  view: DocView;
  /** The story to show, for the view "preview". */
  storyId?: string;
}

interface Documents {
  /** Oldest first. */
  open: OpenDoc[];
  /** The one in front: the artifact in hand, once it is on disk. */
  current: OpenDoc | null;
  view: DocView;
  /** The story that the library asked the stage to show. */
  requestedStoryId: string | null;
  /** How often the library was asked to show where a document stands. */
  reveals: number;
}

export const documents = createStore<Documents>({
  open: [],
  current: null,
  view: 'preview',
  requestedStoryId: null,
  reveals: 0,
});

const MAX_DOCUMENTS = 10;

artifact.subscribe(() => {
  const { componentWritten, componentName: name, artifactKind: kind } = artifact.get();
  const next = componentWritten && name ? { name, kind } : null;
  const { current } = documents.get();
  if (next === current || isSameDoc(next, current)) return;
  documents.set({ current: next });
  if (next) giveTab(next);
});

export function giveTab(doc: OpenDoc): void {
  if (!hasTab(doc)) documents.set({ open: [...documents.get().open, doc].slice(-MAX_DOCUMENTS) });
}

/** What belongs to a document, or to the empty studio, is kept under it. */
export const keyOf = (doc: OpenDoc | null): string => (doc ? `${doc.kind} ${doc.name}` : '');

export const hasTab = (doc: OpenDoc): boolean => documents.get().open.some((other) => isSameDoc(doc, other));

export function isSameDoc(one: OpenDoc | null, other: OpenDoc | null): boolean {
  return one !== null && other !== null && one.name === other.name && one.kind === other.kind;
}
