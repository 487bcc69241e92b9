/*
 * Draws an element's margin, padding and content as nested boxes, with the length on each side and
 * its source in the tooltip. The panel works out the content size and the notes on gaps and
 * border, while `Sides` draws one ring around whatever it is given, so margin holds padding and
 * padding holds the content.
 */
import type { ReactNode } from 'react';
import {
  BOX_SIDE_ORDER,
  boxSideVar,
  type CanvasBoxMetrics,
  type CanvasBoxSide,
  type CanvasInspectedDeclaration,
  type CanvasSides,
  spacingDeclaration,
} from '../../../../common/canvas/protocol.ts';
import { Heading } from '../../../kit/kit.ts';

interface BoxModelPanelProps {
  box: CanvasBoxMetrics;
  declarations: CanvasInspectedDeclaration[];
}

/**
 * Rounds to one decimal and drops a trailing zero: 12.34 becomes `12.3` and 16.04 becomes `16`.
 */
const shown = (length: number) => String(Math.round(length * 10) / 10);

/** The element's size with what stands around its content, and the tokens behind that. */
export function BoxModelPanel({ box, declarations }: BoxModelPanelProps) {
  const { width, height, margin, padding, border, rowGap, columnGap } = box;
  const gaps = [rowGap ? `row ${shown(rowGap)}` : '', columnGap ? `column ${shown(columnGap)}` : ''].filter(Boolean);
  const hasBorder = border.some((side) => side !== 0);
  // Border plus padding for each side, in the order top, right, bottom, left that the indexes
  // follow.
  const [top, right, bottom, left] = [0, 1, 2, 3].map(
    (side) => (border[side] ?? 0) + (padding[side] ?? 0),
  ) as CanvasSides;
  // Width and height include padding and border, so both come off: 200 wide with 16 padding and 1
  // border per side leaves 166. The floor of 0 avoids showing a negative size.
  const content = [width - left - right, height - top - bottom].map((length) => shown(Math.max(0, length)));
  return (
    <section className="box-model" aria-label="Size and spacing">
      <Heading level="h3" size="subsection" className="canvas-panel__heading">
        Size &amp; spacing
      </Heading>
      <Sides kind="margin" sides={margin} declarations={declarations}>
        <Sides kind="padding" sides={padding} declarations={declarations}>
          <span
            className="box-model__content"
            title={`content: ${content.join(' × ')}px · with padding and border ${shown(width)} × ${shown(height)}px`}
          >
            {content.join(' × ')}
          </span>
        </Sides>
      </Sides>
      <div className="box-model__tips">
        {(gaps.length > 0 || hasBorder) && (
          <p>
            {gaps.length > 0 && `Gap between children: ${gaps.join(', ')}px. `}
            {hasBorder && `Border: ${border.map(shown).join(' ')}px.`}
          </p>
        )}{' '}
        <p>
          In the canvas, hover another element to measure the distance to it. Any time, hold Alt to measure and
          Alt+Shift for padding and gaps.
        </p>
      </div>
    </section>
  );
}

interface SidesProps {
  kind: 'margin' | 'padding';
  sides: CanvasSides;
  declarations: CanvasInspectedDeclaration[];
  children: ReactNode;
}

function Sides({ kind, sides, declarations, children }: SidesProps) {
  return (
    <div className={`box-model__box box-model__box--${kind}`}>
      <span className="box-model__kind">{kind}</span>
      {BOX_SIDE_ORDER.map((side, place) => {
        // Sides are looked up by position, so `BOX_SIDE_ORDER` and the array must run in the same
        // order.
        const length = sides[place] ?? 0;
        return (
          <span
            key={side}
            className={`box-model__side box-model__side--${side} ${length === 0 ? 'box-model__side--none' : ''}`.trim()}
            title={`${kind}-${side}: ${shown(length)}px${originOf(declarations, kind, side, length)}`}
          >
            {length === 0 ? '–' : shown(length)}
          </span>
        );
      })}
      {children}
    </div>
  );
}

function originOf(
  declarations: CanvasInspectedDeclaration[],
  kind: SidesProps['kind'],
  side: CanvasBoxSide,
  length: number,
): string {
  // A declaration is named even if the length is 0, with its variable where `boxSideVar` finds
  // one. Without a declaration, 0 adds nothing to the tooltip, while any other length must come
  // from elsewhere.
  const declaration = spacingDeclaration(declarations, kind, side);
  if (declaration) return ` · ${boxSideVar(declaration, kind, side) ?? 'hard-coded'}`;
  return length === 0 ? '' : ' · hard-coded (inline or browser default)';
}
