/*
 * Draws a place for every page id, of which at most one is visible. The page store says which page
 * is wanted, and the current situation whether it is there; if it isn't, the user is led to the
 * components or the place stays empty.
 */
import { useLayoutEffect, useState } from 'react';
import { useStore } from '../../store/store.ts';
import { PAGE_IDS, type PageId, page, setPage } from '../../workspace/page.ts';
import { PAGES } from './pages.tsx';
import { useSituation } from './situation.ts';

/** The page shown, and those that are kept behind it. */
export function ShownPages() {
  const shown = useStore(page, (now) => now.id);
  const situation = useSituation();
  const { isThere, isAwaited } = PAGES[shown];
  const isOpen = isThere?.(situation) ?? true;
  // For 'work-orders' while work orders are off, isOpen and isClosed are both false: nothing is
  // shown, and the page appears once they are on.
  const isClosed = !isOpen && !isAwaited;
  // Before the browser paints, so that the closed page never shows.
  useLayoutEffect(() => {
    if (isClosed) setPage('components');
  }, [isClosed]);
  return PAGE_IDS.map((id) => <Place key={id} id={id} isShown={id === shown && isOpen} />);
}

function Place({ id, isShown }: { id: PageId; isShown: boolean }) {
  const { Screen, isKept } = PAGES[id];
  const [wasShown, setWasShown] = useState(isShown);
  // Set while rendering, which makes React render again at once; the test for wasShown keeps that
  // from repeating.
  if (isShown && !wasShown) setWasShown(true);
  if (!isShown && !(isKept && wasShown)) return null;
  const modifier = isShown ? (id === 'components' ? 'app__workspace--studio' : '') : 'app__workspace--hidden';
  return (
    <main className={`app__workspace app__workspace--full app__appear ${modifier}`.trim()}>
      <Screen isShown={isShown} />
    </main>
  );
}
