/** What a package exports, written as one module, and what of the release is missing in the end. */
import { existsSync } from 'node:fs';
import { dirname, extname, isAbsolute, join } from 'node:path';
import { componentCodeName, componentFileNames } from '../../../common/components/component-file-names.ts';
import { namesMatch } from '../../../common/components/component-names.ts';
import type { PlatformConventions } from '../../../common/platforms/platform-conventions.ts';
import type { ReleasedUnits } from '../../../common/releases/releases.ts';
import { componentLocation, isInfrastructureSyncName, SOURCES_UNIT } from '../../../common/sync/unit-names.ts';
import { fieldsOf } from '../../../common/values/records.ts';
import { type ComponentEntry, readComponentEntries } from '../../components/component-listing.ts';
import { buildIndexExport, componentDirFor, isComponentDirectory } from '../../components/component-paths.ts';
import { groupedComponents, holdsStories, sortsComponents } from '../../components/grouped-components.ts';
import { importsOnly, moduleExports, type Origin } from '../../components/module-exports.ts';
import { readTextFile, writeFileAtomic } from '../../files/atomic-file.ts';
import { passOver } from '../../files/expected-failure.ts';
import { isWithin, portableRelative } from '../../files/portable-path.ts';
import { indexFileIn } from '../../layout/library-root.ts';
import type { PlatformContext } from '../../layout/platform-context.ts';
import {
  type BarrelEntry,
  barrelSource,
  componentBarrelSource,
  hasModule,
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

  const addAllIn = async (parent: string): Promise<void> => {
    for (const entry of (await readComponentEntries(conventions, parent).catch(passOver('ENOENT'))) ?? []) {
      const folder = join(parent, entry.name);
      if (!entry.isDirectory || !released.folders.has(folder)) continue;
      const { name, files } = entry;
      if (sortsComponents(conventions, name, files) || !hasModule(files)) await addAllIn(folder);
      await add(folder, entry);
    }
  };
  const add = async (folder: string, entry: ComponentEntry): Promise<void> => {
    const { name, files } = entry;
    const stylesheets = stylesheetOnlyComponent(files);
    const barrel = indexFileIn(folder);
    const text = await readTextFile(barrel);
    if (text !== null && isSupersededComponentBarrel(text, name)) {
      await writeFileAtomic(barrel, componentBarrelSource(name));
      repaired.push(name);
    }
    const codeName = componentCodeName(conventions, name);
    const isComponent = isComponentDirectory(conventions, name, files);
    const grouped = [...groupedComponents(name, files)];
    components.push(...grouped.map(([one, { source }]) => ({ name: one, place: join(folder, source) })));
    if (hasModule(files) && (isComponent || (holdsStories(files) && grouped.length === 0))) {
      components.push({ name: codeName, place: folder });
    }
    if (text === null && !stylesheets) {
      // What several components share has nothing to export by itself.
      if (!isComponent && grouped.length === 0) return;
      await writeFileAtomic(barrel, missingBarrel(conventions, entry));
    }
    barrels.push({ name, importPath: moduleBeside(src, folder), stylesheets });
    if (!isComponent || stylesheets || defaults.has(codeName) || (await moduleExports(barrel)).has(codeName)) return;
    // An index that hands on everything leaves the default out.
    const module = await withDefault([barrel, join(folder, sourceOf(conventions, entry))]);
    if (module) defaults.set(codeName, `export { default as ${codeName} } from '${moduleBeside(src, module)}';\n`);
  };
  await addAllIn(componentsDir);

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

/** For a platform whose components go without one. */
function missingBarrel(conventions: PlatformConventions, { name, files }: ComponentEntry): string {
  const output = { ...fieldsOf(conventions.output), indexExport: true };
  const grouped = [...groupedComponents(name, files)];
  if (grouped.length > 0 && !isComponentDirectory(conventions, name, files)) {
    return grouped.map(([one, { source }]) => buildIndexExport({ ...conventions, output }, one, source)).join('');
  }
  const source = sourceOf(conventions, { name, files });
  return buildIndexExport({ ...conventions, output }, componentCodeName(conventions, name), source) ?? '';
}

function sourceOf(conventions: PlatformConventions, { name, files }: Pick<ComponentEntry, 'name' | 'files'>): string {
  const expected = componentFileNames(conventions, name).source;
  return files.find((file) => namesMatch(file, expected)) ?? expected;
}
