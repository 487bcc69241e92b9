/** An easing curve in a square of 100 units, the start at the bottom left. Overshooting parts stand outside of it. */
export function CurveGraph({ curve, className }: { curve: readonly number[]; className: string }) {
  const [x1 = 0, y1 = 0, x2 = 1, y2 = 1] = curve.map((number) => number * 100);
  return (
    <svg className={className} viewBox="-10 -10 120 120" aria-hidden="true">
      <path
        d={`M0 100C${x1} ${100 - y1} ${x2} ${100 - y2} 100 0`}
        fill="none"
        stroke="currentColor"
        strokeWidth="2"
        strokeLinecap="round"
        vectorEffect="non-scaling-stroke"
      />
    </svg>
  );
}
