import { lacksPackages } from '../../../common/canvas/storybook-log.ts';
import { conventionText } from '../../../common/platforms/platform-conventions.ts';
import { counted } from '../../../common/text/counted.ts';
import { useStore } from '../../store/store.ts';
import { setUpOrOffer } from '../../workspace/library-offer.ts';
import { isSettingUp, platformJob } from '../../workspace/platform-job.ts';
import { platforms } from '../../workspace/platforms.ts';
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
  const { active, all, conventions, conventionsProblem, found } = useStore(platforms, (now) => now);
  const job = useStore(platformJob, (now) => now.job);
  const isUnderWay = useStore(platformJob, isSettingUp);
  const platform = all.find(({ id }) => id === active);
  const isElsewhere =
    conventionText(conventions, 'paths', 'libraryRoot') ?? conventionText(conventions, 'storybook', 'cwd');
  // The canvas may lack one that Storybook does without.
  if (!platform || (!hasNoPackages && ['running', 'starting'].includes(status))) return null;
  // Where the library lies, and so whether there is one, can't be told.
  if (conventionsProblem !== null) return null;

  const { id, name, initialized, customElementPrefix } = platform;
  const library = initialized ? null : found.library;
  // The platform picker asks for the prefix.
  if (initialized ? !hasNoPackages : !library && (customElementPrefix || isElsewhere)) return null;
  return {
    ...(library
      ? {
          label: 'Use the library in this folder',
          reason: `This folder has a component library already: ${counted(library.components.length, 'component')} in ${library.componentsFolder}.`,
        }
      : initialized
        ? {
            label: 'Install packages',
            reason:
              'Not all packages of this library are installed on this computer yet. Installing them also runs the scripts that they and the library bring along.',
          }
        : {
            label: `Set up ${name}`,
            reason: found.unknownFramework
              ? foreign(found.unknownFramework)
              : `This project has no ${name} component library yet.`,
          }),
    isUnderWay,
    failure:
      job?.platformId === id && job.error !== null
        ? `The set-up has failed: ${job.error.replace(/\.$/, '')}. The Agent panel has its log.`
        : null,
    begin: async () => void (await setUpOrOffer(id)),
  };
}

const foreign = (framework: string) =>
  `This project’s components are made with ${framework}. Corvalen can’t list, show or write those; its design tokens and specs work as usual.`;
