import { BOX_SIDE_ORDER, type CanvasBoxSide } from '../protocol.ts';
import type { Box } from './pieces.ts';

const SPACE = 2;
/** A way to the label's own side may be that much longer than another. */
const LONGER = 5;

export interface Labelled {
  box: Box;
  /** The side of the element that it is about. */
  side: CanvasBoxSide | undefined;
}

/** Finds each label the nearest place in the room where it covers neither what is taken nor a label before it. */
export function spread(labels: readonly Labelled[], room: Box, taken: readonly Box[]): Box[] {
  const placed: Box[] = [];
  for (const { box: wanted, side } of labels) {
    const box = keepWithin(wanted, room);
    const places = BOX_SIDE_ORDER.map((way) => {
      const place = slide(box, way, [...taken, ...placed]);
      const distance = Math.abs(place.left - box.left) + Math.abs(place.top - box.top);
      return { place, cost: (way === side ? distance / LONGER : distance) + (isWithin(place, room) ? 0 : 1e6) };
    });
    places.sort((one, other) => one.cost - other.cost);
    placed.push(places[0]?.place ?? box);
  }
  return placed;
}

function keepWithin(box: Box, room: Box): Box {
  const into = (start: number, end: number, first: number, last: number) =>
    Math.max(first - start, 0) || Math.min(last - end, 0);
  return move(box, into(box.left, box.right, room.left, room.right), into(box.top, box.bottom, room.top, room.bottom));
}

const isWithin = (box: Box, room: Box) =>
  box.left >= room.left && box.right <= room.right && box.top >= room.top && box.bottom <= room.bottom;

function slide(box: Box, way: CanvasBoxSide, others: readonly Box[]): Box {
  let now = box;
  for (;;) {
    const other = others.find((one) => collide(now, one));
    if (!other) return now;
    now = {
      top: () => move(now, 0, other.top - SPACE - now.bottom),
      bottom: () => move(now, 0, other.bottom + SPACE - now.top),
      left: () => move(now, other.left - SPACE - now.right, 0),
      right: () => move(now, other.right + SPACE - now.left, 0),
    }[way]();
  }
}

const move = ({ left, top, right, bottom }: Box, x: number, y: number): Box => ({
  left: left + x,
  right: right + x,
  top: top + y,
  bottom: bottom + y,
});

// A little less than the space, or rounding would never let them part.
const collide = (one: Box, other: Box) =>
  one.left < other.right + SPACE / 2 &&
  one.right > other.left - SPACE / 2 &&
  one.top < other.bottom + SPACE / 2 &&
  one.bottom > other.top - SPACE / 2;
