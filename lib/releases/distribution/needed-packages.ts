/** What a built package needs of others, as its manifest has to say it. */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { newerThanReact18 } from '../../../common/platforms/react-versions.ts';
import { fieldsOf } from '../../../common/values/records.ts';
import { filesBelow } from '../../files/folders.ts';
import { findPackageDir } from '../../files/installed-packages.ts';
import { readJson } from '../../files/json-file.ts';
import { type PackageManifest, REACT_RANGE } from '../../platforms/library-package.ts';

/**
 * Leaves out the dependencies that the package doesn't import: of an icon library it may have a single icon, built in. What
 * it does import is added where the library had it for its development only: there it was installed, elsewhere nobody would.
 */
export async function withNeededPackages(libraryDir: string, manifest: PackageManifest): Promise<PackageManifest> {
  const { named, newerReact } = await lookThrough(join(libraryDir, 'dist'));
  const declared = fieldsOf(manifest.dependencies);
  const offered = { ...fieldsOf(manifest.devDependencies), ...declared };
  const peers = fieldsOf(manifest.peerDependencies);

  const needed = new Set<string>();
  const need = async (name: string, from: Record<string, unknown>) => {
    if (!Object.hasOwn(from, name) || Object.hasOwn(peers, name) || needed.has(name)) return;
    needed.add(name);
    const folder = findPackageDir(libraryDir, name);
    const installed = folder && (await readJson(join(folder, 'package.json')));
    for (const peer of Object.keys(fieldsOf(fieldsOf(installed).peerDependencies))) await need(peer, declared);
  };
  for (const name of named) {
    await need(name, offered);
    await need(`@types/${name.replace(/^@/, '').replace('/', '__')}`, declared);
  }

  const kept = Object.entries(offered).filter(([name]) => needed.has(name));
  const dependencies = Object.fromEntries(kept.sort(([one], [other]) => (one < other ? -1 : 1)));
  if (newerReact.length === 0) return { ...manifest, dependencies };
  const ranges = Object.entries(peers).map(([name, range]) => [name, range === REACT_RANGE ? '^19.0.0' : range]);
  return { ...manifest, dependencies, peerDependencies: Object.fromEntries(ranges) };
}

async function lookThrough(folder: string) {
  const files = (await filesBelow(folder)).filter((path) => /\.(?:js|ts|svelte)$/.test(path));
  const codes = await Promise.all(files.map((path) => readFile(path, 'utf8')));
  const imported = /\b(?:from|import)\s*\(?\s*['"]((?:@[\w.~-]+\/)?[\w~-][\w.~-]*)/g;
  return {
    /** The packages that it imports. */
    named: new Set(codes.flatMap((code) => [...code.matchAll(imported)].map(([, name = '']) => name))),
    newerReact: codes.flatMap(newerThanReact18),
  };
}
