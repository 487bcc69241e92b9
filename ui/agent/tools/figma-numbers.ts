/** What the numbers of Figma's variables measure. Their type doesn't say, and the name mostly does. */

export type NumberKind = 'length' | 'weight' | 'line height' | 'opacity' | 'level';

const KINDS: [NumberKind, RegExp][] = [
  // What Figma calls the weight of a stroke is its width.
  ['length', /\b(stroke|border|outline|line|divider) weight\b/],
  ['weight', /\bweights?\b/],
  ['line height', /\b(line ?heights?|leading)\b/],
  ['opacity', /\b(opacity|opacities|alpha|transparency)\b/],
  ['level', /\bz ?index\b/],
  [
    'length',
    /\b(spac(e|es|ing|ings|er)|gaps?|gutters?|paddings?|margins?|insets?|indents?|sizes?|sizing|widths?|heights?|radius|radii|corners?|round(ed|ing|ness)?|borders?|strokes?|outlines?|blurs?|spreads?|offsets?|depths?|tracking|letter|breakpoints?|dimensions?)\b/,
  ],
  // A type scale is one of sizes.
  ['length', /\b(typography|type|font|text) (\w+ )*scale\b/],
  ['level', /\b(levels?|elevations?|layers?|stack(ing)?)\b/],
];

/** Null where the name leaves it open. */
export function numberKindOf(name: string): NumberKind | null {
  const words = name
    .replace(/([a-z\d])([A-Z])/g, '$1 $2')
    .replace(/[^A-Za-z]+/g, ' ')
    .toLowerCase();
  return KINDS.find(([, pattern]) => pattern.test(words))?.[0] ?? null;
}
