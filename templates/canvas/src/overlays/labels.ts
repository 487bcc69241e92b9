import type { Box } from './pieces.ts';

type Direction = 'up' | 'right' | 'down' | 'left';

const SPACE = 2;
const WAYS: Direction[] = ['down', 'right', 'up', 'left'];

/** Finds each box the nearest place where it covers none before it and stays in the room. */
export function spread(boxes: readonly Box[], room: Box): Box[] {
  const placed: Box[] = [];
  for (const wanted of boxes) {
    const box = keepWithin(wanted, room);
    const places = WAYS.map((direction) => slide(box, direction, placed));
    const inside = places.filter((place) => isWithin(place, room));
    const distance = (place: Box) => Math.abs(place.left - box.left) + Math.abs(place.top - box.top);
    const [nearest = box] = (inside.length > 0 ? inside : places).sort((one, other) => distance(one) - distance(other));
    placed.push(nearest);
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

function slide(box: Box, direction: Direction, others: readonly Box[]): Box {
  let now = box;
  for (;;) {
    const other = others.find((one) => collide(now, one));
    if (!other) return now;
    now = {
      up: () => move(now, 0, other.top - SPACE - now.bottom),
      down: () => move(now, 0, other.bottom + SPACE - now.top),
      left: () => move(now, other.left - SPACE - now.right, 0),
      right: () => move(now, other.right + SPACE - now.left, 0),
    }[direction]();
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
