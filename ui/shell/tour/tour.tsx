import { useEffect } from 'react';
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
  const isWaiting = useIsLookComing();
  useEffect(() => {
    if (!isWaiting) offerTour();
  }, [isWaiting]);
  // What this project doesn't have would be waited for in the dark.
  const steps = TOUR_STEPS.filter(
    ({ page, tab }) =>
      (!page || (PAGES[page].isThere?.(situation) ?? true)) && (!tab || Boolean(PAGES[tab].tab?.(situation))),
  );
  return <ProductTour open={isOpen} steps={steps} onNavigate={setPage} onClose={closeTour} />;
}

/** It would cover the moment in which the look of a new project appears. */
function useIsLookComing(): boolean {
  const isOnTokens = useStore(page, (now) => now.id === 'tokens');
  return useStore(
    firstRun,
    ({ inspiration, stage }) => inspiration !== null || stage === 'running' || (stage === 'shown' && isOnTokens),
  );
}
