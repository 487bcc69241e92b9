/** Makes the package in a copy of a library that nobody else uses. */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { managesTokens } from '../../../common/platforms/platform-conventions.ts';
import { type DistributionTarget, lackingSentence } from '../../../common/releases/releases.ts';
import type { TokenLayout } from '../../../common/tokens/token-layout.ts';
import { fieldsOf, isRecord } from '../../../common/values/records.ts';
import { writeFileAtomic } from '../../files/atomic-file.ts';
import { readJson, writeJson } from '../../files/json-file.ts';
import { type PlatformContext, projectOf } from '../../layout/platform-context.ts';
import { previewEnvironment } from '../../permissions/previews.ts';
import {
  declarationTsconfig,
  globalNameFor,
  libraryManifest,
  type PackageManifest,
} from '../../platforms/library-package.ts';
import { libraryViteConfig, writeBuildScripts } from '../../platforms/package-build-config.ts';
import type { PackagingProfile } from '../../platforms/packaging-profile.ts';
import { ProcessFailure, type ProcessOutput } from '../../process/run-process.ts';
import { type ExecOptions, execNode, execNpm, execNpx, INSTALLED_ONLY } from '../../process/spawn-utils.ts';
import { resolveTemplatePath } from '../../settings/template-path.ts';
import { buildCopiedTokens } from '../../tokens/token-build.ts';
import { clampLog } from '../distribution-build.ts';
import { withNeededPackages } from './needed-packages.ts';
import { ENTRY, missingComponents, type ReleasedFiles, writePackageEntry } from './package-entry.ts';
import { writePackageReadme } from './package-readme.ts';

/**
 * Ten minutes, for each command by itself rather than for the build as a whole.
 */
const BUILD_MS = 600_000;
const MOST_OUTPUT = 16 * 1024 * 1024;

const VITE_CONFIG = 'vite.corvalen-lib.config.ts';
const TYPES_CONFIG = 'tsconfig.corvalen-types.json';

/**
 * `platform` and `layout` must be those of the copy, since the manifest, the entry and the
 * configurations are written into that library's folder.
 */
interface PackageRequest {
  platform: PlatformContext;
  released: ReleasedFiles;
  layout: TokenLayout;
  brand: string;
  /** The package then says which one it has. */
  hasOtherBrands: boolean;
  profile: PackagingProfile;
  version: string;
  target: DistributionTarget;
  signal: AbortSignal;
}

type PackageOutcome =
  | {
      ok: true;
      log: string;
      tarball: string;
      packageName: string | null;
      /** What its users would miss. */
      remark?: string;
    }
  | { ok: false; log: string };

/**
 * Shapes the manifest, writes entry, readme and configurations, then runs Vite, the type script
 * and `npm pack` in turn. What goes wrong before the commands, such as a manifest that is no
 * record, is thrown. Once they have begun, a failure is answered as `ok: false` with the log so
 * far, but a cancel is thrown.
 */
export async function buildPackage(request: PackageRequest): Promise<PackageOutcome> {
  const { platform, released, layout, brand, hasOtherBrands, profile, version, target, signal } = request;
  const { id, dsLibDir: cwd, conventions } = platform;
  let log = `Packaging the ${id} library (${profile.framework}).\n`;
  const add = ({ stdout, stderr }: ProcessOutput) => {
    // Shortened at each addition, so the log can't pile up over several commands and the latest
    // output is what stays. Empty streams are left out, so they add no blank lines.
    log = clampLog([log, stdout, stderr].filter(Boolean).join('\n'));
  };
  // The entries after `process.env` win over variables of the same name in it. Colours are off
  // because their control codes would end up in the log.
  const options: ExecOptions = {
    cwd,
    timeout: BUILD_MS,
    maxBuffer: MOST_OUTPUT,
    env: previewEnvironment(projectOf(platform), { ...process.env, ...INSTALLED_ONLY, FORCE_COLOR: '0' }),
    signal,
  };

  const manifestPath = join(cwd, 'package.json');
  const manifest = await readJson(manifestPath);
  if (!isRecord(manifest)) throw new Error(`platforms/${id}/ds-lib/package.json holds no package. Restore it.`);
  // What the library's own tools need is nothing to those who use the package.
  const { engines: _, ...published } = manifest;
  // False or empty when the target names no package. The spread below then adds nothing, instead
  // of a `packageName` that is no name.
  const packageName = target.kind === 'npm' && target.packageName;
  let shaped = libraryManifest(published, { version, profile, ...(packageName && { packageName }) });
  const name = typeof shaped.name === 'string' ? shaped.name : null;
  // Written twice: here for the build, and again before packing, when `dist` shows which
  // dependencies are needed.
  await writeJson(manifestPath, shaped);
  // Has to come before Vite and the type script, as both start from the module that it writes.
  const { repaired, components } = await writePackageEntry(platform, released);
  if (repaired.length > 0) {
    log += `Updated the exports of ${repaired.length} component barrel(s) so every export they declare is importable: ${repaired.join(', ')}\n`;
  }
  if (name) {
    // A component that exports nothing can't be imported, so the readme doesn't offer it.
    const offered = components.filter(({ exports }) => exports.length > 0);
    const { framework } = profile;
    const about = { name, version, target, framework, platform, components: offered, layout };
    await writePackageReadme({ ...about, brand: hasOtherBrands ? brand : null });
  }
  const globalName = name ? globalNameFor(name) : 'DesignSystem';
  await writeFileAtomic(join(cwd, VITE_CONFIG), libraryViteConfig({ entry: ENTRY, globalName, profile }));
  await writeBuildScripts(cwd, profile);
  // Vite's own types are those of its imports, such as "./Button.css?inline".
  const include = [
    ENTRY,
    ...['src/vite-env.d.ts', 'node_modules/vite/client.d.ts'].filter((file) => existsSync(join(cwd, file))),
  ];
  await writeFileAtomic(join(cwd, TYPES_CONFIG), declarationTsconfig({ include, profile }));

  try {
    // Within the `try`, so that a token build that fails is answered with its log, like a command.
    if (managesTokens(conventions)) add(await buildCopiedTokens(layout, brand, cwd));
    // The token build isn't given the signal, so a cancel during it is noticed here.
    signal.throwIfAborted();
    // Any other loader writes beside the packages, which are the user's own.
    add(await execNpx(['vite', 'build', '--config', VITE_CONFIG, '--configLoader', 'runner'], options));
    // Vite can succeed while a component is still not exported, so the built `dist/index.js` is
    // asked.
    const missing = await missingComponents(cwd, components);
    const isShared = (name: string) => components.filter((one) => one.name === name).length > 1;
    // Components in different folders may have the same name, and the name alone then doesn't tell
    // which is meant. If two `Button` and one `Link` are missing, `shared` is `Button`, once, and
    // `alone` is `Link`. `groupBy` leaves out a group without members, hence the defaults.
    const { alone = [], shared = [] } = Object.groupBy(missing, (name) => (isShared(name) ? 'shared' : 'alone'));
    const remark = missing.length > 0 && lackingSentence(alone, shared);
    if (remark) log += `\n${remark}`;
    // A package that lacks some components is still made and carries the remark. One that lacks
    // them all is a failure.
    if (remark && components.every(({ name }) => missing.includes(name))) return { ok: false, log };
    if (profile.declarations !== 'none') {
      const script = resolveTemplatePath('platforms', 'build-types.mjs');
      // A script that fails doesn't fail the package: its output goes to the log, and `index.d.ts`
      // alone decides whether the manifest may speak of types.
      const types = await execNode([script, TYPES_CONFIG, profile.declarations], options).catch(outputOf);
      const isEmitted = existsSync(join(cwd, 'dist', 'index.d.ts'));
      if (!isEmitted) log += '\nType declarations were not emitted:';
      add(types);
      if (!isEmitted) shaped = withoutTypes(shaped);
    }
    // Needs the finished `dist`, declarations included, because the imports in it decide on the
    // dependencies. It must precede `npm pack`, which puts this manifest into the tarball.
    await writeJson(manifestPath, await withNeededPackages(cwd, shaped));
    // The library's own scripts would prepare what they know of, such as git's hooks.
    const { stdout, stderr } = await execNpm(['pack', '--ignore-scripts'], options);
    // The tarball's name is the last line: "built\nkit-1.0.0.tgz\n" gives `kit-1.0.0.tgz`. Without
    // output this is empty and the build counts as failed.
    const tarball = stdout.trim().split('\n').at(-1)?.trim() ?? '';
    if (tarball.endsWith('.tgz')) return { ok: true, log, tarball, packageName: name, ...(remark && { remark }) };
    return { ok: false, log: clampLog(`npm pack did not report a tarball:\n${stdout}\n${stderr}`) };
  } catch (error) {
    // A cancel also makes the running command fail. Its reason is thrown first, so that it isn't
    // told as a failure of the tool.
    signal.throwIfAborted();
    add(outputOf(error as Error));
    return { ok: false, log };
  }
}

/** Types that aren't there would hide those that an application declares for itself. */
function withoutTypes({ types: _, ...manifest }: PackageManifest): PackageManifest {
  // Types are named in two places, at the top and in the "." export. Both go; other exports stay
  // as they are.
  const exports = fieldsOf(manifest.exports);
  const { types: __, ...main } = fieldsOf(exports['.']);
  return { ...manifest, exports: { ...exports, '.': main } };
}

/** All that a command that has failed has to say. */
function outputOf(error: Error): ProcessOutput {
  if (!(error instanceof ProcessFailure)) return { stdout: '', stderr: error.message };
  // The rest of the message repeats the output.
  const [reason = ''] = error.message.split(': ', 1);
  // Of a message such as "vite failed: long output" only "vite failed" is kept, after the error
  // output.
  return { stdout: error.stdout, stderr: [error.stderr, reason].filter(Boolean).join('\n') };
}
