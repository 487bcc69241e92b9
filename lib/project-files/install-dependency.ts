import { validRange } from 'semver';
import type { DependencyRequest } from '../../common/contract/project-files.ts';
import type { InstalledDependency } from '../../common/project/project-files.ts';
import { inTurn } from '../files/atomic-file.ts';
import { requirePrograms } from '../permissions/approved-commands.ts';
import { execNpm, NPM_GRACE_MS, QUIETLY } from '../process/spawn-utils.ts';
import { activePlatform } from './project-files.ts';

const LIMITS = { timeout: 120_000, maxBuffer: 5 * 1024 * 1024, grace: NPM_GRACE_MS };

/** Not "-" first: npm would take it for an option. */
const PACKAGE_NAME = /^(?!-)(@[a-z0-9~-][a-z0-9._~-]*\/)?[a-z0-9~-][a-z0-9._~-]*$/;
const DIST_TAG = /^[a-z][\w.-]*$/i;
/** npm takes a name or version with such an ending for a file. */
const ARCHIVE = /\.(tgz|tar|tar\.gz)$/i;

/** Adds a package of the registry to the active platform's library. */
export async function installDependency(
  projectRoot: string,
  request: DependencyRequest,
  signal?: AbortSignal,
): Promise<InstalledDependency> {
  const spec = packageSpec(request);
  await requirePrograms(projectRoot, signal);
  const { dsLibDir } = await activePlatform(projectRoot);
  const args = ['install', spec, ...(request.isDev ? ['--save-dev'] : [])];
  // The designer allowed a package, not the commands that it brings along.
  const env = { ...process.env, FORCE_COLOR: '0', ...QUIETLY };
  // Two runs of npm in one folder undo each other's changes.
  const { stderr } = await inTurn(dsLibDir, () =>
    execNpm(args, { ...LIMITS, cwd: dsLibDir, env, ...(signal && { signal }) }),
  );
  return { ok: true, package: spec, ...(stderr && { stderr }) };
}

function packageSpec({ packageName, version }: DependencyRequest): string {
  if (!PACKAGE_NAME.test(packageName) || ARCHIVE.test(packageName)) throw new Error('Invalid package name');
  if (!version) return packageName;
  const isTag = DIST_TAG.test(version) && !ARCHIVE.test(version);
  if (validRange(version) === null && !isTag) {
    throw new Error('Invalid package version. Use a version range such as "^2.0.0", or a tag such as "latest".');
  }
  return `${packageName}@${version}`;
}
