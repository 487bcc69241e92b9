/**
 * Builds the design tokens into src/tokens/variables.css: `npm run build:tokens`.
 *
 * SD_BRAND_DIR      folder with the brand's token documents
 * SD_PREFIX         prefix of the custom properties; empty for none
 * SD_MODE           writes variables.<mode>.css with only what this mode changes
 * SD_MODE_SELECTOR  where that mode applies
 */
import { appendFileSync, existsSync, readFileSync } from 'node:fs';

const STYLESHEET = 'src/tokens/variables.css';
const brandDir = process.env.SD_BRAND_DIR || '../../../tokens/default';
const prefix = process.env.SD_PREFIX ?? '{{cssPrefix}}';
const mode = process.env.SD_MODE ?? '';
const modeSelector = process.env.SD_MODE_SELECTOR || `[data-theme='${mode}']`;

/**
 * Corvalen's own builds name their documents and add the other modes' rules to the stylesheet. Any other build renews
 * the default mode's values and keeps those rules: all that follows the first one.
 */
const documents = process.env.CORVALEN_TOKEN_DOCUMENTS?.split(',').filter(Boolean);
const otherModes =
  documents || !existsSync(STYLESHEET) ? '' : readFileSync(STYLESHEET, 'utf8').replace(/^[\s\S]*?^}\s*$/m, '').trim();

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
    .replace(/\./g, '-')
    .replace(/([a-z0-9])([A-Z])/g, '$1-$2')
    .replace(/([A-Z]+)([A-Z][a-z])/g, '$1-$2')
    .toLowerCase()
    .replace(/-*[^\w\u0080-\uffff-][^\w\u0080-\uffff]*/g, (run, at, whole) =>
      at === 0 || at + run.length === whole.length ? '' : '-',
    );
  return prefix ? `${prefix}-${name}` : name;
}

const isObject = (value) => typeof value === 'object' && value !== null && !Array.isArray(value);

/** Keeps Style Dictionary from mixing the lists and records of two documents that define the same token. */
class Whole {
  constructor(value) {
    this.value = value;
  }
}

function readDocument({ contents, filePath }) {
  try {
    const tree = JSON.parse(contents.replace(/^\uFEFF/, ''));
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
    // The description becomes a comment of the stylesheet and must not end it.
    const $description = tree.$description && String(tree.$description).replaceAll('*/', '* /');
    const $value = typeof tree.$value === 'object' ? new Whole(tree.$value) : tree.$value;
    const told = $type ?? typeOf(tree.$value);
    return { ...tree, $value, ...(told && { $type: told }), ...($description && { $description }) };
  }
  // A list is a group too, whose keys are numbers.
  const isGroup = (value) => typeof value === 'object' && value !== null;
  const children = Object.entries(tree).filter(([key, value]) => !key.startsWith('$') && isGroup(value));
  return Object.fromEntries(children.map(([key, value]) => [key, withOwnTypes(value, $type, `${path}.${key}`)]));
}

const TELLING_PARTS = {
  colorSpace: 'color',
  offsetX: 'shadow',
  offsetY: 'shadow',
  timingFunction: 'transition',
  fontSize: 'typography',
  fontFamily: 'typography',
  position: 'gradient',
  style: 'border',
};

/** What a value of several parts is when its document doesn't say. */
function typeOf(value) {
  const part = Array.isArray(value) ? value[0] : value;
  if (!isObject(part)) return undefined;
  if ('unit' in part) return ['ms', 's'].includes(part.unit) ? 'duration' : 'dimension';
  return TELLING_PARTS[Object.keys(TELLING_PARTS).find((key) => key in part)];
}

/** The parts in CSS's order, for types that Style Dictionary writes with "undefined" or "[object Object]" in them. */
const PARTS = {
  transition: ({ duration, timingFunction, delay }) => [duration, timingFunction, delay],
  gradient: ({ color, position }) => [color, typeof position === 'number' ? `${position * 100}%` : position],
};

function inWords(value, type) {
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

const leftOut = new Set();

/** CSS has no form for a record of an unknown kind. */
function canBeWritten({ $value, path }) {
  if (![$value].flat().some(isObject)) return true;
  const name = path.join('.');
  // Style Dictionary asks more than once.
  if (!leftOut.has(name)) console.warn(`Left out, since CSS has no form for its value: ${name}`);
  leftOut.add(name);
  return false;
}

/**
 * Writes references inside shadows, type styles and other composite values as var(). Left to itself, Style Dictionary
 * looks for the resolved value in the finished text and can replace part of another: "10px" becomes "1var(--size-0)".
 */
function linkComposites(tokens) {
  const isToken = (path) => path.split('.').reduce((group, key) => group?.[key], tokens)?.$value !== undefined;
  const link = (value) => {
    if (typeof value === 'string') {
      return value.replace(/\{([^{}]+)\}/g, (reference, path) =>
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
        return [key, value.$value instanceof Whole ? { ...value, $value: inWords(link(value.$value.value), value.$type) } : value];
      }),
    );
  return walk(tokens);
}

export default {
  source: sources(),
  usesDtcg: true,
  log: { warnings: 'warn' },
  hooks: {
    actions: {
      'keep-other-modes': { do: () => appendFileSync(STYLESHEET, `\n${otherModes}\n`), undo: () => {} },
    },
    parsers: { 'token-document': { pattern: /\.tokens\.json$/, parser: readDocument } },
    preprocessors: { 'composite-references': linkComposites },
    transforms: {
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
      buildPath: 'src/tokens/',
      actions: otherModes ? ['keep-other-modes'] : [],
      files: [
        {
          destination: mode ? `variables.${mode}.css` : 'variables.css',
          format: 'css/variables',
          filter: (token) =>
            (!mode || token.$extensions?.['com.corvalen']?.mode === mode) && !isOtherSpelling(token) && canBeWritten(token),
          options: { outputReferences: true, ...(mode && { selector: modeSelector }) },
        },
      ],
    },
  },
};
