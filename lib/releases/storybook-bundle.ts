/** The static build of a platform's Storybook. */
import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { failureReason } from '../../common/canvas/storybook-log.ts';
import { plainText } from '../canvas/terminal-text.ts';
import { updateFile } from '../files/atomic-file.ts';
import { filesBelow, isFolder } from '../files/folders.ts';
import { portableRelative } from '../files/portable-path.ts';
import { readBrandsManifest } from '../layout/brands-manifest.ts';
import { storybookCwd } from '../layout/library-root.ts';
import { type PlatformContext, projectOf } from '../layout/platform-context.ts';
import { settingsOption, storybookSettings } from '../layout/storybook-settings.ts';
import { resolveTokenLayout } from '../layout/token-layout.ts';
import { requirePrograms } from '../permissions/approved-commands.ts';
import { previewEnvironment } from '../permissions/previews.ts';
import { ProcessFailure } from '../process/run-process.ts';
import { execNpx, INSTALLED_ONLY } from '../process/spawn-utils.ts';
import { hasTokenBuild, runStyleDictionaryBuild } from '../tokens/token-build.ts';

const BUILD_MS = 600_000;
const MOST_OUTPUT = 10 * 1024 * 1024;

export interface BundleFile {
  /** In the bundle, with "/" on every system. */
  path: string;
  /** In hexadecimal digits. */
  sha256: string;
  size: number;
  absPath: string;
}

/**
 * Builds it for the active brand, and says for which. All of it lies in a folder of its own: the library may have a site
 * that somebody has built for another purpose.
 */
export async function buildStorybookBundle(
  platform: PlatformContext,
  staticDir: string,
): Promise<{ brand: string; files: BundleFile[] }> {
  const { id, conventions, dsLibDir } = platform;
  const projectRoot = projectOf(platform);
  const { active: brand } = await readBrandsManifest(resolveTokenLayout(projectRoot));
  const cwd = storybookCwd(dsLibDir, conventions);
  if (!(await isFolder(cwd))) {
    throw new Error(
      `Cannot build Storybook: ${cwd} does not exist. Set \`storybook.cwd\` in platforms/${id}/platform.yml to the directory holding .storybook/.`,
    );
  }

  await requirePrograms(projectRoot);
  if (hasTokenBuild(projectRoot, conventions)) await runStyleDictionaryBuild(projectRoot, undefined, dsLibDir);
  // Storybook's own command: a script of the library could build the tokens again, for another brand.
  const options = settingsOption(cwd, await storybookSettings(cwd));
  await execNpx(['storybook', 'build', '--output-dir', staticDir, ...options], {
    cwd,
    timeout: BUILD_MS,
    maxBuffer: MOST_OUTPUT,
    env: previewEnvironment(projectRoot, {
      ...process.env,
      ...INSTALLED_ONLY,
      FORCE_COLOR: '0',
      STORYBOOK_DISABLE_TELEMETRY: '1',
    }),
  }).catch((error) => {
    if (error instanceof ProcessFailure && typeof error.code === 'number') {
      error.message = `Storybook could not be built. ${failureReason([plainText(error.stderr + error.stdout)])}`;
    }
    throw error;
  });
  await relativizeMockerReference(staticDir);
  const files = await collectFiles(staticDir);
  if (files.length === 0) throw new Error('The Storybook build produced no files to publish.');
  return { brand, files };
}

/** With Vitest installed, Storybook refers to a script by an address that is wrong wherever the site lies below a path. */
async function relativizeMockerReference(staticDir: string): Promise<void> {
  const page = join(staticDir, 'iframe.html');
  const mend = (text: string | null) => {
    const mended = text?.replaceAll('src="/vite-inject-mocker-entry.js"', 'src="./vite-inject-mocker-entry.js"');
    return mended === undefined || mended === text ? null : mended;
  };
  await updateFile(page, mend).catch(() => {});
}

async function collectFiles(root: string): Promise<BundleFile[]> {
  const files: BundleFile[] = [];
  for (const absPath of await filesBelow(root)) {
    const bytes = await readFile(absPath);
    const sha256 = createHash('sha256').update(bytes).digest('hex');
    files.push({ path: portableRelative(root, absPath), sha256, size: bytes.length, absPath });
  }
  return files;
}
