/*
 * Builds the logo's drawings as SVG source and as data addresses, once, when the module loads. The
 * mark and the wordmark set place and scale, three inks become three quarter rings, and the paths
 * are wrapped in an svg element and encoded for an image's src. The constants call functions
 * declared further down, which hoisting allows; the colour table is a const and has to stay above
 * the first call.
 */
import { type QuarterShape, quarterRing } from './quarter-ring.ts';
import { wordmarkLetters } from './wordmark-letters.ts';

/** An image can't read the page's custom properties, so these repeat colours of the kit's palette. */
export const artworkColors = {
  'ink-navy': '#0a1425',
  white: '#ffffff',
  'blue-bright': '#6c9bff',
  'arc-brand-navy': '#0a1425',
  'arc-brand-cyan': '#0090b8',
  'arc-brand-coral': '#ff5a3d',
};

type Ink = keyof typeof artworkColors;
type Rings = { outer: Ink; middle: Ink; inner: Ink };

const onLight: Rings = { outer: 'arc-brand-navy', middle: 'arc-brand-cyan', inner: 'arc-brand-coral' };
/**
 * Only the outer ring changes on dark; the middle and inner inks are shared.
 */
const onDark: Rings = { ...onLight, outer: 'blue-bright' };

/** The mark in a square view of 200 units, as SVG source. */
export const markOnLight = mark(onLight);
export const markOnDark = mark(onDark);

export const artwork = {
  icon: {
    'full-color': { light: address(markOnLight), dark: address(markOnDark) },
    monochrome: { light: address(mark(oneInk('ink-navy'))), dark: address(mark(oneInk('white'))) },
  },
  wordmark: { light: address(wordmark(onLight, 'ink-navy')), dark: address(wordmark(onDark, 'white')) },
};

function oneInk(ink: Ink): Rings {
  return { outer: ink, middle: ink, inner: ink };
}

function mark(rings: Rings): string {
  return drawing(200, ringsFrom({ x: 10, y: 190 }, 1, rings));
}

/**
 * At a scale of 0.7 the outer radius is 180 × 0.7 = 126. From the centre at y 163 the ring reaches
 * up to 37, which leaves 37 units free both above and below.
 */
function wordmark(rings: Rings, letters: Ink): string {
  const text = `<path fill="${artworkColors[letters]}" d="${wordmarkLetters}"/>`;
  return drawing(515, ringsFrom({ x: 10, y: 163 }, 0.7, rings) + text);
}

/**
 * The radii are those of the unscaled mark, outer one first. They leave a gap of 10 between
 * neighbours (130 to 120, 85 to 75), and the inner radius of 0 makes the last shape a quarter
 * disc.
 */
function ringsFrom(center: QuarterShape['center'], scale: number, { outer, middle, inner }: Rings): string {
  const ring = (ink: Ink, from: number, to: number) => {
    const d = quarterRing({ center, toward: { x: 1, y: -1 }, outer: from * scale, inner: to * scale });
    return `<path fill="${artworkColors[ink]}" d="${d}"/>`;
  };
  return ring(outer, 180, 130) + ring(middle, 120, 85) + ring(inner, 75, 0);
}

function drawing(width: number, content: string): string {
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} 200">${content}</svg>`;
}

/**
 * The encoding is needed: a bare # of a colour would begin the fragment and cut the drawing short.
 */
function address(svg: string): string {
  return `data:image/svg+xml,${encodeURIComponent(svg)}`;
}
