/** The distances between two boxes. */
import { type Box, distanceLabel, middle, type Piece } from './pieces.ts';

const AXES = [
  { start: 'left', end: 'right', crossStart: 'top', crossEnd: 'bottom' },
  { start: 'top', end: 'bottom', crossStart: 'left', crossEnd: 'right' },
] as const;
type Axis = (typeof AXES)[number];

/** Boxes that lie apart have the space between them; of others each edge is measured to its counterpart. */
export function redlines(from: Box, to: Box): Piece[] {
  const apart = AXES.map(({ start, end }): [number, number] | null => {
    if (to[start] >= from[end]) return [from[end], to[start]];
    return to[end] <= from[start] ? [to[end], from[start]] : null;
  });
  const areApart = apart.some(Boolean);
  return AXES.flatMap((axis, place) => {
    const between = apart[place];
    if (areApart) return between ? line(axis, between, from, to) : [];
    return [axis.start, axis.end].flatMap((edge) => line(axis, [from[edge], to[edge]], from, to));
  });
}

function line(axis: Axis, ends: [number, number], from: Box, to: Box): Piece[] {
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
  const label = distanceLabel({ length: end - start }, { x, y });
  const measured = { ...piece('line', [start, end], [cross - 0.5, cross + 0.5]), label };
  if (areBeside) return [measured];
  // The line begins beside the box, on the edge's way on.
  const edge = to[axis.start] >= from[axis.end] ? from[axis.end] : from[axis.start];
  const way = cross > from[crossEnd] ? [from[crossEnd], cross] : [cross, from[crossStart]];
  return [piece('guide', [edge - 0.5, edge + 0.5], way as [number, number]), measured];
}
