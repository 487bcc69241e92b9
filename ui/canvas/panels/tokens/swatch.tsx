const COLOR_VALUE_PATTERN = /^(?:#|rgb|hsl|oklch|oklab|lab|lch|color\()/i;

/** Nothing for a value that is no colour. */
export function Swatch({ value }: { value: string }) {
  if (!COLOR_VALUE_PATTERN.test(value)) return null;
  return (
    <span className="canvas-swatch" style={{ '--canvas-swatch': value } as React.CSSProperties} aria-hidden="true" />
  );
}
