/** What browsers take for a colour, for the half that has none to ask. */

export const COLOR_NAMES: ReadonlySet<string> = new Set(
  `aliceblue antiquewhite aqua aquamarine azure beige bisque black blanchedalmond blue blueviolet brown burlywood cadetblue
  chartreuse chocolate coral cornflowerblue cornsilk crimson cyan darkblue darkcyan darkgoldenrod darkgray darkgreen darkgrey
  darkkhaki darkmagenta darkolivegreen darkorange darkorchid darkred darksalmon darkseagreen darkslateblue darkslategray
  darkslategrey darkturquoise darkviolet deeppink deepskyblue dimgray dimgrey dodgerblue firebrick floralwhite forestgreen
  fuchsia gainsboro ghostwhite gold goldenrod gray green greenyellow grey honeydew hotpink indianred indigo ivory khaki lavender
  lavenderblush lawngreen lemonchiffon lightblue lightcoral lightcyan lightgoldenrodyellow lightgray lightgreen lightgrey
  lightpink lightsalmon lightseagreen lightskyblue lightslategray lightslategrey lightsteelblue lightyellow lime limegreen linen
  magenta maroon mediumaquamarine mediumblue mediumorchid mediumpurple mediumseagreen mediumslateblue mediumspringgreen
  mediumturquoise mediumvioletred midnightblue mintcream mistyrose moccasin navajowhite navy oldlace olive olivedrab orange
  orangered orchid palegoldenrod palegreen paleturquoise palevioletred papayawhip peachpuff peru pink plum powderblue purple
  rebeccapurple red rosybrown royalblue saddlebrown salmon sandybrown seagreen seashell sienna silver skyblue slateblue slategray
  slategrey snow springgreen steelblue tan teal thistle tomato transparent turquoise violet wheat white whitesmoke yellow
  yellowgreen`.split(/\s+/),
);
/** They stand for other colours in other places. */
const CHANGING_NAMES = new Set(
  `currentcolor
  accentcolor accentcolortext activetext buttonborder buttonface buttontext canvas canvastext field fieldtext graytext highlight
  highlighttext linktext mark marktext selecteditem selecteditemtext visitedtext`.split(/\s+/),
);

const NUMBER = String.raw`[+-]?\d*\.?\d+(?:e[+-]?\d+)?`;
const PERCENTAGE = `${NUMBER}%`;
const PART = `(?:${NUMBER}%?|none)`;
const HUE = `(?:${NUMBER}(?:deg|grad|rad|turn)?|none)`;
const SPACE = '(?:srgb(?:-linear)?|display-p3(?:-linear)?|a98-rgb|prophoto-rgb|rec2020|xyz(?:-d50|-d65)?)';

const spaced = (...parts: string[]) => `${parts.join('\\s+')}(?:\\s*/\\s*${PART})?`;
const listed = (...parts: string[]) => `${parts.join('\\s*,\\s*')}(?:\\s*,\\s*${NUMBER}%?)?`;

/** What stands between the brackets of each notation. */
const NOTATIONS = new Map<string, RegExp>(
  Object.entries({
    rgb: [spaced(PART, PART, PART), listed(NUMBER, NUMBER, NUMBER), listed(PERCENTAGE, PERCENTAGE, PERCENTAGE)],
    hsl: [spaced(HUE, PART, PART), listed(HUE, PERCENTAGE, PERCENTAGE)],
    hwb: [spaced(HUE, PART, PART)],
    lab: [spaced(PART, PART, PART)],
    lch: [spaced(PART, PART, HUE)],
    color: [spaced(SPACE, PART, PART, PART)],
  }).map(([name, forms]) => [name, new RegExp(`^(?:${forms.join('|')})$`, 'i')]),
);
const SAME = new Map([
  ['rgba', 'rgb'],
  ['hsla', 'hsl'],
  ['oklab', 'lab'],
  ['oklch', 'lch'],
]);

/** Made of other colours or only known in its place. A gradient counts as well: it stands where a colour fills a surface. */
const COMPOSED = /^(color-mix|light-dark|contrast-color|alpha|var|env|(repeating-)?(linear|radial|conic)-gradient)$/;

/**
 * Design tools write "rgba({color.black}, 0.5)" for another colour with an opacity of its own, which CSS says in other words.
 * The token build's configuration in every library holds a copy of this expression: change both.
 */
export function withCssOpacity(text: string): string {
  return text.replace(
    /\brgba?\(\s*(\{[^{}]+\}|#[\da-f]+)\s*,\s*(\{[^{}]+\}|[\d.]+%?)\s*\)/gi,
    'rgb(from $1 r g b / $2)',
  );
}

const OF_OTHERS = /^(?=.*var\()(?:(?:var\([^()]*\)|[\d.]+%?)(?:\s*[,/]\s*|\s+|$)){2,4}$/;

/**
 * The color of which a text holds the channels only, so that stylesheets can add an opacity: "233 247 223" for
 * "rgb(var(--x) / 50%)", and "var(--x), 1" for "rgba(var(--y))". Null for any other text.
 */
export function colorOfChannels(text: string): string | null {
  const channels = text.trim();
  const name = /^[^\s,%]+[\s,]+[\d.]+%/.test(channels) ? 'hsl' : 'rgb';
  return NOTATIONS.get(name)?.test(channels) || OF_OTHERS.test(channels) ? `${name}(${channels})` : null;
}

/** Of a text that is one complete value. */
export function isCssColor(text: string): boolean {
  const value = text.trim().toLowerCase();
  if (value.startsWith('#')) return /^#(?:[\da-f]{3,4}|[\da-f]{6}|[\da-f]{8})$/.test(value);
  const [, name, inside = ''] = /^([a-z-]+)\((.*)\)$/s.exec(value) ?? [];
  if (name === undefined) return COLOR_NAMES.has(value) || CHANGING_NAMES.has(value);
  const form = NOTATIONS.get(SAME.get(name) ?? name);
  // Reckoned or taken from another colour: only the browser can tell.
  return form ? /\(|^\s*from\s/.test(inside) || form.test(inside.trim()) : COMPOSED.test(name);
}
