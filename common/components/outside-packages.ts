import type { BuiltinPlatformId } from '../platforms/platform-ids.ts';

/** Scans the text alone: a type import counts, an `import()` doesn't. */
const IMPORT = /(?:import|from)\s+(?:'([^./'][^']*)'|"([^./"][^"]*)")/;

const PACKAGES_OF: Record<BuiltinPlatformId, string[]> = {
  react: ['react', 'react-dom'],
  lit: ['lit'],
  vue: ['vue'],
  svelte: ['svelte'],
  vanilla: [],
};
/** Never listed, nor what lies below them: every library has them. */
const FRAMEWORK_PACKAGES = [...Object.values(PACKAGES_OF).flat(), '@storybook'];
export const IGNORED_FRAMEWORK_PACKAGES = [...FRAMEWORK_PACKAGES, '@lit'];

/** The packages that a component's source brings in beside its framework: what a conformance record lists. */
export function detectImplementationLibraries(source: string): string[] {
  return outsidePackages([...source.matchAll(new RegExp(IMPORT, 'g'))], FRAMEWORK_PACKAGES);
}

/** The packages that another platform's source may need replaced, from the first import of each line. */
export function thirdPartyImports(sources: readonly string[]): string[] {
  const lines = sources.flatMap((source) => source.split('\n'));
  return outsidePackages(
    lines.map((line) => line.match(IMPORT)),
    IGNORED_FRAMEWORK_PACKAGES,
  );
}

function outsidePackages(imports: readonly (RegExpMatchArray | null)[], ignored: readonly string[]): string[] {
  const names = imports.flatMap((found) => (found ? packageName(found[1] ?? found[2] ?? '') : []));
  const outside = names.filter((name) => !ignored.some((known) => name === known || name.startsWith(`${known}/`)));
  return [...new Set(outside)].sort();
}

function packageName(specifier: string): string {
  return specifier
    .split('/')
    .slice(0, specifier.startsWith('@') ? 2 : 1)
    .join('/');
}
