/**
 * What utility classes say of a design: Figma's tool server describes layers by them, as in `gap-[16px]`,
 * `rounded-[var(--radius-200,8px)]` or `p-4`.
 */
import type { FigmaDesignContext } from '../../common/extensions/figma.ts';

type Typography = FigmaDesignContext['typography'];

/** A step of the scale, as in `p-4`, is a quarter of the root's 16 pixels. */
const STEP = 4;

const WEIGHTS: Record<string, number> = {
  thin: 100,
  extralight: 200,
  light: 300,
  normal: 400,
  medium: 500,
  semibold: 600,
  bold: 700,
  extrabold: 800,
  black: 900,
};

interface ClassStyles {
  spacing: number[];
  radii: number[];
  typography: Typography;
}

export function stylesInClasses(text: string): ClassStyles {
  const lists = [...text.matchAll(/\bclass(?:Name)?=(?:"([^"]*)"|\{`([^`]*)`\}|\{"([^"]*)"\})/g)].map((found) =>
    (found[1] ?? found[2] ?? found[3] ?? '').split(/\s+/).filter(Boolean),
  );
  const classes = lists.flat();
  return {
    spacing: classes.flatMap((one) =>
      lengthOf(one, /^-?(?:gap|space|p|m|px|py|pt|pr|pb|pl|ps|pe|mx|my|mt|mr|mb|ml|ms|me)(?:-[xy])?-/),
    ),
    radii: classes.flatMap((one) => lengthOf(one, /^rounded(?:-[a-z]{1,2})?-(?=\[)/)),
    typography: typographyIn(lists),
  };
}

/**
 * The lengths that classes with this beginning name: in brackets, perhaps behind the name of its variable, or in steps.
 */
function lengthOf(name: string, beginning: RegExp): number[] {
  const value = beginning.test(name) ? name.replace(beginning, '') : '';
  const length = pixelsIn(value) ?? (/^\d+(?:\.\d+)?$/.test(value) ? Number(value) * STEP : null);
  return length === null ? [] : [length];
}

function pixelsIn(value: string): number | null {
  const found = /^\[(?:.*[,(:])?(-?\d+(?:\.\d+)?)(?:px)?\)*\]$/.exec(value)?.[1];
  return found === undefined ? null : Number(found);
}

/** A text's size often stands on a layer, its line height on the paragraph inside. */
function typographyIn(lists: string[][]): Typography {
  const styles = lists.map(textStyle);
  const found = styles.flatMap((style, index) => {
    if (style.fontFamily === undefined || style.fontSize === undefined) return [];
    const { fontFamily, fontSize, fontWeight = 400, letterSpacing = 0 } = style;
    const lineHeight = style.lineHeight || styles[index + 1]?.lineHeight || 1.5;
    return [{ fontFamily, fontWeight, fontSize, lineHeight: inEms(lineHeight, fontSize), letterSpacing }];
  });
  return [...new Map(found.map((style) => [JSON.stringify(style), style])).values()];
}

const inEms = (height: number, size: number) => (height > 4 ? Math.round((height / size) * 100) / 100 : height);

function textStyle(classes: string[]): Partial<Typography[number]> {
  const style: Partial<Typography[number]> = {};
  for (const name of classes) {
    const [, kind, value = ''] = /^(font|text|leading|tracking)-(.+)$/.exec(name) ?? [];
    const number = pixelsIn(value);
    if (kind === 'text' && number !== null && !value.includes('#')) style.fontSize = number;
    if (kind === 'leading' && number !== null) style.lineHeight = number;
    if (kind === 'tracking' && number !== null) style.letterSpacing = number;
    if (kind !== 'font') continue;
    const family = /['"]([^'":]+)/.exec(value)?.[1];
    if (family) style.fontFamily = family.replaceAll('_', ' ');
    else if (number !== null || WEIGHTS[value]) style.fontWeight = number ?? WEIGHTS[value];
  }
  return style;
}

/** What the layer is called in Figma. */
export function layerNameIn(text: string, nodeId: string): string | null {
  const named = [...text.matchAll(/<[^<>]*\bdata-name="([^"]+)"[^<>]*>/g)];
  const own = named.find(([tag]) => nodeId && tag.includes(`data-node-id="${nodeId}"`)) ?? named[0];
  const entities: Record<string, string> = { '&amp;': '&', '&quot;': '"', '&lt;': '<', '&gt;': '>', '&#39;': "'" };
  return own?.[1]?.replace(/&(?:amp|quot|lt|gt|#39);/g, (entity) => entities[entity] ?? entity).trim() || null;
}
