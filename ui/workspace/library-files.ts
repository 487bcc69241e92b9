import { createStore } from '../store/store.ts';

/** The number rises whenever files of the library changed: the screens that show them read them again. */
export const libraryFiles = createStore({ version: 0 });

export function refreshLibrary(): void {
  libraryFiles.set({ version: libraryFiles.get().version + 1 });
}

/** The number rises with each sync that has sent or received something. */
export const exchanges = createStore({ count: 0 });

/** The number rises whenever the project's files were replaced under the studio, as git does on another branch. */
export const replacedFiles = createStore({ version: 0 });

export function tellReplacedFiles(): void {
  replacedFiles.set({ version: replacedFiles.get().version + 1 });
  refreshLibrary();
}

/**
 * Reads now, and whenever somebody may have changed the project: the studio, a teammate, or an editor and git, whose changes
 * the next sync sends. Without the cloud they show once the user comes back to the window. Answers how to end that.
 */
export function followProject(read: () => unknown): () => void {
  read();
  const stops = [libraryFiles.subscribe(read), exchanges.subscribe(read)];
  window.addEventListener('focus', read);
  return () => {
    for (const stop of stops) stop();
    window.removeEventListener('focus', read);
  };
}

/** For the end of a message: where to find what was replaced here though the cloud didn't have it. */
export const whereCopiesLie = (replacedIn: string | null | undefined) =>
  replacedIn ? ` What was here before is kept for 30 days in the project’s folder ${replacedIn}.` : '';

/** The folders with such copies. A message that names one is gone with the next; the Releases page goes on naming them. */
export const keptCopies = createStore<{ folders: readonly string[] }>({ folders: [] });

export function noteCopies(folder: string | null | undefined): void {
  const { folders } = keptCopies.get();
  if (folder && !folders.includes(folder)) keptCopies.set({ folders: [...folders, folder] });
}
