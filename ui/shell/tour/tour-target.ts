import type { Rectangle } from './place-tour-card.ts';

const TOUR_POLL_MS = 80;
const TOUR_TARGET_WAIT_MS = 2000;
const TOUR_REMEASURE_MS = 300;

interface Reports {
  /** At first, and whenever the target or the window has changed. */
  onPlace: (place: Rectangle) => void;
  /** The target isn't there yet. */
  onWait: () => void;
  onMissing: () => void;
}

/** Brings the target into view as soon as it is on the screen, then follows it. Answers a function that ends both. */
export function followTarget(selector: string, { onPlace, onWait, onMissing }: Reports): () => void {
  const deadline = performance.now() + TOUR_TARGET_WAIT_MS;
  let stop = () => {};
  const look = () => {
    const target = shownElement(selector);
    if (target) {
      target.scrollIntoView({ block: 'nearest', inline: 'nearest' });
      stop = reportPlace(selector, onPlace);
    } else if (performance.now() > deadline) onMissing();
    else {
      const timer = setTimeout(look, TOUR_POLL_MS);
      stop = () => clearTimeout(timer);
    }
  };
  if (!shownElement(selector)) onWait();
  look();
  return () => stop();
}

function reportPlace(selector: string, onPlace: (place: Rectangle) => void): () => void {
  let last = '';
  const measure = () => {
    const target = shownElement(selector);
    if (!target) return;
    const place = placeOf(target);
    const now = JSON.stringify([place, window.innerWidth, window.innerHeight]);
    if (now !== last) onPlace(place);
    last = now;
  };
  measure();
  const timer = setInterval(measure, TOUR_REMEASURE_MS);
  window.addEventListener('resize', measure);
  window.addEventListener('scroll', measure, { capture: true });
  return () => {
    clearInterval(timer);
    window.removeEventListener('resize', measure);
    window.removeEventListener('scroll', measure, { capture: true });
  };
}

/** Pages that were visited stay in the document, hidden. */
function shownElement(selector: string): HTMLElement | undefined {
  return [...document.querySelectorAll<HTMLElement>(selector)].find((element) => element.checkVisibility());
}

function placeOf(element: HTMLElement): Rectangle {
  const { top, left, width, height } = element.getBoundingClientRect();
  return { top, left, width, height };
}
