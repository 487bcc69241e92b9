/** Which of the packages that a component imports work with one framework only. */
import { join } from 'node:path';
import { fieldsOf } from '../../common/values/records.ts';
import { findPackageDir } from '../files/installed-packages.ts';
import { readJsonLeniently } from '../files/json-file.ts';

/** By the package that a package built for it asks for. Web components, Lit's among them, work with every framework. */
const FRAMEWORKS: Readonly<Record<string, string>> = {
  react: 'react',
  vue: 'vue',
  svelte: 'svelte',
  preact: 'preact',
  'solid-js': 'solid',
  '@angular/core': 'angular',
};

/** By package name; a package that works with any of them has an empty list. */
export async function packageFrameworks(
  libraryDir: string,
  names: readonly string[],
): Promise<Record<string, string[]>> {
  const found = names.map(async (name) => [name, await frameworksOf(libraryDir, name)] as const);
  return Object.fromEntries(await Promise.all(found));
}

async function frameworksOf(libraryDir: string, name: string): Promise<string[]> {
  const folder = findPackageDir(libraryDir, name);
  const manifest = folder && fieldsOf(await readJsonLeniently(join(folder, 'package.json')));
  // Of a library without its packages the names are all that is known.
  if (!manifest) return Object.values(FRAMEWORKS).filter((framework) => name.split(/[^a-z]+/).includes(framework));
  const about = fieldsOf(manifest.peerDependenciesMeta);
  const isNeeded = (peer: string) => fieldsOf(about[peer]).optional !== true;
  const asked = [
    ...Object.keys(fieldsOf(manifest.peerDependencies)).filter(isNeeded),
    ...Object.keys(fieldsOf(manifest.dependencies)),
  ];
  return Object.keys(FRAMEWORKS).flatMap((one) => (asked.includes(one) ? (FRAMEWORKS[one] ?? []) : []));
}
