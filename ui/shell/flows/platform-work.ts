import { documents } from '../../workspace/documents.ts';
import { setPage } from '../../workspace/page.ts';
import { changePlatform, chosenLibrary, platforms } from '../../workspace/platforms.ts';
import { resetStudio } from './documents.ts';

/** The agent takes over the platform with the window's next update. */
const AFTER_A_SWITCH = 100;

/** Begins once its platform is the active one, and never on another. */
let waiting: { platformId: string; start: () => void } | null = null;
let timer: ReturnType<typeof setTimeout>;

/** Leads to the components page of a platform and begins the work there. Fails, and begins nothing, when the switch does. */
export async function startOnPlatform(platformId: string, start: () => void): Promise<void> {
  if (platformId === platforms.get().active) {
    waiting = null;
    setPage('components');
    start();
    return;
  }
  const work = { platformId, start };
  waiting = work;
  try {
    await changePlatform(platformId);
    if (platforms.get().active !== platformId)
      throw new Error(`Platform "${platformId}" did not become the active one`);
  } catch (error) {
    if (waiting === work) waiting = null;
    throw error;
  }
  setPage('components');
}

let lastActive = platforms.get().active;
let lastLibrary = chosenLibrary(platforms.get());
platforms.subscribe(() => {
  const { active } = platforms.get();
  const library = chosenLibrary(platforms.get());
  const isSame = active === lastActive && (library === lastLibrary || lastLibrary === null);
  lastActive = active;
  lastLibrary = library;
  // What is open would be written into the other library.
  if (isSame) return;
  documents.set({ open: [], requestedStoryId: null });
  resetStudio();
  clearTimeout(timer);
  if (waiting?.platformId !== active) waiting = null;
  const work = waiting;
  timer = setTimeout(() => {
    if (!work || waiting !== work) return;
    waiting = null;
    work.start();
  }, AFTER_A_SWITCH);
});
