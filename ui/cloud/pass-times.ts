/** In milliseconds, from one pass in the background to the next. */
export const PASS_EVERY_MS = 8000;
/** While the window is minimised. Nobody looks, and what is sent later is sent all the same. */
export const PASS_UNSEEN_MS = 60_000;
