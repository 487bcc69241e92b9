/** What a package exports, written as one module, and what of the release is missing in the end. */
import { existsSync } from 'node:fs';
import { basename, dirname, extname, isAbsolute, join } from 'node:path';
import { componentCodeName, componentFileNames } from '../../../common/components/component-file-names.ts';
import { namesMatch } from '../../../common/components/component-names.ts';
import { isSource } from '../../../common/components/file-kinds.ts';
import type { ReleasedUnits } from '../../../common/releases/releases.ts';
import { componentLocation, isInfrastructureSyncName, SOURCES_UNIT } from '../../../common/sync/unit-names.ts';
import { fieldsOf } from '../../../common/values/records.ts';
import { buildIndexExport, componentDirFor, innerFolders } from '../../components/component-paths.ts';
import { lastPlace } from '../../components/former-places.ts';
import { componentsIn } from '../../components/library-components.ts';
import { importsOnly, moduleExports, type Origin } from '../../components/module-exports.ts';
import { readTextFile, writeFileAtomic } from '../../files/atomic-file.ts';
import { namesIn } from '../../files/folders.ts';
import { isBelow, isWithin, portableRelative } from '../../files/portable-path.ts';
import { indexFileIn } from '../../layout/library-root.ts';
import type { PlatformContext } from '../../layout/platform-context.ts';
import {
  type BarrelEntry,
  barrelSource,
  isSupersededComponentBarrel,
  stylesheetOnlyComponent,
} from '../../platforms/library-package.ts';
import type { Download } from '../release-overlay.ts';

export const ENTRY = 'src/corvalen-entry.ts';

/** What a release holds, as it lies in the copy. */
export interface ReleasedFiles {
  /** All that hold files of its components. Beside them may lie what came later, also in a folder that sorts them. */
  folders: ReadonlySet<string>;
  /** The library's own sources that it has, whatever they say by now. */
  sources: ReadonlySet<string>;
  /** A module with what the library's `index.ts` said then. Null for a release without one. */
  index: string | null;
}

/** A component of the release that has a source, and what it exports. */
export interface ReleasedComponent {
  name: string;
  exports: string[];
}

export async function releasedFiles(
  { dsLibDir, componentsDir, conventions }: PlatformContext,
  units: ReleasedUnits,
  download: Download,
): Promise<ReleasedFiles> {
  const folders = new Set<string>();
  for (const [name, { manifest }] of Object.entries(units)) {
    if (isInfrastructureSyncName(name) || componentLocation(name).isRecipe) continue;
    const own = componentDirFor(conventions, componentsDir, name);
    for (const key of Object.keys(fieldsOf(manifest))) {
      for (let path = dirname(join(own, key)); isWithin(own, path); path = dirname(path)) folders.add(path);
    }
  }
  const sources = fieldsOf(units[SOURCES_UNIT]?.manifest);
  const key = Object.keys(sources).find((one) => /^src\/index\.[cm]?[jt]sx?$/.test(one));
  const index = key === undefined ? null : join(dsLibDir, 'src', `corvalen-index${extname(key)}`);
  if (key !== undefined && index !== null) await writeFileAtomic(index, await download(String(sources[key])));
  return {
    folders,
    sources: new Set(Object.keys(sources).map((one) => join(dsLibDir, one))),
    index,
  };
}

/** Writes the module. Components that came after the release lie in the copy as well, and may not even compile yet. */
export async function writePackageEntry(
  { dsLibDir, componentsDir, conventions }: PlatformContext,
  released: ReleasedFiles,
): Promise<{ components: ReleasedComponent[]; repaired: string[] }> {
  const src = join(dsLibDir, 'src');
  const repaired: string[] = [];
  const barrels: BarrelEntry[] = [];
  const defaults = new Map<string, string>();
  /** Its folder, or its file where several share one. */
  const components: { name: string; place: string }[] = [];

  const known = componentsIn(conventions, componentsDir);
  const byFolder = Map.groupBy(known, ({ folder }) => join(componentsDir, folder));
  for (const folder of [...released.folders].filter((one) => isBelow(componentsDir, one)).sort()) {
    // It hands on under the old name what was renamed, where another component may have that name.
    if (lastPlace(folder) !== null) continue;
    const own = byFolder.get(folder) ?? [];
    // What lies within a component's own is its own business.
    if (own.length === 0 && known.some((one) => isBelow(join(componentsDir, one.folder), folder))) continue;
    const name = basename(folder);
    const files = [folder, ...innerFolders(conventions).map((inner) => join(folder, inner))].flatMap((one) =>
      namesIn(one).map((file) => portableRelative(folder, join(one, file))),
    );
    const grouped = own.filter((one) => one.grouped);
    const stylesheets = stylesheetOnlyComponent(files);
    const barrel = indexFileIn(folder);
    const text = await readTextFile(barrel);
    if (text !== null && isSupersededComponentBarrel(text, name)) {
      await writeFileAtomic(barrel, `export * from './${name}';\n`);
      repaired.push(name);
    }
    const codeName = componentCodeName(conventions, name);
    const source = files.find((file) => namesMatch(file, componentFileNames(conventions, name).source));
    components.push(...grouped.map((one) => ({ name: one.name, place: join(folder, one.grouped?.source ?? '') })));
    if (files.some(isSource) && (source || own.some((one) => !one.grouped))) {
      components.push({ name: codeName, place: folder });
    }
    if (text === null && !stylesheets) {
      const exported = source
        ? [[codeName, source] as const]
        : grouped.map((one) => [one.name, one.grouped?.source ?? ''] as const);
      // What several components share has nothing to export by itself.
      if (exported.length === 0) continue;
      // For a platform whose components go without one.
      const output = { ...fieldsOf(conventions.output), indexExport: true };
      const lines = exported.map(([one, file]) => buildIndexExport({ ...conventions, output }, one, file));
      await writeFileAtomic(barrel, lines.join(''));
    }
    barrels.push({ name, importPath: moduleBeside(src, folder), stylesheets });
    if (!source || stylesheets || defaults.has(codeName) || (await moduleExports(barrel)).has(codeName)) continue;
    // An index that hands on everything leaves the default out.
    const module = await withDefault([barrel, join(folder, source)]);
    if (module) defaults.set(codeName, `export { default as ${codeName} } from '${moduleBeside(src, module)}';\n`);
  }

  const path = join(dsLibDir, ENTRY);
  const source = barrelSource(barrels) + [...defaults.values()].join('');
  await writeFileAtomic(path, source);
  const others = await otherExports(src, released, await moduleExports(path));
  await writeFileAtomic(path, source + others.join(''));

  const exported = [...(await moduleExports(path))].filter(([, { isType }]) => !isType);
  const exportsOf = ({ name, place }: (typeof components)[number]) => {
    const own = exported.flatMap(([one, { module }]) => (one === name || isWithin(place, module) ? one : []));
    return own.includes(name) ? [name] : own;
  };
  const sorted = components.toSorted((one, other) => one.name.localeCompare(other.name));
  return { components: sorted.map((one) => ({ name: one.name, exports: exportsOf(one) })), repaired };
}

async function withDefault(modules: readonly string[]): Promise<string | null> {
  for (const module of modules.filter((path) => existsSync(path))) {
    if ((await moduleExports(module)).has('default')) return module;
  }
  return null;
}

/** What the library exported beside its components, such as a hook, or one of them under another name. */
async function otherExports(
  src: string,
  { index, folders, sources }: ReleasedFiles,
  exported: ReadonlyMap<string, Origin>,
): Promise<string[]> {
  if (index === null) return [];
  const isReleased = (file: string) => file === index || sources.has(file) || folders.has(dirname(file));
  const lines: string[] = [];
  for (const [name, { module, name: own, isType }] of await moduleExports(index)) {
    if (exported.has(name) || (isAbsolute(module) && !(await importsOnly(module, isReleased)))) continue;
    const from = isAbsolute(module) ? moduleBeside(src, module) : module;
    const what = own === '*' ? `* as ${name}` : own === name ? `{ ${name} }` : `{ ${own} as ${name} }`;
    lines.push(`export ${isType ? 'type ' : ''}${what} from '${from}';\n`);
  }
  return lines;
}

/** The names of the release's components that a built package doesn't export. */
export async function missingComponents(dsLibDir: string, components: readonly ReleasedComponent[]): Promise<string[]> {
  const entry = join(dsLibDir, 'dist', 'index.js');
  const exported = existsSync(entry) ? await moduleExports(entry) : new Map();
  const missing = components.filter(({ exports }) => !exports.some((name) => exported.has(name)));
  return [...new Set(missing.map(({ name }) => name))];
}

/** As an import in a file of `folder` names it. */
function moduleBeside(folder: string, path: string): string {
  const way = portableRelative(folder, path).replace(/\.[cm]?[jt]sx?$/, '');
  return way.startsWith('.') ? way : `./${way}`;
}
