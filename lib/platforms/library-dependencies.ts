/*
 * Brings a library's `package.json` and build files to the state that its token, Storybook and
 * package builds need. Both exported functions change the manifest through `updateManifest`, which
 * refuses anything but an object. `ensurePackageScriptsAndDeps` then writes the build files from
 * the finished manifest and the packaging profile, so the manifest has to come first. Ranges that
 * the library chose stay, except for a Vite or a framework below its floor. A repeated run finds
 * its own entries and keeps them.
 */
import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { storybookPort } from '../../common/canvas/storybook-address.ts';
import { conventionText, type PlatformConventions } from '../../common/platforms/platform-conventions.ts';
import { storybookFrameworkFor } from '../../common/platforms/storybook-framework.ts';
import { fieldsOf, isRecord } from '../../common/values/records.ts';
import { writeFileAtomic } from '../files/atomic-file.ts';
import { updateJson } from '../files/json-file.ts';
import { portableRelative } from '../files/portable-path.ts';
import { indexFileIn } from '../layout/library-root.ts';
import { resolveTemplatePath } from '../settings/template-path.ts';
import { ensureFrameworkFloor } from './framework-floor.ts';
import {
  barrelSource,
  declarationTsconfig,
  globalNameFor,
  libraryManifest,
  type PackageManifest,
} from './library-package.ts';
import { libraryViteConfig, writeBuildScripts } from './package-build-config.ts';
import { PACKAGING_PROFILES, type PackagingProfile, packagingProfileFor, profileNamed } from './packaging-profile.ts';

/** The lowest that the package build is made for. A new library has a newer one from Vite's scaffolder. */
const LOWEST_VITE = { range: '^7.2.4', major: 7 };
/** Storybook 11 refuses the set-up of the story tests, and shows nothing in a folder with an apostrophe. */
const STORYBOOK_VERSION = '^10.6.0';
/**
 * Holds only where the library has no range for Vitest among its development dependencies.
 */
const VITEST_VERSION = '^5.1.2';
/** Vite and Vitest refuse older ones. */
const LIBRARY_NODE = '>=22.12';

/** All that `build:lib` was before packages had types. */
const PACKAGE_BUILD = 'npm run build:tokens && vite build --config vite.lib.config.ts';
/** Tells the package's types from the sources' own. */
const TYPES_CONFIG = 'tsconfig.types.json';
/**
 * Names both the template that is read and its copy in the library's `scripts` folder.
 */
const TYPES_SCRIPT = 'build-types.mjs';

/** Lets a library build its tokens, its Storybook and its package. */
export async function ensurePackageScriptsAndDeps(
  libraryDir: string,
  platformId: string,
  conventions: PlatformConventions,
): Promise<void> {
  const framework = conventionText(conventions, 'framework');
  const isKnown =
    framework || conventionText(conventions, 'distribution', 'profile') || profileNamed(platformId.toLowerCase());
  // Without a framework, a named profile or a platform id that is itself a profile, nothing tells
  // how to package, and React's profile stands in.
  const profile = isKnown ? packagingProfileFor(platformId, conventions) : PACKAGING_PROFILES.react;
  const usesSass = conventionText(conventions, 'output', 'stylePattern')?.endsWith('.scss');

  const { declarations } = profile;
  // With "vue-tsc" the script ends in "node scripts/build-types.mjs tsconfig.types.json vue-tsc";
  // with "none" it stops after the Vite build.
  const buildLib =
    declarations === 'none'
      ? PACKAGE_BUILD
      : `${PACKAGE_BUILD} && node scripts/${TYPES_SCRIPT} ${TYPES_CONFIG} ${declarations}`;

  const { name } = await updateManifest(libraryDir, (manifest) => {
    // An earlier generated `build:lib` is taken out, or the second spread below would put it back
    // over the new one. Any other text is the library's own and stays.
    const { 'build:lib': build, ...others } = fieldsOf(manifest.scripts);
    const scripts = build === undefined || build === PACKAGE_BUILD ? others : { ...others, 'build:lib': build };
    // The library's scripts are spread twice: first to keep their places in the file, then to win
    // over the defaults. What follows the second spread, `build:tokens`, replaces even the
    // library's own.
    manifest.scripts = {
      ...scripts,
      storybook: `storybook dev -p ${storybookPort(conventions)}`,
      'prebuild-storybook': 'npm run build:tokens',
      'build-storybook': 'storybook build',
      'build:lib': buildLib,
      test: 'vitest run --passWithNoTests',
      ...scripts,
      'build:tokens': 'style-dictionary build -c style-dictionary.config.js && node ./scripts/build-font-assets.mjs',
    };
    manifest.engines = { node: LIBRARY_NODE, ...fieldsOf(manifest.engines) };
    // Without Sass the spread value is false or undefined and adds nothing.
    addDevDependencies(manifest, { 'style-dictionary': '^5.8.0', ...(usesSass && { sass: '^1.109.0' }) });
    const tools = fieldsOf(manifest.devDependencies);
    // A missing Vite or a range without digits gives NaN, which fails the comparison and so gets
    // the floor. "^6.0.0" gives 6 and is raised, "^8.0.0" stays.
    const isFit = Number(/\d+/.exec(String(tools.vite))?.[0]) >= LOWEST_VITE.major;
    manifest.devDependencies = isFit ? tools : { ...tools, vite: LOWEST_VITE.range };
    // Has to run before `libraryManifest`, which builds the package form from the ranges it finds
    // here.
    if (framework) ensureFrameworkFloor(manifest, framework);
    const version = typeof manifest.version === 'string' ? manifest.version : '0.0.0';
    return libraryManifest(manifest, { version, profile });
  });

  const barrel = indexFileIn(join(libraryDir, 'src'));
  const entry = portableRelative(libraryDir, barrel);
  const globalName = typeof name === 'string' && name ? globalNameFor(name) : 'DesignSystem';
  // Written anew on each run, so changes made by hand in this file are lost.
  await writeFileAtomic(join(libraryDir, 'vite.lib.config.ts'), libraryViteConfig({ entry, globalName, profile }));
  await writeBuildScripts(libraryDir, profile);
  // An existing barrel holds the library's exports and must not be emptied.
  if (!existsSync(barrel)) await writeFileAtomic(barrel, barrelSource([]));

  if (declarations !== 'none') await writeTypesBuild(libraryDir, entry, profile);
}

async function writeTypesBuild(libraryDir: string, entry: string, profile: PackagingProfile): Promise<void> {
  // Vite's own types are those of its imports, such as "./Button.css?inline".
  const include = [entry, 'src/vite-env.d.ts', 'node_modules/vite/client.d.ts'];
  // The entry is the same one that the Vite build starts from, so types and modules describe the
  // same exports.
  await writeFileAtomic(join(libraryDir, TYPES_CONFIG), declarationTsconfig({ include, profile }));
  const script = await readFile(resolveTemplatePath('platforms', TYPES_SCRIPT), 'utf8');
  await writeFileAtomic(join(libraryDir, 'scripts', TYPES_SCRIPT), script);
}

/** Adds what Storybook, its accessibility checks and its story tests need. */
export async function ensureStorybookDependencies(
  libraryDir: string,
  platformId: string,
  conventions: PlatformConventions,
): Promise<void> {
  await updateManifest(libraryDir, (manifest) => {
    // Its companions are of the same version, in a library that has an older one too.
    const { vitest = VITEST_VERSION } = fieldsOf(manifest.devDependencies);
    // `vitest` is both the library's range and the fallback, so with "^4.0.18" the browser and
    // coverage packages get "^4.0.18" too, unless they have ranges of their own.
    return addDevDependencies(manifest, {
      storybook: STORYBOOK_VERSION,
      [storybookFrameworkFor(platformId, conventions)]: STORYBOOK_VERSION,
      '@storybook/addon-a11y': STORYBOOK_VERSION,
      '@storybook/addon-docs': STORYBOOK_VERSION,
      '@storybook/addon-onboarding': STORYBOOK_VERSION,
      '@storybook/addon-vitest': STORYBOOK_VERSION,
      'axe-core': '^4.14.1',
      '@chromatic-com/storybook': '^5.6.0',
      '@vitest/browser-playwright': vitest,
      '@vitest/coverage-v8': vitest,
      playwright: '^1.66.1',
      vitest,
    });
  });
}

/** A range that the library has already stays. */
function addDevDependencies(manifest: PackageManifest, ranges: Record<string, unknown>): PackageManifest {
  // The library's ranges are spread last and so replace the offered ones of the same name.
  const all = Object.entries({ ...ranges, ...fieldsOf(manifest.devDependencies) });
  // Compares by character code and not by locale, so the order is the same on every machine; "@"
  // comes before the letters.
  manifest.devDependencies = Object.fromEntries(all.sort(([one], [other]) => (one < other ? -1 : 1)));
  return manifest;
}

function updateManifest(
  libraryDir: string,
  change: (manifest: PackageManifest) => PackageManifest,
): Promise<PackageManifest> {
  const path = join(libraryDir, 'package.json');
  // The throw rejects the promise that both callers await, so no build files are written for a
  // folder without a package.
  return updateJson(path, (stored) => {
    if (!isRecord(stored)) throw new Error(`${path} is missing or holds no package. Restore it, then try again.`);
    return change(stored);
  });
}
