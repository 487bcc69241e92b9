/** How builds of a version end, in sentences for the designer. */
import { installCommand, installNote } from '../../../common/releases/package-installing.ts';
import {
  type Deployment,
  type DistributionResult,
  type DistributionTarget,
  lackingIn,
} from '../../../common/releases/releases.ts';
import { platforms } from '../../workspace/platforms.ts';
import { inBrand } from './release-texts.ts';

/** How the last build or deploy has ended. */
export interface Outcome {
  /**
   * Also true while a cloud build is still going, so it means "hasn't failed" rather than "is
   * done".
   */
  ok: boolean;
  message: string;
  /** What the package's users would miss. */
  remark?: string | undefined;
  command?: string | null;
  /** Follows the command. */
  note?: string | null;
  log?: string | null;
  /** The platform whose library has to get its packages first. */
  lacksPackages?: string;
}

interface Build {
  version: string;
  brand: string | null;
  target: DistributionTarget;
}

/**
 * Reads the first build alone. `builds` may be empty, as it is for a queued deployment, so `build`
 * is accessed with `?.` throughout.
 */
export function outcomeOf({ status, builds: [build] }: Deployment, { version, brand, target }: Build): Outcome {
  switch (status) {
    case 'succeeded':
      return {
        ok: true,
        message: `${version} was built${inBrand(brand)} in the cloud and is being published.`,
        remark: lackingIn(build?.log ?? ''),
        ...installing(target, version),
      };
    // `||` and not `??`, so that an empty log gives way to the failure reason, and an empty reason
    // to null, for which no log is shown.
    case 'failed':
      return {
        ok: false,
        message:
          'The cloud build failed. The version is published, just not installable yet. The full log is on the Releases page on the web, or build it on this machine instead.',
        log: build?.log || build?.failure_reason || null,
      };
    // Takes in every status that isn't final, such as queued or running. It gives no command,
    // since there is nothing to install yet.
    default:
      return {
        ok: true,
        message: `${version} is still building${inBrand(brand)} in the cloud. Check the Releases page on the web for progress.`,
      };
  }
}

/**
 * The counterpart of `outcomeOf` for a build on this machine. Here the remark comes ready with the
 * result instead of being read out of the log.
 */
export function outcomeHere(result: DistributionResult, { version, brand, target }: Build): Outcome {
  if (result.ok) {
    // The other artifacts are the tokens and fonts in it.
    const message = `${version} is installable${inBrand(brand)} — 1 package built`;
    return { ok: true, message, remark: result.remark, ...installing(target, version) };
  }
  const { lacksPackages, log } = result;
  // Has to come before the general failure below, which doesn't pass `lacksPackages` on; without
  // that, the outcome would offer no button to install the packages.
  if (lacksPackages !== undefined) {
    // A platform that is no longer listed is called by its id.
    const name = platforms.get().all.find(({ id }) => id === lacksPackages)?.name ?? lacksPackages;
    const message = `The packages of the ${name} library aren’t installed on this computer yet. Install them, which also runs the scripts that they bring along, then build ${version} again.`;
    return { ok: false, message, lacksPackages };
  }
  return {
    ok: false,
    message:
      'The package build failed — the version is published, just not installable yet. Copy the build log below to a developer.',
    log,
  };
}

export function installing(target: DistributionTarget, version: string): Pick<Outcome, 'command' | 'note'> {
  return { command: installCommand(target, version), note: installNote(target) };
}
