/** What a new design system starts with, as the wizard hands it to the service that creates the project. */
import type { ModelImage } from '../agent/model-images.ts';

export type Styling = 'css' | 'scss';
export type StarterTokenPack = 'default' | 'none';

/** The packs and the component templates that each installs. There are templates for React only. */
export const STARTER_COMPONENT_PACKS = {
  badge: ['Badge'],
  button: ['Button'],
  typography: ['Typography'],
  card: ['Card', 'Button'],
  form: ['Input', 'Checkbox', 'Radio', 'Select'],
  accordion: ['Accordion'],
} as const satisfies Record<string, readonly string[]>;
export type StarterComponentPack = keyof typeof STARTER_COMPONENT_PACKS;

export interface ScaffoldOptions {
  /** A built-in platform's id. */
  platform?: string;
  styling?: Styling;
  starterTokens?: StarterTokenPack;
  starterComponents?: StarterComponentPack[];
  /** Empty for custom properties without a prefix; left out, the folder's name suggests one. */
  cssPrefix?: string;
  inspiration?: ProjectInspiration;
}

/** The look that the tokens of a new project are to be themed after. */
export interface ProjectInspiration {
  /** The text of the project's DESIGN.md. */
  designMd?: string;
  /** The agent's first run, which starts when the project opens. */
  tokenRun?: PendingInspiration;
}

export interface PendingInspiration {
  prompt: string;
  images: ModelImage[];
  /** The agent has begun with it before, and didn't succeed: the designer decides whether it tries again. */
  hasBegun?: true;
}
