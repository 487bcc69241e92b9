/**
 * The order of a package's build, and what the server hears of it: one end for each build that it knows of. The steps
 * are `distributionSteps`, on the user's machine as in the cloud.
 */
import type { DistributionResult } from '../../common/releases/releases.ts';
import { closeAtQuit } from '../process/quitting.ts';

/** The characters that are kept of a log, whose end says why a build has failed. */
const MAX_LOG_LENGTH = 20_000;

export type DistributionId = number | string;

interface MadePackage {
  /** The digests of what the server has got, by names with "/" on every system. */
  artifactBlobs: Record<string, string>;
  packageName: string | null;
  /** What the package's users would miss. */
  remark?: string;
}

export interface DistributionSteps {
  /** Opens the build on the server. */
  start(): Promise<DistributionId>;
  /** Answers a folder of the build's own. */
  prepareWorkspace(): Promise<string>;
  /** Builds the release there and uploads what comes of it. */
  make(workspace: string): Promise<MadePackage>;
  complete(id: DistributionId, made: MadePackage): Promise<unknown>;
  fail(id: DistributionId, log: string): Promise<unknown>;
  cleanup(workspace: string): Promise<void>;
  /** Ends the step that is under way, with this reason. */
  cancel(reason: string): void;
}

/** Never fails. The application doesn't quit before the build has been ended, told of and cleaned away. */
export function runDistributionBuild(steps: DistributionSteps): Promise<DistributionResult> {
  const build = runSteps(steps);
  const isOver = closeAtQuit(async () => {
    steps.cancel('Corvalen was closed before the package was built. Build it again.');
    await build;
  });
  return build.finally(isOver);
}

async function runSteps(steps: DistributionSteps): Promise<DistributionResult> {
  let distributionId: DistributionId;
  try {
    distributionId = await steps.start();
  } catch (error) {
    return { ok: false, distributionId: null, log: (error as Error).message };
  }
  let workspace: string | undefined;
  const cleanUp = async () => {
    if (workspace !== undefined) await steps.cleanup(workspace).catch(() => {});
  };
  try {
    workspace = await steps.prepareWorkspace();
    const made = await steps.make(workspace);
    await steps.complete(distributionId, made);
    await cleanUp();
    const { artifactBlobs, remark } = made;
    return { ok: true, distributionId, artifacts: Object.keys(artifactBlobs), ...(remark && { remark }) };
  } catch (error) {
    const log = clampLog((error as Error).message);
    // Side by side: at quit there is little time, and the server may be out of reach.
    await Promise.all([steps.fail(distributionId, log).catch(() => {}), cleanUp()]);
    return { ok: false, distributionId, log };
  }
}

export const clampLog = (log: string): string => log.slice(-MAX_LOG_LENGTH);
