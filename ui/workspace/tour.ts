import { createStore } from '../store/store.ts';

export const TOUR_SEEN_KEY = 'corvalen.tourSeenVersion';
/** One higher when everybody should see the tour again. */
export const TOUR_SEEN_VERSION = 2;

export const tour = createStore({ isOpen: false });

export const startTour = () => tour.set({ isOpen: true });

/** Starts it for whoever hasn't seen it yet. */
export function offerTour(): void {
  if (localStorage.getItem(TOUR_SEEN_KEY) !== String(TOUR_SEEN_VERSION)) startTour();
}

export function closeTour(): void {
  tour.set({ isOpen: false });
  localStorage.setItem(TOUR_SEEN_KEY, String(TOUR_SEEN_VERSION));
}
