/**
 * Writes the package's type declarations into dist/, after Vite has built its code; `npm run build:lib` runs it. Type
 * errors are told and stop nothing. Corvalen replaces this file, so changes made here are lost.
 *
 *   node build-types.mjs <compiler configuration> <tsc or vue-tsc>
 */
import { spawnSync } from 'node:child_process';
import { existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { basename, dirname, isAbsolute, join, relative, resolve } from 'node:path';

const [configuration, compiler] = process.argv.slice(2);
const library = createRequire(resolve('package.json'));
const { compilerOptions, include } = JSON.parse(readFileSync(configuration, 'utf8'));
const outDir = resolve(compilerOptions.outDir);

/** Only Svelte's own tool can tell the types of its components. */
async function emitSvelte() {
  const { emitDts } = library('svelte2tsx');
  const svelteShimsPath = library.resolve('svelte2tsx/svelte-shims-v4.d.ts');
  await emitDts({ tsconfig: configuration, libRoot: resolve(compilerOptions.rootDir), declarationDir: outDir, svelteShimsPath });
}

function emit() {
  const manifest = library.resolve(`${compiler === 'tsc' ? 'typescript' : compiler}/package.json`);
  const { bin } = JSON.parse(readFileSync(manifest, 'utf8'));
  const program = join(dirname(manifest), bin[compiler] ?? bin);
  const { stdout } = spawnSync(process.execPath, [program, '-p', configuration], { encoding: 'utf8' });
  if (stdout.trim()) console.warn(`Type errors, which the package is built in spite of:\n${stdout.trim()}`);
}

const ENDING = /\.[mc]?[jt]sx?$/;

/**
 * Goes from a declaration to those that it imports. Without a file ending an import means nothing to TypeScript where it
 * finds modules as Node.js does (`nodenext`), and the stylesheets beside the sources aren't in the package.
 */
function finish(path, finished) {
  if (finished.has(path)) return;
  finished.add(path);
  const text = readFileSync(path, 'utf8')
    .replace(/^import ['"][^'"]+\.(css|scss|sass|less)(\?\w+)?['"];\n/gm, '')
    .replace(/(\b(?:from|import)\s*\(?\s*['"])(\.\.?(?:\/[^'"]*)?)(?=['"])/g, (whole, start, name) => {
      const module = name.replace(ENDING, '');
      const rest = ['', '/index'].find((one) => existsSync(resolve(dirname(path), `${module}${one}.d.ts`)));
      if (rest === undefined) return whole;
      finish(resolve(dirname(path), `${module}${rest}.d.ts`), finished);
      return `${start}${module}${rest}.js`;
    });
  writeFileSync(path, text);
}

/**
 * Adds the type of each component's properties ("ButtonProps" for "Button") where the library exports none: components
 * of Vue, Svelte and Lit hold it within.
 */
function addProperties(index) {
  const ts = library('typescript');
  // TypeScript 7 tells programs nothing.
  if (!ts.createProgram) return [];
  const { options } = ts.convertCompilerOptionsFromJson(compilerOptions, resolve('.'));
  const program = ts.createProgram([index], options);
  const checker = program.getTypeChecker();
  const exported = checker.getExportsOfModule(checker.getSymbolAtLocation(program.getSourceFile(index)));
  const names = exported.map(({ name }) => name);
  const types = exported.flatMap((symbol) => {
    const { name } = symbol;
    const origin = symbol.flags & ts.SymbolFlags.Alias ? checker.getAliasedSymbol(symbol) : symbol;
    if (!(origin.flags & ts.SymbolFlags.Value) || names.includes(`${name}Props`)) return [];
    const type = propertiesOf(name, checker.getTypeOfSymbol(origin), ts, checker);
    return type ? [{ name, type }] : [];
  });
  if (types.length === 0) return [];
  const path = join(outDir, 'component-properties.d.ts');
  const lines = types.map(({ name, type }) => `export type ${name}Props = ${type};\n`);
  const imports = types.map(({ name }) => name).join(', ');
  writeFileSync(path, `import type { ${imports} } from './index.js';\n${lines.join('')}`);
  writeFileSync(index, `${readFileSync(index, 'utf8')}export * from './component-properties.js';\n`);
  return [path];
}

/** Null for what is no component. */
function propertiesOf(name, type, ts, checker) {
  const [instance] = type.getConstructSignatures().map((signature) => signature.getReturnType());
  if (instance?.getProperty('$props')) return `InstanceType<typeof ${name}>['$props']`;
  if (instance?.getProperty('updateComplete')) {
    const own = checker.getPropertiesOfType(instance).filter((property) => isOwn(property) && isPublic(property, ts));
    return `Partial<Pick<${name}, ${own.map((property) => `'${property.name}'`).join(' | ') || 'never'}>>`;
  }
  // Svelte declares a class as well for a component with a type parameter, and for one in the syntax of Svelte 4.
  const names = [type.aliasSymbol?.name, type.symbol?.name];
  if (names.includes('Component') || instance?.getProperty('$$prop_def')) {
    return `import('svelte').ComponentProps<typeof ${name}>`;
  }
  // Vue's form of a component with a type parameter.
  const [call] = type.getCallSignatures();
  return call?.getReturnType().getProperty('__ctx') ? `Parameters<typeof ${name}>[0]` : null;
}

/** Declared by the library, also in a class that its components have in common, and not by Lit or the browser. */
const isOwn = ({ valueDeclaration }) => {
  const path = valueDeclaration && relative(outDir, valueDeclaration.getSourceFile().fileName);
  return path !== undefined && !path.startsWith('..') && !isAbsolute(path);
};

const isPublic = ({ valueDeclaration, flags }, ts) => {
  const hidden = ts.ModifierFlags.Private | ts.ModifierFlags.Protected;
  return !(flags & ts.SymbolFlags.Method) && !(ts.getCombinedModifierFlags(valueDeclaration) & hidden);
};

function isInstalled(name) {
  try {
    return Boolean(library.resolve(name));
  } catch {
    return false;
  }
}

try {
  if (existsSync('svelte.config.js') && isInstalled('svelte2tsx')) await emitSvelte();
  else emit();
  const index = join(outDir, 'index.d.ts');
  const entry = basename(include[0]).replace(ENDING, '');
  if (entry !== 'index') {
    const hasDefault = /\bdefault\s*[,}]/.test(readFileSync(join(outDir, `${entry}.d.ts`), 'utf8'));
    writeFileSync(index, `export * from './${entry}';\n${hasDefault ? `export { default } from './${entry}';\n` : ''}`);
  }
  const offered = new Set();
  finish(index, offered);
  for (const path of addProperties(index)) offered.add(path);
  // Svelte's tool declares the demo page and the stories as well.
  for (const name of readdirSync(outDir, { recursive: true })) {
    const path = join(outDir, name);
    if (path.endsWith('.d.ts') && !offered.has(path)) rmSync(path);
  }
} catch (error) {
  console.warn(`The package has no type declarations: ${error.message}`);
}
