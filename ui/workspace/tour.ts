import { createStore } from '../store/store.ts';

export const TOUR_SEEN_KEY = 'corvalen.tourSeenVersion';
/** One higher when everybody should see the tour again. */
export const TOUR_SEEN_VERSION = 2;

/** Outside a page nothing was seen. */
const isSeen = () => globalThis.localStorage?.getItem(TOUR_SEEN_KEY) === String(TOUR_SEEN_VERSION);

export const tour = createStore({ isOpen: false, isSeen: isSeen() });

export const startTour = () => tour.set({ isOpen: true });

/** Starts it for whoever hasn't seen it yet. */
export function offerTour(): void {
  if (!tour.get().isSeen) startTour();
}

export function closeTour(): void {
  localStorage.setItem(TOUR_SEEN_KEY, String(TOUR_SEEN_VERSION));
  tour.set({ isOpen: false, isSeen: true });
}
