import { isSafeComponentName } from '../../common/components/component-names.ts';
import { isSource } from '../../common/components/file-kinds.ts';
import { withLineFeeds } from '../../common/text/line-ends.ts';
import { fieldsOf } from '../../common/values/records.ts';
import { BUNDLED_PACKAGES, EFFECT_ENDING, STYLESHEET_TYPES } from './package-build-config.ts';
import { PACKAGING_PROFILES, type PackagingProfile } from './packaging-profile.ts';

export type PackageManifest = Record<string, unknown>;

export interface BarrelEntry {
  /** The name of the component's directory. */
  name: string;
  /** From the barrel to that directory, beginning with "./". */
  importPath: string;
  /** Set for a component that consists of stylesheets only. */
  stylesheets?: readonly string[] | null;
}

/** Gives a library's `package.json` the form of an installable package. */
export function libraryManifest(
  manifest: PackageManifest,
  options: { version: string; packageName?: string; profile?: PackagingProfile },
): PackageManifest {
  const { version, packageName, profile = PACKAGING_PROFILES.react } = options;
  const { private: _, types: __, ...kept } = manifest;
  const types = profile.declarations !== 'none' && { types: './dist/index.d.ts' };
  return {
    ...kept,
    version,
    ...(packageName && { name: packageName }),
    type: 'module',
    main: './dist/index.js',
    module: './dist/index.js',
    ...types,
    exports: {
      '.': {
        ...types,
        // Tells an application's tools that they have components to compile.
        ...(profile.framework === 'svelte' && { svelte: './dist/index.js' }),
        import: './dist/index.js',
      },
      './style.css': stylesheet('style.css'),
      './tokens.css': stylesheet('tokens/tokens.css'),
      './variables.css': stylesheet('tokens/variables.css'),
      './fonts.css': stylesheet('tokens/fonts.css'),
      './package.json': './package.json',
    },
    files: ['dist', 'README.md'],
    sideEffects: profile.sideEffectfulModules || EFFECTS,
    ...frameworkAsPeer(manifest, profile.peers),
  };
}

/** TypeScript refuses the import where the application itself declares no stylesheets. */
const stylesheet = (file: string) => ({ types: `./dist/${STYLESHEET_TYPES}`, default: `./dist/${file}` });

/** What counts when it is only loaded. Of other packages nobody can say, and they come along with the components alone. */
const EFFECTS = ['**/*.css', '**/*.scss', `**/*${EFFECT_ENDING}`, `./dist/${BUNDLED_PACKAGES}/**`];

/** For a library whose components run on both. */
export const REACT_RANGE = '^18.0.0 || ^19.0.0';
/** What Vite's scaffolder has written for React, and an application on React 18 can't take. Nobody chose it. */
const SCAFFOLDED_REACT = ['^19.1.0', '^19.1.1'];

/** A range that only the development dependencies hold stays there as well: the library's own tools need it. */
function frameworkAsPeer(manifest: PackageManifest, peers: readonly string[]): PackageManifest {
  const declared = fieldsOf(manifest.peerDependencies);
  const regular = fieldsOf(manifest.dependencies);
  const development = fieldsOf(manifest.devDependencies);
  const ranges = peers.flatMap((name) => {
    const range = declared[name] ?? regular[name] ?? development[name];
    if (range === undefined) return [];
    const isScaffolded = /^react(-dom)?$/.test(name) && SCAFFOLDED_REACT.includes(String(range));
    return [[name, isScaffolded ? REACT_RANGE : range]];
  });
  if (ranges.length === 0) return {};
  const found = Object.fromEntries(ranges);
  return {
    peerDependencies: { ...declared, ...found },
    dependencies: Object.fromEntries(Object.entries(regular).filter(([name]) => !Object.hasOwn(found, name))),
  };
}

/** The module that gives the package its exports. */
export function barrelSource(components: readonly BarrelEntry[]): string {
  const entries = components
    .filter(({ name }) => isSafeComponentName(name))
    .sort((one, other) => one.name.localeCompare(other.name));
  const lines = entries.flatMap(({ importPath, stylesheets }) =>
    stylesheets ? stylesheets.map((file) => `import '${importPath}/${file}';`) : [`export * from '${importPath}';`],
  );
  const hasExports = entries.some(({ stylesheets }) => !stylesheets);
  return ['// The public surface of this design system.', ...lines, ...(hasExports ? [] : ['export {};']), ''].join(
    '\n',
  );
}

/**
 * Whether a component's barrel is one of those that Corvalen once wrote, with the component and its properties alone.
 * What else the module has come to export would be missing from the package.
 */
export function isSupersededComponentBarrel(source: string, componentBase: string): boolean {
  const from = `from './${componentBase}';`;
  const former = [`export { ${componentBase} } ${from}`, `export type { ${componentBase}Props } ${from}`];
  // The starters had them the other way round.
  return [former, former.toReversed()].some((lines) => lines.join('\n') === withLineFeeds(source).trim());
}

/** The stylesheets of a component that has nothing else to load; null for one that has a module. */
export function stylesheetOnlyComponent(files: readonly string[]): string[] | null {
  if (files.some(isSource)) return null;
  const stylesheets = files.filter((name) => /\.s?css$/.test(name)).sort();
  return stylesheets.length > 0 ? stylesheets : null;
}

/**
 * The compiler configuration for the package's types, as `build-types.mjs` takes it: the first file in `include` is the
 * package's entry. Only what that offers is declared.
 */
export function declarationTsconfig(options: { include: readonly string[]; profile: PackagingProfile }): string {
  const { include, profile } = options;
  const compilerOptions = {
    target: 'ES2022',
    lib: ['ES2022', 'DOM', 'DOM.Iterable'],
    module: 'ESNext',
    moduleResolution: 'bundler',
    declaration: true,
    emitDeclarationOnly: true,
    outDir: 'dist',
    rootDir: 'src',
    skipLibCheck: true,
    strict: false,
    noEmitOnError: false,
    allowImportingTsExtensions: false,
    ...profile.tsCompilerOptions,
  };
  return `${JSON.stringify({ compilerOptions, include }, null, 2)}\n`;
}

/** The name of the library as one identifier: "DesignSystem" for "@design-system". */
export function globalNameFor(packageName: string): string {
  const name = packageName.replace(/^@/, '').replace(/[^A-Za-z0-9]+(.?)/gs, (_, next: string) => next.toUpperCase());
  return /^[A-Za-z_$]/.test(name) ? name : `DS${name}`;
}
