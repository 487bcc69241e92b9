import { ACCESSIBILITY_AUDIT_ID } from '../../../common/checks/platform-audits.ts';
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
  /** All that the library's `package.json` asks for. */
  packages?: readonly string[];
  /** In cascade order. */
  tokenLayers?: readonly string[] | undefined;
  /** The names of the tools that the run offers; absent where it offers every one. */
  tools?: ReadonlySet<string>;
}

export const DEFAULT_FRAMEWORK = 'react';

/** Those for which there are rules on how a component is put together. */
export const COMPOSITION_FRAMEWORKS: readonly string[] = ['react', 'lit'];

/** The checks that a run ends with, as far as they are on. */
export interface PromptChecks {
  css: boolean;
  composition: boolean;
  accessibility: boolean;
  visual: boolean;
}

/** A check whose tool isn't offered is off, whatever was declared. */
export function checksOf(profile: AgentPlatformProfile): PromptChecks {
  const offers = (tool: string) => profile.tools?.has(tool) ?? true;
  return {
    css: (profile.cssValidation ?? true) && offers('validate_css'),
    composition:
      (profile.compositionValidation ?? true) &&
      COMPOSITION_FRAMEWORKS.includes(profile.framework ?? DEFAULT_FRAMEWORK) &&
      offers('validate_composition'),
    accessibility: (profile.accessibilityValidation ?? true) && offers(ACCESSIBILITY_AUDIT_ID),
    visual: (profile.visualTesting ?? true) && offers('screenshot_component'),
  };
}
