import { createStore } from '../store/store.ts';

/** The number rises whenever files of the library changed: the screens that show them read them again. */
export const libraryFiles = createStore({ version: 0 });

export function refreshLibrary(): void {
  libraryFiles.set({ version: libraryFiles.get().version + 1 });
}
