import { type CanvasBoxSide, type ResolvedSpacingToken, spacingLabel } from '../protocol.ts';
import { scale } from '../viewport.ts';
import { spacingTokens } from './spacing-scale.ts';

/** In pixels of the window, as shown. */
export type Box = Pick<DOMRect, 'left' | 'top' | 'right' | 'bottom'>;

export interface Label {
  text: string;
  /** What follows "corvalen-measure-" in its classes. */
  classes: string[];
  /** The middle of the piece. */
  x: number;
  y: number;
  /** The side of the element that it is about. */
  side?: CanvasBoxSide;
}

/** A part of a measurement: a band, a line, or only a label. */
export interface Piece {
  /** What follows "corvalen-measure-" in its class. */
  kind?: 'margin' | 'padding' | 'gap' | 'line' | 'guide';
  box?: Box;
  label?: Label;
}

export const middle = (start: number, end: number): number => (start + end) / 2;
export const centre = ({ left, top, right, bottom }: Box) => ({ x: middle(left, right), y: middle(top, bottom) });

interface Distance {
  /** As shown. */
  length: number;
  varName?: string | null;
  /** Nobody chose it: it is the space that was left. */
  isFree?: boolean;
  kind?: 'margin' | 'padding' | 'gap';
}

/** Names a distance in CSS pixels, and the token that sets it or has the same value. */
export function distanceLabel(distance: Distance, place: Pick<Label, 'x' | 'y' | 'side'>): Label {
  const { length, varName = null, isFree = false, kind } = distance;
  const tokens: ResolvedSpacingToken[] = isFree ? [] : spacingTokens();
  const { text, offScale } = spacingLabel(length / scale(), varName, tokens);
  const classes = ['label', ...(kind ? [`label--${kind}`] : []), ...(offScale ? ['label--off-scale'] : [])];
  return { text, classes, ...place };
}

export function sizeLabel({ left, right, top, bottom }: Box): Label {
  const sizes = [right - left, bottom - top].map((length) => Math.round((length / scale()) * 10) / 10);
  return { text: sizes.join(' × '), classes: ['size'], x: middle(left, right), y: bottom + 14 };
}
