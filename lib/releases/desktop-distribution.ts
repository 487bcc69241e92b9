/** A package that is built on the user's machine. */
import { join } from 'node:path';
import type { DistributionResult } from '../../common/releases/releases.ts';
import { fieldsOf } from '../../common/values/records.ts';
import { downloadBlob, prepareBlobs, uploadBlob } from '../cloud/blobs.ts';
import type { TransportConfig } from '../cloud/project-requests.ts';
import {
  completeDistribution,
  failDistribution,
  getRelease,
  listDistributionTargets,
  startDistribution,
} from '../cloud/releases.ts';
import { findPackageDir } from '../files/installed-packages.ts';
import { readJsonLeniently } from '../files/json-file.ts';
import { requirePrograms } from '../permissions/approved-commands.ts';
import { runDistributionBuild } from './distribution-build.ts';
import { type DistributionIo, distributionPlatform, distributionSteps } from './distribution-steps.ts';

/** Builds a release for a target. Fails only for what can't even be begun. */
export async function distributeRelease(
  projectRoot: string,
  config: TransportConfig,
  { version, targetId, brand }: { version: string; targetId: number; brand?: string | undefined },
): Promise<DistributionResult> {
  // The target is looked up anew in the cloud, so one that was removed in the meantime stops here
  // with an error instead of a failed build.
  const target = (await listDistributionTargets(config)).find(({ id }) => id === targetId);
  if (!target) throw new Error('That distribution target no longer exists.');
  // `id` is the platform's, and `dsLibDir` is the library whose manifest and packages are checked
  // below.
  const { id, dsLibDir } = await distributionPlatform(projectRoot, target);
  // The copy that it is built in counts as the project.
  await requirePrograms(projectRoot);
  // Others add packages, too: those arrive as names in the library's manifest.
  const manifest = fieldsOf(await readJsonLeniently(join(dsLibDir, 'package.json')));
  // `vite` is asked for even if the manifest doesn't name it, and it is all that is asked for when
  // there are no dependencies. Only names count here, not version ranges.
  const needed = ['vite', ...Object.keys(fieldsOf(manifest.dependencies))];
  // One missing package is enough to stop. This has to come before the build, whose `start`
  // creates the distribution in the cloud; here nothing has been recorded yet, hence the null for
  // its id.
  if (needed.some((name) => findPackageDir(dsLibDir, name) === null)) {
    return { ok: false, distributionId: null, log: 'The library’s packages are not installed.', lacksPackages: id };
  }
  // Making this sends nothing; requests go out only when the steps call its functions.
  const io = desktopDistributionIo(config, version, targetId);
  return runDistributionBuild(await distributionSteps(projectRoot, io, version, target, brand));
}

/**
 * Binds the steps to one connection, release and target, so they need to know nothing of the
 * cloud's requests. `start` hands out just the id of the new distribution, and `complete` and
 * `fail` take such an id to report how it ended.
 */
function desktopDistributionIo(config: TransportConfig, version: string, targetId: number): DistributionIo {
  return {
    start: async (platform) => (await startDistribution(config, version, targetId, platform)).id,
    releaseManifest: async () => (await getRelease(config, version)).release.manifest,
    download: (sha) => downloadBlob(config, sha),
    prepareUploads: (blobs) => prepareBlobs(config, blobs),
    upload: (address, bytes) => uploadBlob(config, address, bytes),
    complete: (id, result) => completeDistribution(config, id, result),
    fail: (id, log) => failDistribution(config, id, log),
  };
}
