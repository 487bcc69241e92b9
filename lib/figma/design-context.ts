/*
 * Builds a summary of a design from plain text by matching patterns; nothing is fetched and no
 * state is kept. Values found in utility classes come first: their typography replaces the looser
 * reading of the text, while their spacing and radii are joined with it. Shadows, variables and
 * the children of the layout tree stay empty, and the whole text goes along as rawContext.
 */
import type { FigmaColor, FigmaDesignContext } from '../../common/extensions/figma.ts';
import { safeParseFigmaUrl } from './figma-link.ts';
import { layerNameIn, stylesInClasses } from './utility-classes.ts';

type Typography = FigmaDesignContext['typography'];

/** What can be told of a design from the code and the words that describe it. */
export function parseDesignContext(url: string, text: string): FigmaDesignContext {
  // The name has to begin with a capital: 'name: "Cover Page"' gives Cover Page, 'name: cover'
  // gives nothing.
  const name = /(?:name|component|frame)[:\s]*["'`]?([A-Z][A-Za-z\d -]*)/.exec(text)?.[1]?.trim();
  // The linked layer's own name is the most exact. A name found anywhere in the text comes next,
  // and the link itself has the last word.
  const title = layerNameIn(text, safeParseFigmaUrl(url).nodeId) ?? name ?? extractNameFromUrl(url);
  const classes = stylesInClasses(text);
  return {
    url,
    name: title,
    colors: colorsIn(text),
    typography: classes.typography.length > 0 ? classes.typography : typographyIn(text),
    spacingValues: ascending([
      ...classes.spacing,
      ...lengthsIn(text, /(?:padding|spacing|gap|margin)[:\s]*(\d+(?:\.\d+)?)/gi),
    ]).filter((length) => length > 0),
    borderRadiusValues: ascending([
      ...classes.radii,
      ...lengthsIn(text, /(?:border|corner)[- ]?radius[:\s]*(\d+(?:\.\d+)?)/gi),
    ]),
    shadows: [],
    layoutTree: { id: 'root', name: title, type: 'FRAME', children: [] },
    variables: [],
    rawContext: text,
  };
}

/** The colours of a text, each hex code once. The first one counts, whatever alpha later ones have. */
function colorsIn(text: string): FigmaColor[] {
  // A Map keeps the order of insertion: hex codes come first, then those written as rgb.
  const byHex = new Map<string, FigmaColor>();
  const add = (channels: number[], a: number) => {
    // Channels above 255 are capped here, as three digits would break the code. Lower-case output
    // makes #0A5CD6 and #0a5cd6 one key.
    const hex = `#${channels.map((channel) => Math.min(channel, 255).toString(16).padStart(2, '0')).join('')}`;
    const [r = 0, g = 0, b = 0] = channels.map((channel) => channel / 255);
    if (!byHex.has(hex)) byHex.set(hex, { r, g, b, a, hex });
  };
  for (const [, code = ''] of text.matchAll(/#([\da-f]{8}|[\da-f]{6})\b/gi)) {
    add(
      [0, 2, 4].map((start) => Number.parseInt(code.slice(start, start + 2), 16)),
      1,
    );
  }
  // Takes whole-number channels separated by commas: rgba(10, 92, 214, .5) becomes #0a5cd6 with an
  // alpha of 0.5.
  const notation = /rgba?\(\s*(\d+)\s*,\s*(\d+)\s*,\s*(\d+)\s*(?:,\s*(\d*\.?\d+)\s*)?\)/g;
  for (const [, r, g, b, alpha = '1'] of text.matchAll(notation)) add([r, g, b].map(Number), Number(alpha));
  return [...byHex.values()];
}

/** The text rarely says which size belongs to which family. */
function typographyIn(text: string): Typography {
  const styled = (fontFamily: string, fontSize: number) => ({
    fontFamily,
    fontWeight: 400,
    fontSize,
    lineHeight: 1.5,
    letterSpacing: 0,
  });
  const named = [...text.matchAll(/font[- ]?family[:\s]*["'`]?([^"'`\n,;]+)/gi)].map(([, family = '']) =>
    family.trim(),
  );
  // In JSON, what follows the name is the colon after its quote.
  const families = [...new Set(named.filter((family) => /\p{L}/u.test(family)))];
  const [first] = families;
  if (first === undefined) return [];
  // Each family already stands at 16, so that size isn't repeated: Inter with sizes 16 and 24
  // gives two entries, not three.
  const sizes = lengthsIn(text, /font[- ]?size[:\s]*(\d+(?:\.\d+)?)/gi);
  return [
    ...families.map((family) => styled(family, 16)),
    ...sizes.filter((size) => size > 0 && size !== 16).map((size) => styled(first, size)),
  ];
}

/** Each once, in the order of the text. */
function lengthsIn(text: string, pattern: RegExp): number[] {
  return [...new Set([...text.matchAll(pattern)].map(([, length]) => Number(length)))];
}

/**
 * Without the comparison, sort goes by text and puts 16 before 8.
 */
const ascending = (lengths: number[]) => [...new Set(lengths)].sort((a, b) => a - b);

function extractNameFromUrl(url: string): string {
  const node = /node-id=([\d-]+)/.exec(url)?.[1];
  if (node) return `Node ${node}`;
  const title = /figma\.com\/(?:file|design)\/[^/]+\/([^?]+)/.exec(url)?.[1];
  if (!title) return 'Figma Design';
  try {
    return decodeURIComponent(title).replaceAll('-', ' ');
  } catch {
    // A stray percent sign, as in "50%-off", makes decodeURIComponent throw; the title is then
    // used undecoded, as "50% off".
    return title.replaceAll('-', ' ');
  }
}
