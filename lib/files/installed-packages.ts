import { findPackageJSON } from 'node:module';
import { dirname, join } from 'node:path';

/** The folder of an installed package, as Node would find it from there. */
export function findPackageDir(fromDir: string, name: string): string | null {
  try {
    const manifest = findPackageJSON(name, join(fromDir, 'package.json'));
    return manifest === undefined ? null : dirname(manifest);
  } catch {
    return null;
  }
}
