/*
 * Supplies the wording and the values that the wizard offers for tokens, platforms, styling and
 * starter components, and for describing a look. It is plain data without state. The values are
 * what the draft stores, while labels, descriptions and badges are only for reading, so those can
 * be reworded without touching the draft's rules.
 */
import type { BuiltinPlatformId } from '../../../common/platforms/platform-ids.ts';
import type { StarterComponentPack, StarterTokenPack, Styling } from '../../../common/project/project-scaffold.ts';

/** "match" themes the default tokens once the project opens. */
export type TokenStart = 'match' | StarterTokenPack;

/**
 * Naming a union as `Value` lets the compiler refuse a choice that the draft couldn't store;
 * without one, any string will do.
 */
export interface Choice<Value extends string = string> {
  value: Value;
  label: string;
  description: string;
  badge?: string;
}

/**
 * "match" is no token pack of its own: `withTokenStart` stores "default" as the pack for it and
 * keeps "match" beside that in the draft.
 */
export const TOKEN_START_OPTIONS: readonly Choice<TokenStart>[] = [
  {
    value: 'match',
    label: 'Match a look',
    badge: 'AI',
    description:
      'Describe it, add screenshots or import a DESIGN.md. We theme the default tokens to match when the project opens.',
  },
  {
    value: 'default',
    label: 'Default tokens',
    description: 'A balanced, neutral set of primitive, semantic and component tokens. Start building straight away.',
  },
  {
    value: 'none',
    label: 'Bare tokens',
    description: 'Empty token files. Define every primitive and semantic token yourself.',
  },
];

/** The endings of the files that a component is written in. */
export const FILE_ENDINGS: Record<string, string> = {
  react: 'tsx',
  vue: 'vue',
  svelte: 'svelte',
  lit: 'ts',
  vanilla: 'html',
} satisfies Record<BuiltinPlatformId, string>;

/** As the review names them. */
export const TOKEN_START_LABELS: Record<StarterTokenPack, string> = { default: 'Default', none: 'Bare' };

/**
 * These have no separate value. What is picked stands in the brief as written here, and
 * `lookSummary` repeats it word for word, so a new wording changes the summary too.
 */
export const SYSTEM_PURPOSES = ['Product app', 'Dashboard', 'Marketing site', 'Mobile app', 'Internal tools'];
export const SYSTEM_MOODS = ['Minimal', 'Playful', 'Bold', 'Corporate', 'Warm', 'Technical'];

/**
 * Keyed by platform id, so a built-in platform that has no entry here fails the type check instead
 * of missing from the wizard unnoticed.
 */
const PLATFORMS: Record<BuiltinPlatformId, Omit<Choice, 'value'>> = {
  react: {
    label: 'React',
    badge: 'Recommended',
    description: 'TypeScript components with React and Storybook. The most battle-tested platform Corvalen supports.',
  },
  vue: {
    label: 'Vue',
    description: 'Vue 3 single-file components, with composition API and Storybook.',
  },
  svelte: {
    label: 'Svelte',
    description: 'Svelte 5 components in runes mode, with TypeScript and Storybook.',
  },
  lit: {
    label: 'Lit',
    description: 'Framework-agnostic web components built with Lit and Storybook.',
  },
  vanilla: {
    label: 'HTML + CSS',
    description: 'No framework: CSS classes and HTML markup any page can use, with Storybook.',
  },
};

/**
 * Turns each key into the `value` of its choice and keeps the order in which the platforms are
 * written above. `Object.entries` types keys as plain strings, hence `Choice` without a narrower
 * type.
 */
export const PLATFORM_CHOICES: readonly Choice[] = Object.entries(PLATFORMS).map(([value, choice]) => ({
  value,
  ...choice,
}));

export const STYLING_CHOICES: readonly Choice<Styling>[] = [
  {
    value: 'css',
    label: 'Vanilla CSS',
    description: 'Plain CSS files. Simple, fast, and zero build complexity. Tokens flow in as CSS custom properties.',
  },
  {
    value: 'scss',
    label: 'SCSS',
    description: 'Sass with the same token workflow, plus mixins and nesting if your team prefers them.',
  },
];

/**
 * Offered only where `stepsOf` includes the components step, that is for React with the default
 * tokens.
 */
export const STARTER_COMPONENTS: readonly Choice<StarterComponentPack>[] = [
  {
    value: 'button',
    label: 'Button',
    description: 'Primary, secondary, ghost, and danger variants in three sizes.',
  },
  {
    value: 'badge',
    label: 'Badge',
    description: 'Status badges and notification counts across semantic colors.',
  },
  {
    value: 'typography',
    label: 'Typography',
    description: 'Display, heading, body, caption, and code text styles as one component.',
  },
  {
    value: 'card',
    label: 'Cards',
    description:
      'Content containers with header, body, footer, and elevation options. Includes Button for the CTA footer.',
  },
  {
    value: 'form',
    label: 'Form components',
    description: 'Input, Checkbox, Radio, and Select with labels, errors, and focus states.',
  },
  {
    value: 'accordion',
    label: 'Accordion',
    description: 'Expandable sections with full keyboard support.',
  },
];
