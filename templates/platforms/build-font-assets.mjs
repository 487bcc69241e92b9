/**
 * Writes the brand's fonts to src/tokens/fonts.css and their files beside it; `npm run build:tokens` runs it after
 * Style Dictionary. Corvalen runs the same code and replaces this file, so changes made here are lost.
 *
 * SD_BRAND_DIR  folder with the brand's fonts.json and token documents
 * SD_PREFIX     prefix of the custom properties; empty for none
 */
import { realpathSync } from 'node:fs';
import { access, mkdir, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { dirname, join, relative, resolve, sep } from 'node:path';

const HEADER = '/* Generated from tokens/<brand>/fonts.json. */';

/** What fonts.css will hold, and the font files that it needs. */
export async function readFontAssets({ brandDir, stackDocument, prefix }) {
  const [config, document] = await Promise.all([
    readJson(join(brandDir, 'fonts.json')),
    readJson(join(brandDir, stackDocument)),
  ]);
  const { imports, faces } = normalizeFontConfig(config);
  const files = [];
  const faceRules = faces
    .filter((face) => face.sources.length > 0)
    .flatMap((face) => {
      const sources = face.sources.map(({ path, format }) => {
        const file = locateFontFile(brandDir, path);
        files.push(file);
        const url = file.asset.replace(/[%#?']/g, encodeReserved);
        return `url(${cssString(`./fonts/${url}`)})${format ? ` format(${cssString(format)})` : ''}`;
      });
      return [
        '@font-face {',
        `  font-family: ${quoteFamily(face.family)};`,
        `  src: ${sources.join(', ')};`,
        ...(isDescriptor(face.weight) ? [`  font-weight: ${face.weight};`] : []),
        ...(isDescriptor(face.style) ? [`  font-style: ${face.style};`] : []),
        `  font-display: ${isDescriptor(face.display) ? face.display : 'swap'};`,
        '}',
        '',
      ];
    });
  const replaced = await fontKeysOfOthers(brandDir, stackDocument);
  const stacks = Object.entries(extractFontFamilyStacks(document?.fontFamily))
    .filter(([key]) => !replaced.has(key))
    .map(
      ([key, families]) => `  ${customProperty(`fontFamily.${key}`, prefix)}: ${families.map(quoteFamily).join(', ')};`,
    );
  const lines = [
    // Turbopack, which builds applications of Next.js, leaves out an import whose address has a comma.
    ...imports.map(({ url }) => `@import url(${cssString(url.replace(/[',]/g, encodeReserved))});`),
    ...(imports.length > 0 ? [''] : []),
    ...faceRules,
    ...(stacks.length > 0 ? [':root {', ...stacks, '}', ''] : []),
  ];
  return { css: [HEADER, '', ...(lines.length > 0 ? lines : [':root {}', ''])].join('\n'), files };
}

/**
 * Replaces what an earlier build left. A page that is open in Storybook reads each file as soon as it changes, so that
 * they appear as a whole, and only when they are others.
 */
export async function writeFontAssets(outputDir, { css, files }) {
  await Promise.all(files.map(({ source }) => access(source)));
  const fonts = join(outputDir, 'fonts');
  await mkdir(fonts, { recursive: true });
  const kept = new Set(files.map(({ asset }) => join(fonts, asset)));
  for (const entry of await readdir(fonts, { recursive: true, withFileTypes: true })) {
    const path = join(entry.parentPath, entry.name);
    if (!entry.isDirectory() && !kept.has(path)) await rm(path);
  }
  for (const { source, asset } of files) {
    await mkdir(dirname(join(fonts, asset)), { recursive: true });
    await replaceFile(join(fonts, asset), await readFile(source));
  }
  await replaceFile(join(outputDir, 'fonts.css'), Buffer.from(css));
}

async function replaceFile(path, content) {
  const former = await readFile(path).catch(() => null);
  if (former?.equals(content)) return;
  // A font that is gone may have left a folder of this name.
  if (former === null) await rm(path, { recursive: true, force: true });
  await writeFile(`${path}.new`, content);
  await rename(`${path}.new`, path);
}

/** Drops what names no font; numbers count as text. */
export function normalizeFontConfig(stored) {
  const optional = (entry, names) =>
    Object.fromEntries(names.map((name) => [name, text(entry[name])]).filter(([, value]) => value));
  return {
    imports: records(stored?.imports).flatMap((entry) => (text(entry.url) ? [{ url: text(entry.url) }] : [])),
    faces: records(stored?.faces)
      .filter((face) => text(face.family))
      .map((face) => ({
        family: text(face.family),
        ...optional(face, ['weight', 'style', 'display']),
        sources: records(face.sources)
          .filter((source) => text(source.path))
          .map((source) => ({ path: text(source.path), ...optional(source, ['format']) })),
      })),
  };
}

/**
 * The families of each font-family token by its key. One that refers to another token, or has names inside of a function,
 * already stands in variables.css.
 */
export function extractFontFamilyStacks(group) {
  const tokens = Object.entries(group ?? {}).filter(
    ([, token]) => isRecord(token) && '$value' in token && !/^[^'"]*\(/.test(token.$value),
  );
  const stacks = tokens.map(([key, { $value }]) => {
    const names = Array.isArray($value) ? $value : String($value).split(',');
    return [key, names.map((name) => unquote(String(name).trim())).filter(Boolean)];
  });
  return Object.fromEntries(
    stacks.filter(([, families]) => families.length > 0 && !families.some((family) => /\{.+\}/.test(family))),
  );
}

/** Stacks that another layer gives a value of its own. It stands in variables.css, which is loaded before fonts.css. */
async function fontKeysOfOthers(brandDir, stackDocument) {
  const names = await readdir(brandDir).catch(() => []);
  const others = names.filter((name) => name.endsWith('.tokens.json') && name !== stackDocument);
  const documents = await Promise.all(others.map((name) => readJson(join(brandDir, name))));
  return new Set(documents.flatMap((document) => Object.keys(document?.fontFamily ?? {})));
}

function locateFontFile(brandDir, path) {
  const folder = resolve(brandDir);
  const source = resolve(folder, path.replaceAll('\\', '/'));
  if (!source.startsWith(folder + sep)) throw new Error(`Font source path escapes brand directory: ${path}`);
  const asset = relative(folder, source).split(sep).join('/');
  return { path, source, asset: asset.replace(/^fonts\//, '') };
}

/** The one rule for names of custom properties, which style-dictionary.config.js applies as well. */
function customProperty(path, prefix) {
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
  return prefix ? `--${prefix}-${name}` : `--${name}`;
}

/** Generic families such as sans-serif only work without quotes. */
function quoteFamily(name) {
  return /^-?[a-z_\u0080-\uffff][\w\u0080-\uffff-]*$/i.test(name) ? name : cssString(name);
}

function cssString(value) {
  const escaped = value.replace(/[\\']/g, '\\$&').replace(/[\n\r\f]/g, (end) => `\\${end.charCodeAt(0).toString(16)} `);
  return `'${escaped}'`;
}

function encodeReserved(character) {
  return `%${character.charCodeAt(0).toString(16).toUpperCase()}`;
}

/** Such as "400", "100 900" or "oblique 10deg". */
function isDescriptor(value) {
  return value !== undefined && /^[\w\s.+-]+$/.test(value);
}

function unquote(name) {
  return /^(['"]).*\1$/s.test(name) && name.length > 1 ? name.slice(1, -1).trim() : name;
}

function text(value) {
  return typeof value === 'string' ? value.trim() : typeof value === 'number' && value !== 0 ? String(value) : '';
}

function records(value) {
  return Array.isArray(value) ? value.filter(isRecord) : [];
}

function isRecord(value) {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

async function readJson(path) {
  try {
    return JSON.parse(await readFile(path, 'utf8'));
  } catch {
    return undefined;
  }
}

// Before Node.js 24 a module isn't told whether it is the program.
if (import.meta.main ?? realpathSync(process.argv[1]) === import.meta.filename) {
  try {
    const assets = await readFontAssets({
      brandDir: process.env.SD_BRAND_DIR || '../../../tokens/default',
      stackDocument: 'primitive.tokens.json',
      prefix: process.env.SD_PREFIX ?? '{{cssPrefix}}',
    });
    await writeFontAssets('src/tokens', assets);
  } catch (error) {
    console.error(error.message);
    process.exitCode = 1;
  }
}
