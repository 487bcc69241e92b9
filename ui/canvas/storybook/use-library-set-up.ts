import { conventionText } from '../../../common/platforms/platform-conventions.ts';
import { useStore } from '../../store/store.ts';
import { setUpOrOffer } from '../../workspace/library-offer.ts';
import { isSettingUp, platformJob } from '../../workspace/platform-job.ts';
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
 * What keeps Storybook from starting and the studio can mend itself: a library that was never set up or that it only has
 * to be told of, or a clone without its packages, which others than Storybook may notice too. Null otherwise.
 */
export function useLibrarySetUp(
  { status, logs }: FollowedStorybook,
  hasNoPackages = lacksPackages(logs),
): LibrarySetUp | null {
  const { active, all, conventions, conventionsProblem, foundLibrary } = useStore(platforms, (now) => now);
  const job = useStore(platformJob, (now) => now.job);
  const isUnderWay = useStore(platformJob, isSettingUp);
  const platform = all.find(({ id }) => id === active);
  const isElsewhere =
    conventionText(conventions, 'paths', 'libraryRoot') ?? conventionText(conventions, 'storybook', 'cwd');
  if (!platform || status === 'running' || status === 'starting') return null;
  // Where the library lies, and so whether there is one, can't be told.
  if (conventionsProblem !== null) return null;

  const { id, name, initialized, customElementPrefix } = platform;
  // The platform picker asks for the prefix.
  if (initialized ? !hasNoPackages : customElementPrefix || isElsewhere) return null;
  const found = initialized ? null : foundLibrary;
  return {
    ...(found
      ? {
          label: 'Use the library in this folder',
          reason: `This folder has a component library already: ${count(found.components.length)} in ${found.componentsFolder}.`,
        }
      : initialized
        ? {
            label: 'Install packages',
            reason: 'The packages of this library aren’t installed on this computer yet.',
          }
        : { label: `Set up ${name}`, reason: `This project has no ${name} component library yet.` }),
    isUnderWay,
    failure:
      job?.platformId === id && job.error !== null
        ? `The set-up has failed: ${job.error.replace(/\.$/, '')}. The Agent panel has its log.`
        : null,
    begin: async () => void (await setUpOrOffer(id)),
  };
}

const count = (components: number) => (components === 1 ? '1 component' : `${components} components`);
