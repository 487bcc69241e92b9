import { type BuiltinPlatformId, isBuiltinPlatform } from '../../common/platforms/platform-ids.ts';
import { fieldsOf } from '../../common/values/records.ts';
import type { PackageManifest } from './library-package.ts';

interface Floor {
  range: string;
  major: number;
  /** Where a library that lacks the framework gets it. */
  section: 'dependencies' | 'devDependencies';
}

/** The lowest majors that generated components run on; null where any will do. */
const FRAMEWORK_MIN_VERSIONS: Record<BuiltinPlatformId, Floor | null> = {
  react: null,
  svelte: { range: '^5.0.0', major: 5, section: 'devDependencies' },
  vue: { range: '^3.4.0', major: 3, section: 'dependencies' },
  lit: { range: '^3.0.0', major: 3, section: 'dependencies' },
  vanilla: null,
};

/** Adds or raises the framework's range in the manifest. Answers whether that was needed. */
export function ensureFrameworkFloor(manifest: PackageManifest, framework: string): boolean {
  const floor = isBuiltinPlatform(framework) ? FRAMEWORK_MIN_VERSIONS[framework] : null;
  if (!floor) return false;
  // A library in package form names its framework among the peers only.
  const section = ['dependencies', 'devDependencies', 'peerDependencies'].find((name) =>
    Object.hasOwn(fieldsOf(manifest[name]), framework),
  );
  const major = section && /\d+/.exec(String(fieldsOf(manifest[section])[framework]))?.[0];
  if (major && Number(major) >= floor.major) return false;
  const target = section ?? floor.section;
  manifest[target] = { ...fieldsOf(manifest[target]), [framework]: floor.range };
  return true;
}
