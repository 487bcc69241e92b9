import { manifestSection, type PackageManifest } from './library-package.ts';

/** The lowest majors that generated components run on, and where a library that lacks the framework gets it. */
const FRAMEWORK_MIN_VERSIONS = {
  svelte: { range: '^5.0.0', major: 5, section: 'devDependencies' },
  vue: { range: '^3.4.0', major: 3, section: 'dependencies' },
  lit: { range: '^3.0.0', major: 3, section: 'dependencies' },
} as const;

/** Adds or raises the framework's range in the manifest. Answers whether that was needed. */
export function ensureFrameworkFloor(manifest: PackageManifest, framework: string): boolean {
  if (!Object.hasOwn(FRAMEWORK_MIN_VERSIONS, framework)) return false;
  const floor = FRAMEWORK_MIN_VERSIONS[framework as keyof typeof FRAMEWORK_MIN_VERSIONS];
  // A library in package form names its framework among the peers only.
  const section = ['dependencies', 'devDependencies', 'peerDependencies'].find((name) =>
    Object.hasOwn(manifestSection(manifest, name), framework),
  );
  const major = section && /\d+/.exec(String(manifestSection(manifest, section)[framework]))?.[0];
  if (major && Number(major) >= floor.major) return false;
  const target = section ?? floor.section;
  manifest[target] = { ...manifestSection(manifest, target), [framework]: floor.range };
  return true;
}
