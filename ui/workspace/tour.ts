import { createStore } from '../store/store.ts';
import { type PageId, page, setPage } from './page.ts';

export const TOUR_SEEN_KEY = 'corvalen.tourSeenVersion';
/** One higher when everybody should see the tour again. */
export const TOUR_SEEN_VERSION = 2;

/** Outside a page nothing was seen. */
const isSeen = () => globalThis.localStorage?.getItem(TOUR_SEEN_KEY) === String(TOUR_SEEN_VERSION);

export const tour = createStore({ isOpen: false, isSeen: isSeen(), startedOn: page.get().id as PageId });

export const startTour = () => tour.set({ isOpen: true, startedOn: page.get().id });

/** Starts it for whoever hasn't seen it yet. */
export function offerTour(): void {
  const { isOpen, isSeen } = tour.get();
  if (!isOpen && !isSeen) startTour();
}

/** Whoever has walked to its end is back where it began; who leaves it earlier has found something. */
export function closeTour(isAtEnd = false): void {
  localStorage.setItem(TOUR_SEEN_KEY, String(TOUR_SEEN_VERSION));
  tour.set({ isOpen: false, isSeen: true });
  if (isAtEnd) setPage(tour.get().startedOn);
}
