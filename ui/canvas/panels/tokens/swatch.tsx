/*
 * Draws a small colour sample, hidden from screen readers, beside a value.
 */
import { withCssOpacity } from '../../../../common/tokens/css-color.ts';

/**
 * Looks at the start only: "rgba(0, 0, 0, 0.5)" passes, while "red" needs isColor from the caller.
 */
const COLOR_VALUE_PATTERN = /^(?:#|rgb|hsl|oklch|oklab|lab|lch|color\()/i;

interface SwatchProps {
  value: string;
  isColor?: boolean;
}

/** Nothing for a value that is no colour. */
export function Swatch({ value, isColor = COLOR_VALUE_PATTERN.test(value) }: SwatchProps) {
  if (!isColor) return null;
  const color = { '--canvas-swatch': withCssOpacity(value) } as React.CSSProperties;
  return <span className="canvas-tokens__swatch" style={color} aria-hidden="true" />;
}
