import type { EnabledSkill } from '../../../common/extensions/skills.ts';

/** What the agent has to know of the platform that it works for. Whatever is absent takes its default. */
export interface AgentPlatformProfile {
  /** The text of its `platform.yml`, as it is on disk. */
  yaml?: string;
  framework?: string;
  name?: string;
  /** Stand in for the rules that Corvalen has for the framework. */
  agentRules?: string;
  compositionValidation?: boolean;
  cssValidation?: boolean;
  accessibilityValidation?: boolean;
  visualTesting?: boolean;
  /** "siblings", "compound" or "auto". People write it by hand, so it can be any text. */
  compositionPattern?: string;
  /** Groups of tools that the platform, the project or the settings do without. */
  disabledFeatures?: string[];
  skills?: readonly EnabledSkill[];
}

export const DEFAULT_FRAMEWORK = 'react';

/** The checks that a run ends with, as far as they are on. */
export interface PromptChecks {
  css: boolean;
  composition: boolean;
  accessibility: boolean;
  visual: boolean;
}

export function checksOf(profile: AgentPlatformProfile): PromptChecks {
  return {
    css: profile.cssValidation ?? true,
    // What it checks is how React components are written.
    composition: profile.compositionValidation ?? (profile.framework ?? DEFAULT_FRAMEWORK) === 'react',
    accessibility: profile.accessibilityValidation ?? true,
    visual: profile.visualTesting ?? true,
  };
}
