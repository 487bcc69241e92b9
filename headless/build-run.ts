/** One job: a release as a package, or its Storybook, from the project's published files. */
import { readFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { portableRelative } from '../lib/files/portable-path.ts';
import { getActivePlatformContext, getPlatformContext } from '../lib/layout/platform-context.ts';
import { ProcessFailure } from '../lib/process/run-process.ts';
import { isFile } from '../lib/process/search-path.ts';
import { execNpm } from '../lib/process/spawn-utils.ts';
import { runDistributionBuild } from '../lib/releases/distribution-build.ts';
import { type DistributionIo, distributionSteps } from '../lib/releases/distribution-steps.ts';
import { applyReleaseOverlay } from '../lib/releases/release-overlay.ts';
import { buildStorybookBundle } from '../lib/releases/storybook-bundle.ts';
import { materializeProjectSnapshot } from '../lib/sync/snapshot-checkout.ts';
import type { BuildJob, BuildJobInputs } from './build-job.ts';

/**
 * Ten minutes for one npm command; when `ci` gives way to `install`, the second has the same time
 * again.
 */
const INSTALL_MS = 600_000;
const MOST_OUTPUT = 32 * 1024 * 1024;
const FAILED = 'The build failed.';

/** Answers whether the job went well. The control plane has heard of it by then, unless the job itself couldn't be read. */
export async function runCloudBuild(job: BuildJob, workdir: string): Promise<boolean> {
  // Stands before the `try`, so a failure here rejects and is not reported through `fail`.
  const inputs = await job.inputs();
  const log = new Transcript();
  try {
    const projectRoot = projectIn(workdir);
    const { warnings } = await materializeProjectSnapshot(projectRoot, inputs.checkout, job.blob);
    for (const warning of warnings) log.add(warning);
    // The `await` matters: without it a rejection would pass the `catch` below, and the job would
    // go unreported.
    if (inputs.isDistribution) return await buildDistribution(job, inputs, projectRoot, log);
    await buildStorybook(job, inputs, workdir, log);
    return true;
  } catch (error) {
    // A failed process carries its output beside the message. It joins the log first, so that the
    // report includes it.
    if (error instanceof ProcessFailure) log.add([error.stdout, error.stderr].filter(Boolean).join('\n'));
    // An empty message gives way to the general one. If the report fails too, that is swallowed,
    // and the answer is still `false`.
    await job.fail((error as Error).message || FAILED, log.text).catch(() => {});
    return false;
  }
}

/**
 * One level down, so that the finished Storybook in `site` lies beside the project and not inside
 * it.
 */
const projectIn = (workdir: string) => join(workdir, 'project');

/**
 * Joins what is added with line breaks and skips empty texts: 'a', '' and 'b' give 'a\nb'. It is
 * passed around as an object so that later steps see what earlier ones added.
 */
class Transcript {
  text = '';

  add(more: string): void {
    this.text = [this.text, more].filter(Boolean).join('\n');
  }
}

/**
 * Failures before the steps run are thrown and reported by `runCloudBuild`. A `false` from the
 * steps skips that `catch`, so their report is left to `fail` of `distributionIo`.
 */
async function buildDistribution(
  job: BuildJob,
  { buildId, target, platform, release }: BuildJobInputs,
  projectRoot: string,
  log: Transcript,
): Promise<boolean> {
  if (!target) throw new Error('This distribution build has no target.');
  // The target's platform goes first, then the build's: '' and 'vue' give 'vue'. If both are
  // empty, `platformOf` takes the active one.
  const wanted = { ...target, registryUrl: null, platform: target.platform || platform };
  log.add(await installDependencies((await platformOf(projectRoot, wanted.platform)).dsLibDir));
  const steps = await distributionSteps(projectRoot, distributionIo(job, buildId, log), release.version, wanted);
  const { ok } = await runDistributionBuild(steps);
  return ok;
}

async function buildStorybook(
  job: BuildJob,
  { platform: id, release }: BuildJobInputs,
  workdir: string,
  log: Transcript,
): Promise<void> {
  const projectRoot = projectIn(workdir);
  const platform = await platformOf(projectRoot, id);
  // Comes before the install and the bundle, so that both work on the files as the overlay leaves
  // them.
  await applyReleaseOverlay(projectRoot, platform, release.manifest, release.version, job.content);
  log.add(await installDependencies(platform.dsLibDir));
  const { brand, files } = await buildStorybookBundle(platform, join(workdir, 'site'));
  const built = new Map(files.map(({ path, absPath }) => [path, absPath]));
  // The server names the files it wants by path, and they are read and sent one after another, so
  // one file at a time is in memory.
  for (const { path, url } of await job.startStorybook(brand, files)) {
    const place = built.get(path);
    if (place === undefined) throw new Error(`Server asked for an upload with no matching file: ${path}`);
    await job.put(url, await readFile(place));
  }
  // Comes after the last upload; an upload that fails throws and so keeps the Storybook from being
  // finalized.
  await job.finalizeStorybook(log.text);
}

const platformOf = (projectRoot: string, id: string) =>
  id ? getPlatformContext(projectRoot, id) : getActivePlatformContext(projectRoot);

/** Answers what npm has said. */
export async function installDependencies(libraryDir: string): Promise<string> {
  const isThere = (name: string) => isFile(join(libraryDir, name));
  if (!isThere('package.json')) {
    // Three levels above the library is the project: from `/w/project/platforms/react/ds-lib` the
    // message names `platforms/react/ds-lib`.
    const place = portableRelative(dirname(dirname(dirname(libraryDir))), libraryDir) || libraryDir;
    throw new Error(
      `The project checkout on the server has no library at ${place}. Open the project in Corvalen desktop on main so it publishes its source, then deploy again.`,
    );
  }
  // The tools that build the library are development dependencies, which npm leaves out in production.
  const run = async (command: 'ci' | 'install') => {
    const args = [command, '--include=dev', '--no-audit', '--no-fund'];
    const { stdout, stderr } = await execNpm(args, { cwd: libraryDir, timeout: INSTALL_MS, maxBuffer: MOST_OUTPUT });
    return `$ npm ${args.join(' ')}\n${stdout}${stderr}`;
  };
  // `npm ci` refuses to run without a lock file.
  if (!isThere('package-lock.json')) return run('install');
  return run('ci').catch(async (error) => {
    // Npm's word for a lock file that doesn't fit the packages: two designers have added some at the same time.
    if (!String(error.stderr ?? error.message).includes('EUSAGE')) throw error;
    // The failed attempt stays in the log, ahead of what the second command says.
    return `${error.message}\n${await run('install')}`;
  });
}

/** The job itself stands for the distribution, which the server has begun. */
function distributionIo(job: BuildJob, buildId: BuildJobInputs['buildId'], log: Transcript): DistributionIo {
  let released: Promise<BuildJobInputs> | undefined;
  return {
    start: async () => buildId,
    releaseManifest: async () => {
      // Keeps the promise, not the result, so calls that overlap share one request.
      released ??= job.inputs();
      return (await released).release.manifest;
    },
    download: job.content,
    prepareUploads: job.prepareBlobs,
    upload: job.put,
    complete: (_, { artifactBlobs, publishedPackage, remark = '' }) => {
      // Has to precede the next line, which passes the text as it is at that moment. Without a
      // remark nothing is added.
      log.add(remark);
      return job.completeDistribution(artifactBlobs, publishedPackage, log.text);
    },
    // The reason stays general and the failure goes to the end of the log, the part that survives
    // the cut.
    fail: (_, failure) => job.fail(FAILED, `${log.text}\n${failure}`),
  };
}
