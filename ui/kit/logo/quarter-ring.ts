export interface QuarterShape {
  /** The shared centre, which is also the corner that the shape fills. */
  center: { x: number; y: number };
  /** Where the quarter opens to: 1 is right or down, -1 is left or up. */
  toward: { x: 1 | -1; y: 1 | -1 };
  outer: number;
  /** Left out, the shape is a quarter disc. */
  inner?: number;
}

/** The outline of a quarter ring, the one shape that the logo mark and the arc artwork are made of. */
export function quarterRing({ center, toward, outer, inner = 0 }: QuarterShape): string {
  const x = (radius: number) => center.x + toward.x * radius;
  const y = (radius: number) => center.y + toward.y * radius;
  const out = toward.x === toward.y ? 0 : 1;
  return [
    `M${center.x} ${y(outer)}`,
    `A${outer} ${outer} 0 0 ${out} ${x(outer)} ${center.y}`,
    `H${x(inner)}`,
    inner > 0 ? `A${inner} ${inner} 0 0 ${1 - out} ${center.x} ${y(inner)}` : '',
    'Z',
  ].join('');
}
