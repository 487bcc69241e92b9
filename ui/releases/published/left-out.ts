/** What of this copy a new version won't hold: a version is cut from what the cloud has on the shared copy. */

import { DEFAULT_BRANCH } from '../../../common/sync/branches.ts';
import type { ComponentSyncResult } from '../../../common/sync/components.ts';

/** How a pass has ended that was to bring everything into the cloud. */
export interface SyncOutcome {
  /** The copy that is open. */
  branch: string;
  /** Null when the pass came to no end. */
  components: Pick<ComponentSyncResult, 'conflicts' | 'invalidSpecs' | 'leftOut' | 'heldBack'> | null;
  /** Why the pass, or a part of it, has failed. */
  failures: string[];
}

/** In sentences; none when the version will hold all. */
export function leftOutOf({ branch, components, failures }: SyncOutcome): string[] {
  const { conflicts = [], invalidSpecs = [], leftOut = [], heldBack = [] } = components ?? {};
  return [
    ...(branch === DEFAULT_BRANCH
      ? []
      : [
          `You are on “${branch}”. What you changed there isn’t part of the version until it is added to the shared copy.`,
        ]),
    ...conflicts.map(({ name }) => `${unitLabel(name)} was changed in two places. Settle that first.`),
    ...invalidSpecs.map(({ name, message }) => `The spec of ${unitLabel(name)} can’t be read: ${message}`),
    ...leftOut.map(({ name, message }) => `${unitLabel(name)}: ${message}`),
    ...heldBack.map(
      ({ name }) => `${unitLabel(name)} was changed here, but not reviewed. “Start new work” takes it along.`,
    ),
    ...failures,
  ];
}

/** What people call a unit: without the prefix that tells its kind. */
const unitLabel = (name: string) => name.replace(/^[a-z]+:@?/, '');
