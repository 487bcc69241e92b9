import { componentKind, type LiteralPart, locateParts, type Slice, valueComponents } from './css-value-parts.ts';

/**
 * A browser doesn't show a value as it was written. It leaves out the sides of a box that repeat another, and makes one
 * of `padding: 8px; padding-left: 16px`. This finds what a part of the shown value stands for in the file.
 */

export type ShownPart = Pick<LiteralPart, 'kind' | 'nth'>;

export type Place = Pick<Slice, 'start' | 'end'>;

const FOUR_SIDES = /^(?:(?:scroll-)?(?:padding|margin)|inset|border-(?:width|color|radius))$/;
const TWO_SIDES =
  /^(?:gap|border-spacing|border-.+-radius|(?:(?:scroll-)?(?:padding|margin)|inset)-(?:block|inline)|border-(?:block|inline)-(?:width|color))$/;
/** Which value sets each side or corner, by how many values there are. */
const VALUE_OF_SIDE: readonly (readonly number[])[] = [[], [0, 0, 0, 0], [0, 1, 0, 1], [0, 1, 2, 1], [0, 1, 2, 3]];

/** False only when the browser can't show one value for the other: of two rules alike, it tells which one is meant. */
export function mayShowAs(written: string, shown: string): boolean {
  if (isWorkedOut(written)) return true;
  const [one, other] = [plainWords(written), plainWords(shown)];
  return customProperties(written) === customProperties(shown) && (one === null || other === null || one === other);
}

/** A browser has an order of its own, and leaves out what repeats. Null when a word is more than that. */
function plainWords(value: string): string | null {
  const words = valueComponents(value).map(({ text }) => plainValue(text));
  return words.includes(null) ? null : [...new Set(words)].sort().join();
}

const customProperties = (value: string) => value.match(/--[\p{L}\p{N}_-]+/gu)?.join() ?? '';

/** It holds a preprocessor's variable. */
const isWorkedOut = (value: string) => /[$@]/.test(value);

/**
 * Empty when the written value has no such part, or can't be the one that the browser shows. Without that one it counts
 * as what the browser would make of the written.
 */
export function placesOfShown(property: string, written: string, part: ShownPart, shown?: string): Place[] {
  const sides = FOUR_SIDES.test(property) ? 4 : TWO_SIDES.test(property) ? 2 : 0;
  const components = valueComponents(written);
  // The corners of an ellipse come in two lists.
  const isList = sides > 0 && components.length <= sides && components.every(({ text }) => text !== '/');
  if (isList) return placesOfSides(property, components, part, sides, shown);
  const ofKind = (value: string) => locateParts(property, value).filter(({ kind }) => kind === part.kind);
  const inFile = ofKind(written);
  const inBrowser = shown === undefined ? inFile : ofKind(shown);
  const [place, asShown] = [inFile[part.nth], inBrowser[part.nth]];
  if (!place || !asShown || (part.kind === 'whole' && isWorkedOut(place.text))) return [];
  return inFile.length === inBrowser.length && agree(place.text, asShown.text) ? [place] : [];
}

function placesOfSides(
  property: string,
  written: Slice[],
  part: ShownPart,
  sides: number,
  value = collapsed(written.map(({ text }) => text)).join(' '),
): Place[] {
  const shown = valueComponents(value);
  const chosen = locateParts(property, value).find(({ kind, nth }) => kind === part.kind && nth === part.nth);
  const bySide = Array.from({ length: sides }, (_, side) => ({
    inFile: written[VALUE_OF_SIDE[written.length]?.[side] ?? -1],
    asShown: shown[VALUE_OF_SIDE[shown.length]?.[side] ?? -1],
  }));
  const places = new Set(bySide.filter(({ asShown }) => asShown?.start === chosen?.start).map(({ inFile }) => inFile));
  const isSound = bySide.every(({ inFile, asShown }) => {
    if (!inFile || !asShown || !agree(inFile.text, asShown.text)) return false;
    // One value in the file may set a side that the chosen part doesn't.
    return !places.has(inFile) || (asShown.start === chosen?.start && componentKind(inFile.text) === part.kind);
  });
  return chosen && isSound ? written.filter((one) => places.has(one)) : [];
}

/** The values of a box as a browser shows them. */
function collapsed(values: string[]): string[] {
  const last = values.length - 1;
  const opposite = values[Math.max(0, last - 2)];
  const [one = '', other = ''] = [values[last], opposite];
  if (last < 1 || (plainValue(one) ?? one) !== (plainValue(other) ?? other)) return values;
  return collapsed(values.slice(0, -1));
}

/** False only when the two can't be the same value: what a preprocessor works out is anybody's guess. */
function agree(written: string, shown: string): boolean {
  const [one, other] = [plainValue(written), plainValue(shown)];
  return one === null || other === null || one === other;
}

/** The same for all ways to write a keyword, a number or a plain colour; null for anything else. */
function plainValue(text: string): string | null {
  if (/^[a-z][a-z-]*$/i.test(text)) return text.toLowerCase();
  const [, number, unit = ''] = /^(-?[\d.]+)([a-z]*|%)$/i.exec(text) ?? [];
  // Browsers round to six digits.
  if (number) return Number(number) === 0 ? '0' : Number(number).toPrecision(6) + unit.toLowerCase();
  const [, hex] = /^#([\da-f]{3,8})$/i.exec(text) ?? [];
  const digits = hex && (hex.length < 6 ? hex.replace(/./g, '$&$&') : hex);
  const channels = digits
    ? [0, 2, 4].map((at) => Number.parseInt(digits.slice(at, at + 2), 16))
    : /^rgba?\(\s*(\d+)[\s,]+(\d+)[\s,]+(\d+)\s*[),/]/i.exec(text)?.slice(1).map(Number);
  return channels?.join(' ') ?? null;
}
