import { useEffect } from 'react';
import { useStore } from '../../store/store.ts';
import { setPage } from '../../workspace/page.ts';
import { closeTour, offerTour, tour } from '../../workspace/tour.ts';
import { ProductTour } from './product-tour.tsx';
import { TOUR_STEPS } from './tour-steps.ts';

/** The tour of the studio, which starts by itself the first time. */
export function Tour() {
  const isOpen = useStore(tour, (now) => now.isOpen);
  useEffect(offerTour, []);
  return <ProductTour open={isOpen} steps={TOUR_STEPS} onNavigate={setPage} onClose={closeTour} />;
}
