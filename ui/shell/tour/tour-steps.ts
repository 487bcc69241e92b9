/*
 * Holds the text and the targets of the product tour as plain data, in the order in which they are
 * shown. Each step can name a page to show first, a selector to light up and a side for the card.
 * The selectors tie this list to markup elsewhere: when nothing visible matches, the step is
 * passed over after a wait, without an error. Whoever renames a data-tour value or one of the two
 * class names used here has to change it here too.
 */
import type { PageId } from '../../workspace/page.ts';
import type { Side } from './place-tour-card.ts';

export interface TourStep {
  /**
   * Has to be unique within a tour. It is the React key of the card, and two steps in a row with
   * the same one would share a card, so the focus wouldn't move to it anew.
   */
  id: string;
  title: string;
  body: string;
  /** Shown first. */
  page?: PageId;
  /** The page whose tab it is about. */
  tab?: PageId;
  /** The selector of what is lit. Without one the card stands in the middle of the window. */
  target?: string;
  /** Where the card stands beside the target, if it has room there. */
  placement?: Side;
}

/**
 * The first and the last step have no target, so their cards stand in the middle of the window.
 * The steps between them are grouped by page: five on the components, then one on the tokens and
 * one on the settings. The step about the Tokens tab still belongs to the components page, which
 * is why it names its tab separately. A card counts its place in this list, so a step that is
 * passed over leaves a gap in the numbers.
 */
export const TOUR_STEPS: TourStep[] = [
  {
    id: 'welcome',
    title: 'Welcome to Corvalen',
    body: 'A quick lap around the four things you will use most: building components, changing the ones you have, theming them, and pointing Corvalen at your own setup.',
  },
  {
    id: 'new-component',
    page: 'components',
    target: '[data-tour="taskbar"]',
    placement: 'top',
    title: 'Ask the agent',
    body: 'Describe what you need in the bar under the canvas, "a destructive confirm dialog" say, and the agent writes the spec, the component, its styles and its stories, then checks the CSS uses your tokens and runs an accessibility audit. With a component open, the same bar asks for a change to it, with whatever you have selected attached.',
  },
  {
    id: 'update-component',
    page: 'components',
    target: '[data-tour="panel-library"]',
    placement: 'left',
    title: 'Open what you have',
    body: 'The Library holds every component and recipe. Pick one to open it on the canvas, where it gets a tab above the canvas. Press / to search from anywhere.',
  },
  {
    id: 'tools',
    page: 'components',
    target: '[data-tour="tool-rail"]',
    placement: 'right',
    title: 'Tools on the left',
    body: 'Select (V) uses the story as it is, Inspect (I) shows the tokens behind any element, and Pin feedback (C) leaves notes for the agent. Below them: board views (B), stage widths (W) and backdrops (K). The bar above the canvas holds the settings for the tool you have.',
  },
  {
    id: 'panels',
    page: 'components',
    target: '[data-tour="panel-rail"]',
    placement: 'left',
    title: 'Panels on the right',
    body: 'The Library and the Agent, and with a component open also its Layers, Properties, Tokens, Accessibility, Notes and Checks. Click one to open it, and click it again to put it away. Pin any panel to keep it open beside the canvas. On a smaller window panels float over the canvas instead, so the canvas keeps its width.',
  },
  {
    id: 'tokens-nav',
    page: 'components',
    tab: 'tokens',
    target: '[data-tour="nav-tokens"]',
    placement: 'bottom',
    title: 'Theming lives in Tokens',
    body: 'Every colour, size and font is a design token. Components only ever reference tokens, so a theme change here lands across the whole library at once.',
  },
  {
    id: 'branding',
    page: 'tokens',
    target: '.token-manager__brand-bar',
    placement: 'bottom',
    title: 'Brands and token layers',
    body: 'Switch brands here, then edit tokens across the primitive, semantic and component layers — semantics reference primitives, components reference semantics. The AI generator can also build a full palette from a description or an imported Figma file.',
  },
  {
    id: 'settings',
    page: 'settings',
    target: '.settings-page__sidebar',
    placement: 'right',
    title: 'Configure Corvalen',
    body: 'Choose the AI provider and model, point Corvalen at your project directory, and turn on Git tracking, work orders, visual testing, Figma and plugins.',
  },
  {
    id: 'done',
    title: 'That is the tour',
    body: 'Replay it any time from Help → Product Tour, or from Settings → Advanced.',
  },
];
