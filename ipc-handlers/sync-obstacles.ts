import type { SyncObstacle } from '../common/sync/obstacles.ts';
import { controlPlaneAccess, TransportError, UnansweredError } from '../lib/account/control-plane.ts';
import { forgetCloudProjectLookup, knownCloudProject, NotInCloudError } from '../lib/cloud/folder-project.ts';
import { UnreadableConfigError } from '../lib/layout/corvalen-config.ts';
import { getProjectRoot } from '../lib/settings/settings-store.ts';
import { openCopy } from '../lib/sync/copy.ts';
import { letTeamWin, SyncPausedError } from '../lib/sync/restored-files.ts';
import { forgetRefusals } from '../lib/sync/sparing-client.ts';

class ObstacleError extends Error {
  readonly code: SyncObstacle;

  constructor(code: SyncObstacle, message: string) {
    super(message);
    this.code = code;
  }
}

const NO_PROJECT =
  'Your team has no such project in the cloud. It was deleted, or it belongs to another of your teams: then switch to that one.';
const SESSION_ENDED = 'Your Corvalen session has ended, so nothing is synced. Sign in again on the Releases page.';
/** A gateway that stumbles refuses sessions that are sound. */
const SESSION_MS = 60_000;
const NO_PROJECT_MS = 5 * 60_000;

/** What would most likely be refused again, for a while. */
let refusal: { place: string; until: number; obstacle: ObstacleError } | null = null;

/** A handler of a sync, whose failures say what stands in its way. It isn't tried again while nothing can have changed. */
export function tellingObstacles<Arguments extends unknown[], Reply>(
  handler: (...call: Arguments) => Promise<Reply>,
): (...call: Arguments) => Promise<Reply> {
  return async (...call) => {
    const [access, projectRoot] = await Promise.all([controlPlaneAccess(), getProjectRoot()]);
    const place = JSON.stringify([access, projectRoot]);
    if (refusal?.place === place && Date.now() < refusal.until) throw refusal.obstacle;
    try {
      return await handler(...call);
    } catch (error) {
      const isLinked = async () => (await knownCloudProject(projectRoot, access)) !== null;
      const obstacle = await obstacleOf(error as Error, isLinked);
      if (error instanceof TransportError && obstacle) {
        const wait = obstacle.code === 'session-ended' ? SESSION_MS : NO_PROJECT_MS;
        refusal = { place, until: Date.now() + wait, obstacle };
      }
      throw obstacle ?? error;
    }
  };
}

/** For a page that has just opened the project, and for a user who asks: the next sync is a real try. */
export function forgetRefusal(): void {
  refusal = null;
}

/** For a user who asks for a sync although something stood in its way. Files that git has put back give way to the team's. */
export async function clearObstacles(projectRoot: string): Promise<void> {
  forgetRefusal();
  forgetCloudProjectLookup(projectRoot);
  forgetRefusals();
  await letTeamWin(await openCopy(projectRoot));
}

async function obstacleOf(error: Error, isLinked: () => Promise<boolean>): Promise<ObstacleError | null> {
  if (error instanceof SyncPausedError)
    return new ObstacleError(error.isGitAtWork ? 'git-at-work' : 'paused', error.message);
  if (error instanceof UnreadableConfigError) return new ObstacleError('broken-settings', error.message);
  if (error instanceof NotInCloudError) return new ObstacleError('not-in-cloud', error.message);
  if (error instanceof UnansweredError) return new ObstacleError('unreachable', error.message);
  if (!(error instanceof TransportError)) return null;
  if (error.status === 401) return new ObstacleError('session-ended', SESSION_ENDED);
  // A single branch may be missing, too.
  if (error.status !== 404 || error.code === 'branch_not_found') return null;
  return (await isLinked())
    ? new ObstacleError('no-project', NO_PROJECT)
    : new ObstacleError('not-in-cloud', 'This project is not in the cloud yet.');
}
