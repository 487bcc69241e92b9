/**
 * Builds the design tokens into src/tokens/variables.css: `npm run build:tokens`.
 *
 * SD_BRAND_DIR      folder with the brand's token documents
 * SD_PREFIX         prefix of the custom properties; empty for none
 * SD_MODE           writes variables.<mode>.css with only what this mode changes
 * SD_MODE_SELECTOR  where that mode applies
 * SD_OUTPUT_DIR     folder for the stylesheet instead of src/tokens
 */
import { existsSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';

const brandDir = process.env.SD_BRAND_DIR || '../../../tokens/default';
const prefix = process.env.SD_PREFIX ?? '{{cssPrefix}}';
const mode = process.env.SD_MODE ?? '';
const modeSelector = process.env.SD_MODE_SELECTOR || `[data-theme='${mode}']`;

const outputDir = process.env.SD_OUTPUT_DIR;
const stylesheet = mode ? `variables.${mode}.css` : 'variables.css';

/** Corvalen's own builds name their documents. */
const documents = process.env.CORVALEN_TOKEN_DOCUMENTS?.split(',').filter(Boolean);

/**
 * Style Dictionary empties a file before it fills it. A page that is open in Storybook could read it in between and
 * stay without tokens, so that the stylesheet is written beside the old one and takes its place as a whole.
 */
const UNFINISHED = '.new';

function putInPlace() {
  const path = `src/tokens/${stylesheet}`;
  // Without a single token there is none.
  if (!existsSync(path + UNFINISHED)) return;
  const former = existsSync(path) ? readFileSync(path, 'utf8') : '';
  // Corvalen adds the other modes' rules. They follow the first one, whose values are renewed here.
  const otherModes = mode || documents ? '' : former.replace(/^[\s\S]*?^}\s*$/m, '').trim();
  const text = readFileSync(path + UNFINISHED, 'utf8') + (otherModes && `\n${otherModes}\n`);
  if (text === former) {
    rmSync(path + UNFINISHED);
  } else {
    writeFileSync(path + UNFINISHED, text);
    renameSync(path + UNFINISHED, path);
  }
}

/** In the order of the layers where it is known: of two tokens at one path, the later document's counts. */
function sources() {
  // Names may hold characters that mean something in a pattern.
  const literal = (path) => path.replace(/[?*()[\]]/g, '[$&]');
  if (documents) return documents.map((name) => literal(`${brandDir}/${name}`));
  // A brand with modes lists its layers' documents; beside them lie those of the modes.
  const list = `${brandDir}/tokens.resolver.json`;
  if (!existsSync(list)) return [`${literal(brandDir)}/*.tokens.json`];
  const { sets } = JSON.parse(readFileSync(list, 'utf8'));
  return Object.values(sets).flatMap((set) => set.sources.map(({ $ref }) => literal(`${brandDir}/${$ref}`)));
}

/** The one rule for names of custom properties, which Corvalen applies as well. */
function customProperty(path) {
  const name = path
    .replace(/\.\$root$/, '')
    .replace(/\./g, '-')
    .replace(/([a-z0-9])([A-Z])/g, '$1-$2')
    .replace(/([A-Z]+)([A-Z][a-z])/g, '$1-$2')
    .toLowerCase()
    .replace(/-*[^\w\u0080-\uffff-][^\w\u0080-\uffff]*/g, (run, at, whole) =>
      at === 0 || at + run.length === whole.length ? '' : '-',
    )
    .replace(/^-+/, '');
  return prefix ? `${prefix}-${name}` : name;
}

/**
 * The one rule for what may stand in a stylesheet, which Corvalen applies as well: behind a value with a bracket or a quote
 * too few, browsers lose whatever follows.
 */
function isWholeCssValue(text) {
  const pieces =
    /\/\*.*?\*\/|"(?:[^"\\\n\r\f]|\\(?:\r\n|.))*"|'(?:[^'\\\n\r\f]|\\(?:\r\n|.))*'|(?<![\w\u0080-\uffff#@-])url\((?:\s*(?:[^\s"'()\\]|\\[^\n\r\f])*\s*\)|(?!\s*["']))|\\[^\n\r\f]/gis;
  let rest = text.replace(pieces, (piece) => {
    if (/^["'/]/.test(piece)) return piece.startsWith('/') ? ' ' : '0';
    // An address without quotes has rules of its own, also where escapes spell its name.
    return piece.startsWith('\\') ? '`' : piece.length > 4 ? '()' : ';';
  });
  if (text.includes('\0') || rest.trim() === '' || /["'\\;!{}]|\/\*|`.*\(|\(.*`/s.test(rest)) return false;
  for (let before = ''; before !== rest; ) {
    before = rest;
    rest = rest.replace(/\([^()[\]]*\)|\[[^()[\]]*\]/g, '');
  }
  return !/[()[\]]/.test(rest);
}

/** The one rule for what browsers have to reckon, which Corvalen applies as well. */
function isSum(text) {
  const number = '[+-]?(?:\\d+(?:\\.\\d+)?|\\.\\d+)(?:e[+-]?\\d+)?';
  const operand = `(?:~|${number}(?:[a-z]+|%)?)`;
  const step = `(?:(?:\\s+[+-]\\s+|\\s*\\*\\s*)${operand}|\\s*/\\s*(?:~|${number}(?![\\w%.])))`;
  const sum = new RegExp(`^\\s*${operand}${step}+\\s*$`, 'i');
  // References and functions count as numbers. What was a sum in brackets is marked.
  let rest = text.replaceAll('~', '?').replace(/\{[^{}]+\}/g, '1');
  for (let before = ''; before !== rest; ) {
    before = rest;
    rest = rest.replace(/([\w-]*)\(([^()]*)\)/g, (all, name, inside) => {
      if (name) return '1';
      if (sum.test(inside)) return '~';
      return /^[\w.%~+-]+$/.test(inside.trim()) ? inside.trim() : all;
    });
  }
  return rest.trim() === '~' || sum.test(rest);
}

const isObject = (value) => typeof value === 'object' && value !== null && !Array.isArray(value);

/** Keeps Style Dictionary from mixing the lists and records of two documents that define the same token. */
class Whole {
  constructor(value) {
    this.value = value;
  }
}

/**
 * A reference such as "{ color.red }" is found without blanks only. Design tools write "rgba({color.black}, 0.5)" for
 * another colour with an opacity of its own, which CSS says in other words.
 */
const inCssTerms = (_, value) =>
  typeof value === 'string'
    ? value
        .replace(/\{\s*([^{}]+?)\s*\}/g, '{$1}')
        .replace(/\brgba?\(\s*(\{[^{}]+\}|#[\da-f]+)\s*,\s*(\{[^{}]+\}|[\d.]+%?)\s*\)/gi, 'rgb(from $1 r g b / $2)')
    : value;

function readDocument({ contents, filePath }) {
  try {
    const tree = JSON.parse(contents.replace(/^\uFEFF/, ''), inCssTerms);
    if (!isObject(tree)) throw new Error('it holds no tree of tokens.');
    return withOwnTypes(tree);
  } catch (error) {
    throw new Error(`${filePath} is not valid JSON: ${error.message}`);
  }
}

const types = new Map();

/**
 * Each document's groups give their type to its own tokens only: Style Dictionary merges the documents first. A token
 * without any takes that of the one it replaces.
 */
function withOwnTypes(tree, inherited, path = '') {
  const $type = tree.$type ?? inherited ?? types.get(path);
  if (Object.hasOwn(tree, '$value')) {
    types.set(path, $type);
    // Style Dictionary's own output, as some publish it, repeats each token as it was before: that would count here.
    const { original, ...token } = tree;
    // The description becomes a comment of the stylesheet and must not end it.
    const $description = tree.$description && String(tree.$description).replaceAll('*/', '* /');
    const { value, type = $type } = inFormat(tree.$value, $type);
    if (typeof value === 'string') return { ...token, ...asWritten(value, type), ...($description && { $description }) };
    const $value = typeof value === 'object' ? new Whole(value) : value;
    return { ...token, $value, ...(type && { $type: type }), ...($description && { $description }) };
  }
  // A list is a group too, whose keys are numbers.
  const isGroup = (value) => typeof value === 'object' && value !== null;
  const isOwnToken = (key, value) => key === '$root' && Object.hasOwn(value, '$value');
  const children = Object.entries(tree).filter(
    ([key, value]) => isGroup(value) && (!key.startsWith('$') || isOwnToken(key, value)),
  );
  return Object.fromEntries(children.map(([key, value]) => [key, withOwnTypes(value, $type, `${path}.${key}`)]));
}

/** Three numbers, and a fourth only behind commas and an "a". */
const PLAIN_COLOR = /^(rgb|hsl)a?\(\s*[\d.]+(\s*[,\s]\s*[\d.]+%?){2}\s*((?<=a\(.*),\s*[\d.]+\s*)?\)$/i;

/**
 * Style Dictionary misreads other colours, "rgb(0 0 0 / 40%)" as opaque black, the commas inside of a function as those of a
 * list of fonts, and all but the first of several durations. Plain text it leaves alone. Corvalen keeps such values from it
 * by empty comments.
 */
function asWritten(text, type) {
  const $value = text.replaceAll('/**/', '');
  const isMisread =
    (type === 'duration' && /[(,]/.test($value)) ||
    (type === 'fontFamily' && /[\w-]\(/.test($value)) ||
    (type === 'color' && /[\s,(]/.test($value) && !PLAIN_COLOR.test($value));
  return { $value, ...(type && { $type: isMisread ? 'string' : type }) };
}

/** How design tools export values of several parts, and how the format has them. */
const EXPORTED = [
  {
    type: 'shadow',
    tells: (value) => 'color' in value && ('x' in value || 'shadowType' in value),
    read: ({ x, y, radius, type, shadowType, ...parts }) => ({
      ...{ offsetX: x, offsetY: y, blur: radius, ...parts },
      inset: /inner|inset/i.test(type ?? shadowType),
    }),
  },
  { type: 'cubicBezier', tells: (value) => 'x1' in value, read: ({ x1, y1, x2, y2 }) => [x1, y1, x2, y2] },
  {
    type: 'transition',
    tells: (value) => 'easingFunction' in value,
    read: ({ easingFunction, ...parts }) => ({ ...parts, timingFunction: easingFunction }),
  },
];
const LENGTHS = new Set(['offsetX', 'offsetY', 'blur', 'spread', 'width', 'fontSize']);
/** By hundreds. */
const WEIGHTS = [
  /^(thin|hairline)$/,
  /^(extra|ultra)light$/,
  /^light$/,
  /^(regular|book|roman)$/,
  /^medium$/,
  /^(semi|demi)bold$/,
  /^bold$/,
  /^(extra|ultra)bold$/,
  /^(black|heavy)$/,
  /^(extra|ultra)black$/,
];

/** Types whose numbers mean nothing without a unit, by the names that the format and design tools have for them. */
const HAS_UNIT =
  /^(dimension|length|spac(e|ing)|siz(e|ing)|border-?(radius|width)|font-?sizes?|letter-?spacing|paragraph(spacing|indent)|duration|time)$/i;

/** The other types and parts whose values can be reckoned. */
const IS_NUMBER = /^(number|opacity|line-?heights?|offset[xy]|blur|spread|width|delay)$/i;

/** A value in the format's own terms, and its type when the value alone tells it. */
function inFormat(value, type = '') {
  // Design tools reckon by themselves.
  const canBeReckoned = typeof value === 'string' && (HAS_UNIT.test(type) || IS_NUMBER.test(type));
  if (canBeReckoned && isSum(value)) return { value: `calc(${value})` };
  if (/^font-?weights?$/i.test(type)) return { value: partInFormat('fontWeight', value) };
  if (Array.isArray(value)) {
    const parts = value.map((part) => inFormat(part));
    return { value: parts.map((part) => part.value), type: parts[0]?.type };
  }
  if (!isObject(value) || 'unit' in value || 'colorSpace' in value) return { value, type: typeOf(value) };
  const exported = EXPORTED.find(({ tells }) => tells(value));
  const read = exported ? exported.read(value) : value;
  if (Array.isArray(read)) return { value: read, type: exported.type };
  const parts = Object.entries(read).map(([key, part]) => [key, partInFormat(key, part)]);
  return { value: Object.fromEntries(parts), type: exported?.type ?? typeOf(read) };
}

/** Design tools write plain numbers for pixels, and the names that a font gives its weights. */
function partInFormat(key, part) {
  // A text's line height can be a number of its own, but not such a large one.
  if (isPlainNumber(part) && (LENGTHS.has(key) || (key === 'lineHeight' && part > 4))) return `${part}px`;
  if (key === 'lineHeight' && part === 'AUTO') return 'normal';
  if (key !== 'fontWeight') return inFormat(part, key).value;
  if (isObject(part) || /\{/.test(part)) return inFormat(part).value;
  const name = String(part).toLowerCase().replace(/italic|oblique|[^a-z]/g, '');
  const weight = WEIGHTS.findIndex((names) => names.test(name));
  return weight === -1 ? part : Math.min((weight + 1) * 100, 950);
}

const TELLING_PARTS = {
  colorSpace: 'color',
  offsetX: 'shadow',
  offsetY: 'shadow',
  timingFunction: 'transition',
  fontSize: 'typography',
  fontFamily: 'typography',
  position: 'gradient',
  stops: 'gradient',
  style: 'border',
};

/** What a value of several parts is, whether its document says so or not. */
function typeOf(value) {
  if (!isObject(value)) return undefined;
  if ('unit' in value) return ['ms', 's'].includes(value.unit) ? 'duration' : 'dimension';
  return TELLING_PARTS[Object.keys(TELLING_PARTS).find((key) => key in value)];
}

/** The parts in CSS's order, for types that Style Dictionary writes with "undefined" or "[object Object]" in them. */
const PARTS = {
  transition: ({ duration, timingFunction, delay }) => [duration, timingFunction, delay],
  gradient: ({ color, position }) => [color, /^[\d.]+$/.test(position) ? `${position * 100}%` : position],
};

function inWords(value, type) {
  if (type === 'gradient' && value.stops) {
    // Only a design tool's export tells the kind of gradient and its angle.
    const { gradientType = 'linear', rotation = 180, stops } = value;
    const angle = { linear: `${rotation}deg, `, angular: `from ${rotation}deg, ` }[gradientType] ?? '';
    return `${{ angular: 'conic' }[gradientType] ?? gradientType}-gradient(${angle}${inWords(stops, type)})`;
  }
  // Some write a whole list as one name, which would be quoted as such.
  if (type === 'fontFamily') return [value].flat().flatMap((name) => (name.split ? name.split(/\s*,\s*/) : name));
  const parts = PARTS[type];
  if (!parts || typeof value === 'string') return value;
  const write = (one) => (isObject(one) ? parts(one).filter(Boolean).map(partInWords).join(' ') : one);
  return [value].flat().map(write).join(', ');
}

function partInWords(part) {
  if (Array.isArray(part)) return `cubic-bezier(${part.join(', ')})`;
  if (!isObject(part)) return part;
  if ('unit' in part) return `${part.value}${part.unit}`;
  const { colorSpace, components, alpha = 1 } = part;
  const channels = `${components.join(' ')} / ${alpha}`;
  return /^(hsl|hwb|(ok)?(lab|lch))$/.test(colorSpace) ? `${colorSpace}(${channels})` : `color(${colorSpace} ${channels})`;
}

/** Another spelling of the token that it refers to. They share a custom property, which would refer to itself. */
function isOtherSpelling({ path, original }) {
  const target = /^\{([^{}]+)\}$/.exec(original.$value)?.[1];
  return target !== undefined && customProperty(target.trim()) === customProperty(path.join('.'));
}

const isPlainNumber = (value) => /^-?[\d.]+$/.test(value) && Number(value) !== 0;

const told = new Set();

/** Style Dictionary asks more than once. Corvalen reads these lines. */
function tell(sentence) {
  if (!told.has(sentence)) console.warn(sentence);
  told.add(sentence);
}

/** CSS has no form for a record of an unknown kind. */
function canBeWritten({ $value, $type, path, original }) {
  const name = path.join('.');
  if ([$value].flat().some(isObject)) {
    tell(`Left out, since CSS has no form for its value: ${name}`);
    return false;
  }
  if (typeof $value === 'string' && !isWholeCssValue($value)) {
    tell(`Left out, since its value is not one complete CSS value: ${name}`);
    return false;
  }
  // "float" is a design tool's word for any number.
  const needsUnit = HAS_UNIT.test($type) || (($type ?? 'float') === 'float' && path.some((key) => HAS_UNIT.test(key)));
  if (needsUnit && isPlainNumber(original.$value)) tell(`Has no unit: ${name}, written as ${$value}`);
  return true;
}

const CHANNELS = /^\s*[\d.]+%?([\s,]+[\d.]+%?){2}\s*$/;
const MAX_REFERENCES = 20;

/**
 * Writes references inside shadows, type styles and other composite values as var(). Left to itself, Style Dictionary
 * looks for the resolved value in the finished text and can replace part of another: "10px" becomes "1var(--size-0)".
 */
function linkComposites(tokens) {
  const valueAt = (path) => path.split('.').reduce((group, key) => group?.[key], tokens)?.$value;
  const isToken = (path) => valueAt(path) !== undefined;
  const channelsAt = (path, depth = 0) => {
    const value = valueAt(path);
    const target = /^\{([^{}]+)\}$/.exec(value)?.[1];
    if (target !== undefined) return depth < MAX_REFERENCES ? channelsAt(target, depth + 1) : undefined;
    return CHANNELS.test(value) ? value : undefined;
  };
  /** A token that keeps the channels of a colour only is none to take them from. */
  const withChannels = (text) =>
    text.replace(/rgb\(from (\{([^{}]+)\}) r g b \/ /g, (all, reference, path) => {
      const channels = channelsAt(path);
      return channels === undefined ? all : `rgb(${reference}${channels.includes(',') ? ',' : ' /'} `;
    });
  const link = (value) => {
    if (typeof value === 'string') {
      return withChannels(value).replace(/\{([^{}]+)\}/g, (reference, path) =>
        isToken(path) ? `var(--${customProperty(path)})` : reference,
      );
    }
    if (Array.isArray(value)) return value.map(link);
    if (!isObject(value) || 'unit' in value || 'colorSpace' in value) return value;
    return Object.fromEntries(Object.entries(value).map(([key, part]) => [key, link(part)]));
  };
  const walk = (tree) =>
    Object.fromEntries(
      Object.entries(tree).map(([key, value]) => {
        if (!isObject(value)) return [key, value];
        if (!Object.hasOwn(value, '$value')) return [key, walk(value)];
        if (typeof value.$value === 'string') return [key, { ...value, $value: withChannels(value.$value) }];
        if (!(value.$value instanceof Whole)) return [key, value];
        const { colorSpace } = value.$value.value;
        // Style Dictionary would squeeze the colour into the smallest of all spaces.
        if (colorSpace && !/^(srgb|hsl|hwb)$/.test(colorSpace)) {
          return [key, { ...value, $value: partInWords(value.$value.value), $type: 'string' }];
        }
        return [key, { ...value, $value: inWords(link(value.$value.value), value.$type) }];
      }),
    );
  return walk(tokens);
}

export default {
  source: sources(),
  usesDtcg: true,
  log: { warnings: 'warn' },
  hooks: {
    actions: { 'put-in-place': { do: putInPlace, undo: () => {} } },
    parsers: { 'token-document': { pattern: /\.tokens\.json$/, parser: readDocument } },
    preprocessors: { 'composite-references': linkComposites },
    transforms: {
      // Style Dictionary's own fails on words that CSS knows, such as "auto", and makes 12 a length of twelve letters.
      'size/rem': {
        type: 'value',
        filter: ({ $type }) => $type === 'dimension' || $type === 'fontSize',
        transform: ({ $value }) => partInWords($value),
      },
      'name/custom-property': { type: 'name', transform: (token) => customProperty(token.path.join('.')) },
    },
  },
  parsers: ['token-document'],
  preprocessors: ['composite-references'],
  platforms: {
    css: {
      transformGroup: 'css',
      transforms: ['name/custom-property'],
      ...(prefix && { prefix }),
      buildPath: `${outputDir ?? 'src/tokens'}/`,
      actions: outputDir ? [] : ['put-in-place'],
      files: [
        {
          destination: outputDir ? stylesheet : stylesheet + UNFINISHED,
          format: 'css/variables',
          filter: (token) =>
            (!mode || token.$extensions?.['com.corvalen']?.mode === mode) && !isOtherSpelling(token) && canBeWritten(token),
          options: { outputReferences: true, ...(mode && { selector: modeSelector }) },
        },
      ],
    },
  },
};
