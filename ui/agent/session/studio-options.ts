/** The studio as a run finds it when it starts. */
import {
  conventionText,
  conventionValue,
  type PlatformConventions,
} from '../../../common/platforms/platform-conventions.ts';
import { gitState, refresh as refreshRepository } from '../../git/git-state.ts';
import { refreshLibrary } from '../../workspace/library-files.ts';
import { platforms } from '../../workspace/platforms.ts';
import { project } from '../../workspace/project.ts';
import { settings } from '../../workspace/settings.ts';
import { type AgentPlatformProfile, DEFAULT_FRAMEWORK } from '../prompts/platform-profile.ts';
import type { AgentRunRecorder, AgentSessionOptions } from './session-options.ts';

/** What screens and flows do along with every run. */
export interface RunFollowers extends Pick<AgentSessionOptions, 'onTokensChanged' | 'onAgentComplete'> {
  /** Asked for when a run begins. */
  recorder?: (() => AgentRunRecorder) | undefined;
}

/**
 * Reads the stores at the moment of the call, so a later change reaches only options that are
 * built after it. `recorder` is split off because it is a factory here, while the result carries
 * the recorder that it makes.
 */
export function studioOptions({ recorder, ...followers }: RunFollowers): AgentSessionOptions {
  // A spread of `false` or `undefined` adds no key: while git is inactive, `onGitChanged` is
  // absent altogether.
  return {
    platform: platformProfile(),
    tokenLayers: project.get().tokenLayers ?? undefined,
    onFilesWritten: refreshLibrary,
    ...(gitState.get().active && { onGitChanged: refreshRepository }),
    ...(recorder && { recorder: recorder() }),
    ...followers,
  };
}

export function platformProfile(): AgentPlatformProfile {
  const { active, conventions, conventionsText } = platforms.get();
  const { agentGitEnabled, visualTestingEnabled } = settings.get();
  // These keys share one list with the names under `features.disabled`, so both have to be spelled
  // alike.
  const missing = {
    git: !gitState.get().active || !agentGitEnabled,
    'token-management': !project.get().hasTokens,
    'visual-testing': !visualTestingEnabled,
  };
  // With git inactive, tokens present and visual testing on, this gives `['git']`.
  const alsoDisabled = Object.entries(missing).flatMap(([feature, isMissing]) => (isMissing ? [feature] : []));
  // Declared features come first and the set drops repeats: `[scripts, git]` declared and git
  // missing as well still gives `['scripts', 'git']`.
  return {
    yaml: conventionsText,
    framework: conventionText(conventions, 'framework') ?? DEFAULT_FRAMEWORK,
    name: conventionText(conventions, 'name') ?? active,
    agentRules: conventionText(conventions, 'agentRules') ?? undefined,
    compositionValidation: declaredFlag(conventions, 'validation', 'composition'),
    cssValidation: declaredFlag(conventions, 'validation', 'css'),
    accessibilityValidation: declaredFlag(conventions, 'validation', 'accessibility'),
    visualTesting: visualTestingEnabled,
    compositionPattern: conventionText(conventions, 'composition', 'pattern') ?? undefined,
    disabledFeatures: [...new Set([...declaredFeatures(conventions), ...alsoDisabled])],
  };
}

/**
 * Undefined means that nothing usable was declared, which is kept apart from a declared `false`.
 */
function declaredFlag(conventions: PlatformConventions, ...keys: string[]): boolean | undefined {
  const value = conventionValue(conventions, ...keys);
  return typeof value === 'boolean' ? value : undefined;
}

/**
 * All or nothing: a single entry that isn't a string, as in `[scripts, 3]`, voids the whole list.
 */
function declaredFeatures(conventions: PlatformConventions): string[] {
  const value = conventionValue(conventions, 'features', 'disabled');
  return Array.isArray(value) && value.every((feature) => typeof feature === 'string') ? value : [];
}
