/** The space in and around an element: margin, padding, and the gaps between its children. */
import { isContent } from '../dom.ts';
import { declarationsFor } from '../inspector/declarations.ts';
import {
  BOX_SIDE_ORDER,
  boxSideVar,
  type CanvasBoxSide,
  type CanvasInspectedDeclaration,
  gapVar,
  spacingDeclaration,
} from '../protocol.ts';
import { scale } from '../viewport.ts';
import { type Box, centre, distanceLabel, type Piece } from './pieces.ts';
import { spacingTokens } from './spacing-scale.ts';

const lengthOf = (style: CSSStyleDeclaration, property: string) =>
  (Number.parseFloat(style.getPropertyValue(property)) || 0) * scale();

/** The box with each side moved inwards. */
const within = ({ left, top, right, bottom }: Box, inwards: (side: CanvasBoxSide) => number): Box => ({
  left: left + inwards('left'),
  top: top + inwards('top'),
  right: right - inwards('right'),
  bottom: bottom - inwards('bottom'),
});

/** The element's box without the border. */
export function insideOf(element: Element): Box {
  const style = getComputedStyle(element);
  return within(element.getBoundingClientRect(), (side) => lengthOf(style, `border-${side}-width`));
}

export function boxModel(element: Element): Piece[] {
  const style = getComputedStyle(element);
  const declarations = declarationsFor(element);
  const box = element.getBoundingClientRect();
  const shown = (property: string) => lengthOf(style, property);
  const bands = (kind: 'margin' | 'padding', outer: Box, inner: Box): Piece[] =>
    BOX_SIDE_ORDER.flatMap((side) => {
      const band = bandOf(side, outer, inner);
      const length = Math.abs(outer[side] - inner[side]);
      // A negative margin takes no space.
      if (band.right <= band.left || band.bottom <= band.top) return [];
      const declaration = spacingDeclaration(declarations, kind, side);
      const named = declaration && boxSideVar(declaration, kind, side);
      // A stronger rule may have set it, or the declaration's condition isn't met.
      const varName = declaration && named && maySet(named, length / scale(), declaration.rawValue) ? named : null;
      const isFree = isAuto(element, `${kind}-${side}`);
      const label = distanceLabel({ length, varName, isFree, kind }, { ...centre(band), side });
      return [{ kind, box: band, label }];
    });

  const inside = insideOf(element);
  return [
    ...bands(
      'margin',
      within(box, (side) => -shown(`margin-${side}`)),
      box,
    ),
    ...bands(
      'padding',
      inside,
      within(inside, (side) => shown(`padding-${side}`)),
    ),
    ...(/flex|grid/.test(style.display) ? gaps(element, style, declarations) : []),
  ];
}

function maySet(varName: string, length: number, rawValue: string): boolean {
  const token = spacingTokens().find((one) => one.varName === `--${varName}`);
  return !token || Math.abs(token.px - length) < 0.5 || /(?:calc|min|max|clamp)\(/.test(rawValue);
}

/** The corners belong to the bands above and below. */
function bandOf(side: CanvasBoxSide, outer: Box, inner: Box): Box {
  if (side === 'top') return { ...outer, bottom: inner.top };
  if (side === 'bottom') return { ...outer, top: inner.bottom };
  const { top, bottom } = inner;
  return side === 'left'
    ? { left: outer.left, right: inner.left, top, bottom }
    : { left: inner.right, right: outer.right, top, bottom };
}

/** The computed style has only the length that came out of it. */
const isAuto = (element: Element, property: string) => String(element.computedStyleMap().get(property)) === 'auto';

function gaps(element: Element, style: CSSStyleDeclaration, declarations: CanvasInspectedDeclaration[]): Piece[] {
  const seen = [...element.children].flatMap((child) => {
    const box = child.getBoundingClientRect();
    return isSeen(box) && isLaidOut(child, box) ? box : [];
  });
  const between = (axis: 'row' | 'column', box: Box, length: number): Piece => {
    const gap = (Number.parseFloat(axis === 'row' ? style.rowGap : style.columnGap) || 0) * scale();
    // Children that are spread, aligned or have margins stand further apart than the gap says.
    const isFree = Math.abs(length - gap) >= 0.5;
    const varName = isFree ? null : gapVar(declarations, axis);
    return { kind: 'gap', box, label: distanceLabel({ length, varName, isFree, kind: 'gap' }, centre(box)) };
  };
  return seen.flatMap((one) => {
    const right = nearest(seen, 'left', (other) => other.left >= one.right + 1 && overlap(one, other, 'top', 'bottom'));
    const below = nearest(seen, 'top', (other) => other.top >= one.bottom + 1 && overlap(one, other, 'left', 'right'));
    const pieces: Piece[] = [];
    if (right) {
      const [top, bottom] = [Math.max(one.top, right.top), Math.min(one.bottom, right.bottom)];
      pieces.push(between('column', { left: one.right, right: right.left, top, bottom }, right.left - one.right));
    }
    if (below) {
      const [left, end] = [Math.max(one.left, below.left), Math.min(one.right, below.right)];
      pieces.push(between('row', { left, right: end, top: one.bottom, bottom: below.top }, below.top - one.bottom));
    }
    return pieces;
  });
}

/** A hidden input or a badge on the corner takes no part in the layout. */
function isLaidOut(child: Element, { width, height }: DOMRect): boolean {
  return isContent(child) && width > 0 && height > 0 && !/absolute|fixed/.test(getComputedStyle(child).position);
}

/** A long list has more gaps than anyone sees at once. */
const isSeen = ({ left, top, right, bottom }: Box) =>
  right > 0 && bottom > 0 && left < window.innerWidth && top < window.innerHeight;

const overlap = (one: Box, other: Box, start: 'left' | 'top', end: 'right' | 'bottom') =>
  other[start] < one[end] && other[end] > one[start];

function nearest(boxes: Box[], edge: 'left' | 'top', fits: (box: Box) => boolean): Box | undefined {
  let found: Box | undefined;
  for (const box of boxes) if (fits(box) && (!found || box[edge] < found[edge])) found = box;
  return found;
}
