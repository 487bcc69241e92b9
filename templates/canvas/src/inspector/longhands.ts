/** Which single properties a shorthand sets, and which sides of a box they belong to. */
const longhands = new Map<string, string[]>();

/** Named by the sides of the screen, where the property goes by the direction of the text. */
export function longhandsOf(property: string, computed: CSSStyleDeclaration): string[] {
  let names = longhands.get(property);
  if (!names) {
    const { style } = document.createElement('i');
    style.setProperty(property, 'inherit');
    names = [...style];
    longhands.set(property, names);
  }
  return names.map((name) => onScreen(name, computed));
}

const onScreen = (name: string, { direction, writingMode }: CSSStyleDeclaration) =>
  FLOWING.test(name) ? physical(name, direction === 'rtl', writingMode) : name;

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

/** The sides that a shorthand has, and those of which it still sets all that it says of them. */
export function sidesOf(names: readonly string[], held: ReadonlySet<string>): { all: string[]; left: string[] } {
  const bySide = Map.groupBy(names, (longhand) => SIDE.exec(longhand)?.[0] ?? '');
  bySide.delete('');
  const all = [...bySide.keys()];
  return { all, left: all.filter((side) => bySide.get(side)?.every((name) => held.has(name))) };
}

/**
 * Whether a part of a shorthand's value went only to properties that other declarations set, as the colour of a
 * background does once there is a `background-color`. A part that can't be told from the rest counts as kept.
 */
export function hasLost(
  shorthand: string,
  value: string,
  part: string,
  held: ReadonlySet<string>,
  computed: CSSStyleDeclaration,
): boolean {
  const whole = document.createElement('i').style;
  whole.setProperty(shorthand, value);
  const single = document.createElement('i').style;
  const takers = [...whole].filter((name) => {
    single.cssText = '';
    single.setProperty(name, part);
    return single.length > 0 && single.getPropertyValue(name) === whole.getPropertyValue(name);
  });
  return takers.length > 0 && !takers.some((name) => held.has(onScreen(name, computed)));
}
