import { conventionText } from '../../../common/platforms/platform-conventions.ts';
import { useStore } from '../../store/store.ts';
import { isSettingUp, platformJob, setUpPlatform } from '../../workspace/platform-job.ts';
import { platforms } from '../../workspace/platforms.ts';
import { lacksPackages } from './storybook-log.ts';
import type { FollowedStorybook } from './use-storybook-status.ts';

export interface LibrarySetUp {
  label: string;
  /** Why there is something to set up. */
  reason: string;
  isUnderWay: boolean;
  /** Why the last try failed. */
  failure: string | null;
  /** Resolves when the work has begun. Storybook starts after it. */
  begin: () => Promise<void>;
}

/**
 * What keeps Storybook from starting and the studio can mend itself: a library that was never set up, or a clone
 * without its packages, which others than Storybook may notice too. Null otherwise, and where the library's place is
 * its owner's choice.
 */
export function useLibrarySetUp(
  { status, logs }: FollowedStorybook,
  hasNoPackages = lacksPackages(logs),
): LibrarySetUp | null {
  const { active, all, conventions, conventionsProblem } = useStore(platforms, (now) => now);
  const job = useStore(platformJob, (now) => now.job);
  const isUnderWay = useStore(platformJob, isSettingUp);
  const platform = all.find(({ id }) => id === active);
  const isElsewhere =
    conventionText(conventions, 'paths', 'libraryRoot') ?? conventionText(conventions, 'storybook', 'cwd');
  if (!platform || isElsewhere || status === 'running' || status === 'starting') return null;
  // Where the library lies, and so whether there is one, can't be told.
  if (conventionsProblem !== null) return null;

  const { id, name, initialized, customElementPrefix } = platform;
  // The platform picker asks for the prefix.
  if (initialized ? !hasNoPackages : customElementPrefix) return null;
  return {
    label: initialized ? 'Install packages' : `Set up ${name}`,
    reason: initialized
      ? 'The packages of this library aren’t installed on this computer yet.'
      : `This project has no ${name} component library yet.`,
    isUnderWay,
    failure:
      job?.platformId === id && job.error !== null
        ? `The set-up has failed: ${job.error.replace(/\.$/, '')}. The Agent panel has its log.`
        : null,
    begin: () => setUpPlatform(id),
  };
}
