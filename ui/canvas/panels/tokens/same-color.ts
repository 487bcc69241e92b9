import { componentKind } from '../../../../common/canvas/css-value-parts.ts';
import { withCssOpacity } from '../../../../common/tokens/css-color.ts';

/** Tells which colors are the same, however they are written: the page says "rgb(204, 204, 204)" for a token's "#ccc". */
export function sameColorAs(color: string): (other: string) => boolean {
  const context = document.createElement('canvas').getContext('2d');
  if (!context) return () => false;
  // What is no color for sure leaves the one from before.
  const drawn = (value: string, before: string) => {
    context.fillStyle = before;
    if (componentKind(value) === 'color') context.fillStyle = withCssOpacity(value);
    return context.fillStyle;
  };
  const wanted = drawn(color, '#000');
  const another = wanted === '#000000' ? '#fff' : '#000';
  return (other) => drawn(other, another) === wanted;
}
