/**
 * Works out, in window pixels, which area around a target stays lit and where the card goes beside
 * it. Both start from litArea, so the card keeps its gap from the light and not from the bare
 * target. Nothing is kept between calls: the window's size is read each time, and a result is out
 * of date once the window or the target changes.
 */
const TOUR_SPOTLIGHT_PADDING = 8;
const TOUR_CARD_GAP = 14;
const TOUR_VIEWPORT_MARGIN = 16;

export type Side = 'top' | 'bottom' | 'left' | 'right';

export interface Size {
  width: number;
  height: number;
}

/** In window pixels. */
export interface Rectangle extends Size {
  top: number;
  left: number;
}

/** What the spotlight leaves undimmed. */
export function litArea({ top, left, width, height }: Rectangle): Rectangle {
  return {
    top: top - TOUR_SPOTLIGHT_PADDING,
    left: left - TOUR_SPOTLIGHT_PADDING,
    width: width + 2 * TOUR_SPOTLIGHT_PADDING,
    height: height + 2 * TOUR_SPOTLIGHT_PADDING,
  };
}

/** Beside the target, on the preferred side if there is room, and always inside the window. */
export function placeTourCard(target: Rectangle, card: Size, preferred?: Side): Rectangle {
  const { innerWidth, innerHeight } = window;
  const { top, left, width, height } = litArea(target);
  const right = left + width;
  const bottom = top + height;
  const middle = { top: top + height / 2 - card.height / 2, left: left + width / 2 - card.width / 2 };
  const places: Record<Side, { room: number; needed: number; top: number; left: number }> = {
    bottom: { room: innerHeight - bottom, needed: card.height, top: bottom + TOUR_CARD_GAP, left: middle.left },
    top: { room: top, needed: card.height, top: top - TOUR_CARD_GAP - card.height, left: middle.left },
    right: { room: innerWidth - right, needed: card.width, top: middle.top, left: right + TOUR_CARD_GAP },
    left: { room: left, needed: card.width, top: middle.top, left: left - TOUR_CARD_GAP - card.width },
  };
  // The preferred side is tried first, then bottom, top, right and left, in the order in which
  // they are written above.
  const inOrder = [...(preferred ? [places[preferred]] : []), ...Object.values(places)];
  const place =
    inOrder.find(({ room, needed }) => room >= TOUR_CARD_GAP + needed + TOUR_VIEWPORT_MARGIN) ?? places.bottom;
  return {
    ...card,
    top: inside(place.top, innerHeight - card.height),
    left: inside(place.left, innerWidth - card.width),
  };
}

/** What is larger than the window begins at its edge. */
function inside(position: number, room: number): number {
  // The outer max decides when both limits can't hold: a card 900 high in a window of 700 gives
  // min(-130, -216) = -216, and then 16.
  return Math.max(TOUR_VIEWPORT_MARGIN, Math.min(position, room - TOUR_VIEWPORT_MARGIN));
}
