import { useEffect, useEffectEvent, useRef } from 'react';
import { useStore } from '../../store/store.ts';
import { page, setPage } from '../../workspace/page.ts';
import { closeTour, offerTour, tour } from '../../workspace/tour.ts';
import { firstRun } from '../flows/first-run.ts';
import { PAGES } from '../pages/pages.tsx';
import { useSituation } from '../pages/situation.ts';
import { ProductTour } from './product-tour.tsx';
import { TOUR_STEPS } from './tour-steps.ts';

/** The tour of the studio, which starts by itself the first time. */
export function Tour() {
  const isOpen = useStore(tour, (now) => now.isOpen);
  const situation = useSituation();
  useOffer();
  // What this project doesn't have would be waited for in the dark.
  const steps = TOUR_STEPS.filter(
    ({ page, tab }) =>
      (!page || (PAGES[page].isThere?.(situation) ?? true)) && (!tab || Boolean(PAGES[tab].tab?.(situation))),
  );
  return <ProductTour open={isOpen} steps={steps} onNavigate={setPage} onClose={closeTour} />;
}

/**
 * At once, but in a new project only when another page is opened after its look was there to be seen: the tour would cover the
 * moment in which it appears.
 */
function useOffer(): void {
  const isLookComing = useIsLookComing();
  const shown = useStore(page, (now) => now.id);
  const before = useRef(isLookComing ? shown : null);
  const offer = useEffectEvent(() => {
    if (!isLookComing) offerTour();
  });
  useEffect(() => {
    if (before.current !== shown) offer();
    before.current = shown;
  }, [shown]);
}

function useIsLookComing(): boolean {
  const isOnTokens = useStore(page, (now) => now.id === 'tokens');
  return useStore(
    firstRun,
    ({ inspiration, stage }) => inspiration !== null || stage === 'running' || (stage === 'shown' && isOnTokens),
  );
}
