import type { FoundLibrary } from '../../common/platforms/found-library.ts';
import { adoptLibrary, findLibrary } from '../bridge/platforms.ts';
import { createStore } from '../store/store.ts';
import { refreshLibrary } from './library-files.ts';
import { setUpPlatform } from './platform-job.ts';
import { loadPlatforms, platforms } from './platforms.ts';

interface LibraryOffer {
  /** A library that the project brings along, while the user decides whether to use it. */
  library: FoundLibrary | null;
  /** Sets up a new one instead. Null where there is one already. */
  setUpNew: (() => Promise<void>) | null;
}

export const libraryOffer = createStore<LibraryOffer>({ library: null, setUpNew: null });

/**
 * Sets up a platform's library, unless the project may have one already: then the user is asked first. Answers whether
 * the work has begun.
 */
export async function setUpOrOffer(platformId: string, customElementPrefix?: string): Promise<boolean> {
  const platform = platforms.get().all.find(({ id }) => id === platformId);
  const isNew = !platform?.initialized && !platform?.awaitingSetup;
  const { library } = (isNew && (await findLibrary(platformId).catch(() => null))) || { library: null };
  const setUpNew = () => setUpPlatform(platformId, customElementPrefix);
  if (library) libraryOffer.set({ library, setUpNew });
  else await setUpNew();
  return library === null;
}

/** Asks which library of the project the active platform shall use from now on. */
export async function offerOtherLibrary(componentsFolder: string): Promise<void> {
  const { active } = platforms.get();
  const own = await findLibrary(active, componentsFolder);
  const { library } = own.library ? own : await findLibrary(active);
  if (!library) throw new Error('No component library was found in this project.');
  libraryOffer.set({ library, setUpNew: null });
}

export async function takeOfferedLibrary({ platformId, componentsFolder }: FoundLibrary): Promise<void> {
  await adoptLibrary(platformId, componentsFolder);
  libraryOffer.set({ library: null });
  await loadPlatforms();
  refreshLibrary();
}
