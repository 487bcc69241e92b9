import { listComponents, listRecipes } from '../../bridge/components.ts';
import { readDesignMd } from '../../bridge/guidance.ts';
import { createStore, createTurns } from '../../store/store.ts';
import { libraryFiles } from '../../workspace/library-files.ts';
import { platforms } from '../../workspace/platforms.ts';

/** What new work on the design system has to know of it. */
export const knownSystem = createStore<{
  components: string[];
  recipes: string[];
  /** What the system is for, in the words of its design brief. */
  purpose: string | undefined;
}>({ components: [], recipes: [], purpose: undefined });

const turn = createTurns();

/** Keeps it true to the active library. Answers how to end that. */
export function followSystem(): () => void {
  let { active } = platforms.get();
  void readSystem();
  const stops = [
    libraryFiles.subscribe(readSystem),
    platforms.subscribe(() => {
      if (active === platforms.get().active) return;
      active = platforms.get().active;
      void readSystem();
    }),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}

async function readSystem(): Promise<void> {
  const isNewest = turn();
  const [components, recipes, purpose] = await Promise.all([
    listComponents().catch(() => []),
    listRecipes().catch(() => []),
    readPurpose().catch(() => knownSystem.get().purpose),
  ]);
  if (isNewest()) knownSystem.set({ components, recipes, purpose });
}

async function readPurpose(): Promise<string | undefined> {
  const brief = await readDesignMd();
  if (!brief) return undefined;
  // Its parser is large, and few projects have a brief.
  return (await import('../../inspiration/design-md.ts')).designMdExcerpt(brief);
}
