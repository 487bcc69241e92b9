/*
 * Keeps the rules of the wizard as functions that take a draft and return a new one or an answer
 * about it, without changing what they are given. The `with…` functions apply one edit together
 * with what follows from it. From the result, `stepsOf` and `canLeave` steer the way through the
 * wizard, and `scaffoldOptionsOf` turns it into the order for the new project at the end. Images
 * live outside the draft, so their number or the images themselves are passed in where they
 * matter.
 */
import { ADDITION } from '../../../common/agent/own-words.ts';
import type { ScaffoldOptions, StarterComponentPack } from '../../../common/project/project-scaffold.ts';
import { suggestCssPrefix, VALID_PREFIX } from '../../../common/tokens/css-prefix.ts';
import { type AttachedImage, attachmentsToImageBlocks } from '../../inspiration/attached-images.ts';
import {
  briefWords,
  designMdFromBrief,
  isEmptyBrief,
  type LookBrief,
  newSystemPrompt,
} from '../../inspiration/system-brief.ts';
import { projectNameProblem } from './project-name.ts';
import type { TokenStart } from './wizard-choices.ts';

type Chosen = 'platform' | 'styling' | 'starterTokens' | 'starterComponents' | 'cssPrefix';

/** What the wizard has been told so far. The images are kept beside it. */
export interface WizardDraft {
  name: string;
  /** The user's own prefix stays when the name changes. */
  isPrefixEdited: boolean;
  /**
   * Required here although the scaffold may treat some as optional, so the rules below needn't ask
   * whether one is set.
   */
  options: Required<Pick<ScaffoldOptions, Chosen>>;
  tokenStart: TokenStart;
  brief: LookBrief;
}

export const NEW_DRAFT: WizardDraft = {
  name: '',
  isPrefixEdited: false,
  options: { platform: 'react', styling: 'css', starterTokens: 'default', starterComponents: [], cssPrefix: 'ds' },
  tokenStart: 'default',
  brief: { purposes: [], moods: [], references: '', description: '' },
};

export type WizardStep = 'name' | 'inspiration' | 'platform' | 'styling' | 'components' | 'review';

/** The starter components are React's and use the default tokens. */
export function stepsOf({ options }: WizardDraft): WizardStep[] {
  // `withPlatform` and `withTokenStart` empty the chosen components under the opposite conditions.
  // Change these together, or components could be ordered by a step that is no longer shown.
  const hasComponents = options.platform === 'react' && options.starterTokens === 'default';
  return ['name', 'inspiration', 'platform', 'styling', ...(hasComponents ? ['components' as const] : []), 'review'];
}

export const isValidCssPrefix = (prefix: string): boolean => prefix === '' || VALID_PREFIX.test(prefix);

export function canLeave(step: WizardStep, { name, options, tokenStart, brief }: WizardDraft, imageCount: number) {
  // The prefix is edited along with the name, so both hold the user back here. An empty prefix is
  // allowed.
  if (step === 'name') return projectNameProblem(name) === null && isValidCssPrefix(options.cssPrefix);
  // Only the wish to match a look makes this step demand something: a brief with some content or
  // at least one image.
  return step !== 'inspiration' || tokenStart !== 'match' || !isEmptyBrief({ ...brief, imageCount });
}

/**
 * Sets options and nothing else. A platform or token pack changed directly through here would
 * leave unsuitable starter components behind.
 */
export const withOptions = (draft: WizardDraft, change: Partial<WizardDraft['options']>): WizardDraft => ({
  ...draft,
  options: { ...draft.options, ...change },
});

export const withBrief = (draft: WizardDraft, change: Partial<LookBrief>): WizardDraft => ({
  ...draft,
  brief: { ...draft.brief, ...change },
});

export function withName(draft: WizardDraft, name: string): WizardDraft {
  const named = { ...draft, name };
  // Builds on `named`, not on `draft`, or the new name would be lost. "My Design System" suggests
  // "mds".
  return draft.isPrefixEdited ? named : withOptions(named, { cssPrefix: suggestCssPrefix(name) });
}

export function withPrefix(draft: WizardDraft, typed: string): WizardDraft {
  // "ACME" is stored as "acme". The flag is set even when the field is cleared, which ends the
  // suggestions for good.
  return withOptions({ ...draft, isPrefixEdited: true }, { cssPrefix: typed.toLowerCase() });
}

export function withTokenStart(draft: WizardDraft, tokenStart: TokenStart): WizardDraft {
  const started = { ...draft, tokenStart };
  return tokenStart === 'none'
    ? withOptions(started, { starterTokens: 'none', starterComponents: [] })
    : withOptions(started, { starterTokens: 'default' });
}

export function withPlatform(draft: WizardDraft, platform: string): WizardDraft {
  // For React the spread value is `false`, which adds no key, so the chosen components stay.
  return withOptions(draft, { platform, ...(platform !== 'react' && { starterComponents: [] }) });
}

export function withComponentToggled(draft: WizardDraft, pack: StarterComponentPack): WizardDraft {
  return withOptions(draft, { starterComponents: toggled(draft.options.starterComponents, pack) });
}

/**
 * Adds at the end or takes out, always as a new array: "button" turns ["card"] into ["card",
 * "button"], and once more turns it back.
 */
export function toggled<Value>(list: readonly Value[], value: Value): Value[] {
  return list.includes(value) ? list.filter((one) => one !== value) : [...list, value];
}

/** Whether the default tokens are to be themed. */
export function isThemed({ tokenStart, brief }: WizardDraft, imageCount: number): boolean {
  return tokenStart === 'match' && !isEmptyBrief({ ...brief, imageCount });
}

/** The look in a few words. */
export function lookSummary({ purposes, moods, references, description, designMd }: LookBrief, imageCount: number) {
  // Parts that are missing come out as empty, false or undefined and are filtered away before
  // joining, so no stray commas remain. The description is only mentioned, not quoted.
  return [
    ...purposes,
    ...moods,
    references.trim() && `like ${references.trim()}`,
    description.trim() && 'description',
    imageCount > 0 && (imageCount === 1 ? '1 image' : `${imageCount} images`),
    designMd?.fileName,
  ]
    .filter(Boolean)
    .join(', ');
}

/**
 * Without a look to match, this returns the draft's own options object, not a copy, so callers
 * shouldn't change it. With one, the brief serves twice: as a DESIGN.md, and as the prompt for the
 * run that themes the tokens.
 */
export function scaffoldOptionsOf(draft: WizardDraft, images: readonly AttachedImage[]): ScaffoldOptions {
  const { options, brief, name } = draft;
  if (!isThemed(draft, images.length)) return options;
  return {
    ...options,
    inspiration: {
      designMd: brief.designMd?.text ?? designMdFromBrief(name.trim(), brief),
      tokenRun: {
        prompt: briefWords(brief) + ADDITION + newSystemPrompt({ ...brief, imageCount: images.length }),
        images: attachmentsToImageBlocks(images),
      },
    },
  };
}
