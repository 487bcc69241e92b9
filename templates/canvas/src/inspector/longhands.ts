/** Which single properties a shorthand sets, and which sides of a box they belong to. */
const longhands = new Map<string, string[]>();

/** Named by the sides of the screen, where the property goes by the direction of the text. */
export function longhandsOf(property: string, { direction, writingMode }: CSSStyleDeclaration): string[] {
  let names = longhands.get(property);
  if (!names) {
    const { style } = document.createElement('i');
    style.setProperty(property, 'inherit');
    names = [...style];
    longhands.set(property, names);
  }
  return names.map((name) => (FLOWING.test(name) ? physical(name, direction === 'rtl', writingMode) : name));
}

const FLOWING = /\b(inline|block)-(start|end|size)\b|\b(start|end)-(start|end)-radius$|^(inline|block)-size$/;

function physical(name: string, isReversed: boolean, writingMode: string): string {
  const isVertical = /^(vertical|sideways)/.test(writingMode);
  const [first, last] = isVertical ? ['top', 'bottom'] : ['left', 'right'];
  const inline = isReversed ? { start: last, end: first } : { start: first, end: last };
  const isFromRight = /-rl$/.test(writingMode);
  const [before, after] = isVertical ? (isFromRight ? ['right', 'left'] : ['left', 'right']) : ['top', 'bottom'];
  const block = { start: before, end: after };
  type End = 'start' | 'end';
  return name
    .replace(/\b(start|end)-(start|end)-radius$/, (_, ofBlock: End, ofInline: End) => {
      const corner = isVertical ? [inline[ofInline], block[ofBlock]] : [block[ofBlock], inline[ofInline]];
      return `${corner.join('-')}-radius`;
    })
    .replace(/\binline-(start|end)\b/, (_, end: End) => inline[end] ?? '')
    .replace(/\bblock-(start|end)\b/, (_, end: End) => block[end] ?? '')
    .replace(/\b(inline|block)-size$/, (_, axis) => ((axis === 'inline') === isVertical ? 'height' : 'width'));
}

const SIDE = /\b(top-left|top-right|bottom-right|bottom-left|top|right|bottom|left)\b|^(row|column)(?=-gap$)/;

/**
 * The sides of which a shorthand still sets all that it says of them, if others have lost something to other
 * declarations; null where it has no sides, or has them all or none.
 */
export function sidesLeft(all: readonly string[], held: ReadonlySet<string>): string[] | null {
  const bySide = Map.groupBy(all, (longhand) => SIDE.exec(longhand)?.[0] ?? '');
  bySide.delete('');
  const left = [...bySide].filter(([, names]) => names.every((name) => held.has(name))).map(([side]) => side);
  return left.length === 0 || left.length === bySide.size ? null : left;
}

/**
 * Whether a part of a shorthand's value went only to properties that other declarations set, as the colour of a
 * background does once there is a `background-color`. A part that can't be told from the rest counts as kept. The names
 * are those that the shorthand sets, in the browser's order.
 */
export function hasLost(
  shorthand: string,
  value: string,
  part: string,
  names: readonly string[],
  held: ReadonlySet<string>,
): boolean {
  const whole = document.createElement('i').style;
  whole.setProperty(shorthand, value);
  const single = document.createElement('i').style;
  const takers = names.filter((_, place) => {
    const name = whole[place] ?? '';
    single.cssText = '';
    single.setProperty(name, part);
    return single.length > 0 && single.getPropertyValue(name) === whole.getPropertyValue(name);
  });
  return takers.length > 0 && !takers.some((name) => held.has(name));
}
