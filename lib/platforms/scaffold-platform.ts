/*
 * Sets up the library of one platform from start to end and then records the platform in the
 * manifest. The platform's conventions come first, since they decide where the library lies and
 * whether it may be set up here at all. Then the Vite project, its packages, Storybook and the
 * tokens are added in that order, inside a turn that jobs for the same platform share. A step that
 * throws ends the run before the manifest changes. Trouble with the Rollup binding or the token
 * build is merely logged to the job.
 */
import { existsSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { conventionText, type PlatformConventions } from '../../common/platforms/platform-conventions.ts';
import { isBuiltinPlatform } from '../../common/platforms/platform-ids.ts';
import type { TokenLayout } from '../../common/tokens/token-layout.ts';
import { inTurn, readTextFile, updateFile, writeFileAtomic } from '../files/atomic-file.ts';
import { declaredLibraryRoot, isPlatformInitialized, platformSourceDirs } from '../layout/library-root.ts';
import { readConventions } from '../layout/platform-context.ts';
import { readPlatformsManifest, updatePlatformsManifest } from '../layout/platforms-manifest.ts';
import { platformsFolder } from '../layout/project-paths.ts';
import { storybookSettings } from '../layout/storybook-settings.ts';
import { resolveTokenLayout } from '../layout/token-layout.ts';
import { resolveTemplatePath } from '../settings/template-path.ts';
import {
  STYLE_DICTIONARY_CONFIG,
  writeFontBuildScript,
  writeStyleDictionaryConfig,
} from '../tokens/library-configuration.ts';
import { runStyleDictionaryBuild } from '../tokens/token-build.ts';
import { createLibrary } from './create-library.ts';
import { applyCustomElementPrefix } from './custom-element-prefix.ts';
import { ensurePackageScriptsAndDeps, ensureStorybookDependencies } from './library-dependencies.ts';
import { installPackages, lacksPackages } from './library-packages.ts';
import { ensurePreviewTokenImport, writeStorybookConfig } from './library-storybook.ts';
import { copyStyleDictionaryConfig, ensureAppTokenImports, ensureTokensFile } from './library-tokens.ts';
import { pushJobEvent, type RunningJob, runCommand, setJobStatus } from './platform-job.ts';
import { connectProjectStylesheets } from './project-stylesheets.ts';
import { rollupRepairArgs } from './rollup-binding.ts';
import { ensureStorybookVitestConfig } from './storybook-vitest.ts';

/**
 * Sets up a platform's library and makes the platform the active one. One that was interrupted goes on with what is
 * there. The job stays open: its owner closes it.
 */
export async function scaffoldPlatform(
  job: RunningJob,
  platformId: string,
  projectRoot: string,
  customElementPrefix?: string,
  projectName = basename(projectRoot),
): Promise<void> {
  setJobStatus(job, 'running', `Scaffolding ${platformId} platform`);
  const tokenLayout = resolveTokenLayout(projectRoot);
  const { platforms } = await readPlatformsManifest(projectRoot);
  // Stands before anything is written, so that a mistyped id leaves no folder. A platform of the
  // project's own passes by being in the manifest.
  if (!platforms.includes(platformId) && !isBuiltinPlatform(platformId)) {
    throw new Error(`Unknown platform "${platformId}"`);
  }

  // A second job for the same platform would write into the same folders.
  const wasSetUp = await inTurn(join(platformsFolder(projectRoot), platformId), async () => {
    const conventions = await preparePlatformYml(job, projectRoot, platformId, customElementPrefix);
    const { dsLibDir } = platformSourceDirs(projectRoot, platformId, conventions);
    // A library whose place is declared but whose packages are missing gets just those, before the
    // refusal below could stop it. What `installPackages` answers becomes `wasSetUp`, and so
    // decides whether the active platform changes.
    if (declaredLibraryRoot(conventions) !== null && lacksPackages(dsLibDir)) {
      return installPackages(job, projectRoot, dsLibDir);
    }
    await refuseExistingLibrary(platformId, dsLibDir, conventions);
    // Has to be asked before `createLibrary`, which fills the very folder that is looked at.
    const wasSetUp = platforms.includes(platformId) && (await isPlatformInitialized(dsLibDir, conventions));

    // Vite's scaffolder knows every built-in platform by its name.
    const usual = `${isBuiltinPlatform(platformId) ? platformId : 'vanilla'}-ts`;
    // Without a template in the conventions, `react` gives `react-ts`, and a platform of the
    // project's own gives `vanilla-ts`.
    const viteTemplate = conventionText(conventions, 'scaffold', 'viteTemplate') ?? usual;
    await createLibrary(job, dsLibDir, { viteTemplate, projectName });
    // Both add to `package.json` ahead of the install, so that a single `npm install` fetches
    // everything.
    await ensurePackageScriptsAndDeps(dsLibDir, platformId, conventions);
    await ensureStorybookDependencies(dsLibDir, platformId, conventions);
    // Rollup's native parts are optional dependencies, which npm may be configured to omit.
    await runCommand(job, 'npm_install', 'npm', ['install', '--include=optional'], { cwd: dsLibDir });
    // Looks into `node_modules`, so it must follow the install.
    await ensureRollupNativeBinding(job, dsLibDir);

    // An existing Storybook configuration is kept, which lets an interrupted setup go on without
    // losing edits.
    if (!(await storybookSettings(dsLibDir)).main) {
      await writeStorybookConfig(dsLibDir, platformId, conventions, tokenLayout.modes);
    }
    await ensureStorybookVitestConfig(dsLibDir);
    await writeFontBuildScript(dsLibDir, tokenLayout.cssPrefix);
    const tokenConfig = join(dsLibDir, STYLE_DICTIONARY_CONFIG);
    if (!existsSync(tokenConfig)) await copyStyleDictionaryConfig(projectRoot, dsLibDir);
    // Asks again because the copy may have left no file; the generated configuration is the last
    // resort. One that was there from the start survives both lines.
    if (!existsSync(tokenConfig)) await writeStyleDictionaryConfig(dsLibDir, tokenLayout.cssPrefix);
    await ensureTokensFile(dsLibDir);
    await ensurePreviewTokenImport(dsLibDir);
    await ensureAppTokenImports(dsLibDir);
    await buildTokens(job, tokenLayout, dsLibDir);
    return wasSetUp;
  });

  // Works on the manifest as it is now, not on the list read at the start, since a job for another
  // platform may have added its own meanwhile. With `react` active and alone, a first setup of
  // `vue` gives `vue` as active and `react, vue` as the list. Setting up `vue` again leaves the
  // active one as it is.
  await updatePlatformsManifest(projectRoot, (manifest) => ({
    ...manifest,
    // Whoever only needs the packages of a library goes on with the one at hand.
    active: wasSetUp ? manifest.active : platformId,
    platforms: manifest.platforms.includes(platformId) ? manifest.platforms : [...manifest.platforms, platformId],
  }));
}

/** Gives the platform its `platform.yml` with the project's tag prefix, and answers what the file says. */
async function preparePlatformYml(
  job: RunningJob,
  projectRoot: string,
  platformId: string,
  prefix: string | undefined,
): Promise<PlatformConventions> {
  const folder = join(platformsFolder(projectRoot), platformId);
  const path = join(folder, 'platform.yml');
  await mkdir(folder, { recursive: true });
  // An existing file is never replaced by the template. Without a template no file is written
  // here.
  if (!existsSync(path)) {
    const template = await readTextFile(resolveTemplatePath('platforms', platformId, 'platform.yml'));
    if (template !== null) {
      await writeFileAtomic(path, template);
      pushJobEvent(job, { type: 'step', step: 'write_platform_yml' });
    }
  }
  if (prefix) {
    await updateFile(path, (text) => {
      const edited = applyCustomElementPrefix(text ?? '', prefix);
      // Null leaves the file untouched, and the step is reported only if the text really changes.
      if (edited === (text ?? '')) return null;
      pushJobEvent(job, { type: 'step', step: 'set_custom_element_prefix' });
      return edited;
    });
  }
  // A mistake in the file must not set up a second library beside the one that it names.
  return readConventions(projectRoot, platformId);
}

/** A library that the project keeps elsewhere is its owner's to set up. */
async function refuseExistingLibrary(
  platformId: string,
  libraryDir: string,
  conventions: PlatformConventions,
): Promise<void> {
  const root = declaredLibraryRoot(conventions);
  const isThere = existsSync(libraryDir);
  // A declared root is refused either way; whether the folder exists just chooses the message.
  if (root !== null) {
    throw new Error(
      isThere
        ? `The ${platformId} platform is already set up — its platform.yml names its library at ${root}. There is nothing to initialise.`
        : `The ${platformId} platform's library is declared at ${root}, which does not exist yet. Sync the project, or correct paths.libraryRoot in platform.yml.`,
    );
  }
  // Initialized although the usual folder is missing: the conventions then point to a library
  // elsewhere. A folder that is there passes, as it may be left from an interrupted setup.
  if (!isThere && (await isPlatformInitialized(libraryDir, conventions))) {
    throw new Error(
      `The ${platformId} platform is already set up — its platform.yml points at an existing library. There is nothing to initialise.`,
    );
  }
}

async function ensureRollupNativeBinding(job: RunningJob, libraryDir: string): Promise<void> {
  const args = rollupRepairArgs(libraryDir);
  if (!args) return;
  try {
    await runCommand(job, 'install_rollup_binding', 'npm', args, { cwd: libraryDir });
  } catch {
    // `args[1]` is the package name, behind `install`. The setup goes on without the binding.
    warn(job, `Warning: failed to install ${args[1]}`);
  }
}

async function buildTokens(job: RunningJob, layout: TokenLayout, libraryDir: string): Promise<void> {
  pushJobEvent(job, { type: 'step', step: 'build_tokens' });
  try {
    await runStyleDictionaryBuild(layout.projectRoot, undefined, libraryDir);
  } catch (error) {
    warn(job, 'Warning: token build failed — variables.css will be empty');
    warn(job, (error as Error).message);
  }
  // Comes after the build, as it looks at which tokens `variables.css` defines by then. It runs
  // after a failed build too, but only for a project that declares its own token build.
  const gap = layout.build ? await connectProjectStylesheets(layout, libraryDir) : null;
  if (gap !== null) warn(job, gap);
}

function warn(job: RunningJob, message: string): void {
  pushJobEvent(job, { type: 'log', stream: 'stderr', message });
}
