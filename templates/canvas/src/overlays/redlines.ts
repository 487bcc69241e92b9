/** The distances between two boxes. */
import { type Box, distanceLabel, middle, type Piece } from './pieces.ts';

const AXES = [
  { start: 'left', end: 'right', crossStart: 'top', crossEnd: 'bottom' },
  { start: 'top', end: 'bottom', crossStart: 'left', crossEnd: 'right' },
] as const;
type Axis = (typeof AXES)[number];

/**
 * Boxes that lie apart have the space between them; of others each edge is measured to its counterpart. What `isFilled`
 * is as long as other content, such as a picture, and on no scale.
 */
export function redlines(from: Box, to: Box, isFilled: (line: Box) => boolean): Piece[] {
  const apart = AXES.map(({ start, end }): [number, number] | null => {
    if (to[start] >= from[end]) return [from[end], to[start]];
    return to[end] <= from[start] ? [to[end], from[start]] : null;
  });
  const areApart = apart.some(Boolean);
  return AXES.flatMap((axis, place) => {
    const between = apart[place];
    if (areApart) return between ? line(axis, between, from, to, isFilled) : [];
    return [axis.start, axis.end].flatMap((edge) => line(axis, [from[edge], to[edge]], from, to, isFilled));
  });
}

function line(axis: Axis, ends: [number, number], from: Box, to: Box, isFilled: (line: Box) => boolean): Piece[] {
  const [start, end] = ends.toSorted((one, other) => one - other) as [number, number];
  if (end - start < 0.5) return [];
  const { crossStart, crossEnd } = axis;
  const [first, last] = [Math.max(from[crossStart], to[crossStart]), Math.min(from[crossEnd], to[crossEnd])];
  const areBeside = first < last;
  const cross = areBeside ? middle(first, last) : middle(to[crossStart], to[crossEnd]);
  const isAcross = axis.start === 'left';
  const piece = (kind: 'line' | 'guide', along: [number, number], across: [number, number]): Piece => {
    const [x, y] = isAcross ? [along, across] : [across, along];
    return { kind, box: { left: x[0], right: x[1], top: y[0], bottom: y[1] } };
  };
  const [x, y] = isAcross ? [middle(start, end), cross] : [cross, middle(start, end)];
  const drawn = piece('line', [start, end], [cross - 0.5, cross + 0.5]);
  const isFree = drawn.box !== undefined && isFilled(drawn.box);
  const measured = { ...drawn, label: distanceLabel({ length: end - start, isFree }, { x, y }) };
  if (areBeside) return [measured];
  // The line begins beside the box, on the edge's way on.
  const edge = to[axis.start] >= from[axis.end] ? from[axis.end] : from[axis.start];
  const way = cross > from[crossEnd] ? [from[crossEnd], cross] : [cross, from[crossStart]];
  return [piece('guide', [edge - 0.5, edge + 0.5], way as [number, number]), measured];
}

const LOOKS = [0.1, 0.3, 0.5, 0.7, 0.9];

/** Whether something else than the two elements and what is around them lies on the way from one to the other. */
export function isFilled({ left, top, right, bottom }: Box, from: Element, to: Element): boolean {
  return LOOKS.some((part) => {
    const there = document.elementFromPoint(left + (right - left) * part, top + (bottom - top) * part);
    return there !== null && !there.contains(from) && !there.contains(to);
  });
}
