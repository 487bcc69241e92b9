import {
  Accessibility,
  Bot,
  Layers,
  Library,
  ListChecks,
  MessageSquareText,
  SlidersHorizontal,
  SwatchBook,
} from 'lucide-react';
import type { IconComponent } from '../kit/kit.ts';

/** In the order of the panel rail. */
export const STUDIO_PANELS = {
  library: { label: 'Library', icon: Library, hint: 'Components, recipes and their stories (/ to search)' },
  layers: { label: 'Layers', icon: Layers, hint: 'The rendered story as a tree; click a row to inspect it' },
  properties: { label: 'Properties', icon: SlidersHorizontal, hint: "The story's args and slots" },
  tokens: { label: 'Tokens', icon: SwatchBook, hint: 'The tokens styling the inspected element' },
  a11y: { label: 'Accessibility', icon: Accessibility, hint: 'axe-core, run in the rendered story' },
  notes: { label: 'Notes', icon: MessageSquareText, hint: 'Pinned feedback, to send to the agent together' },
  agent: { label: 'Agent', icon: Bot, hint: 'The conversation with the agent' },
  checks: { label: 'Checks', icon: ListChecks, hint: 'What was checked last, by the agent or by you' },
} satisfies Record<string, { label: string; icon: IconComponent; hint: string }>;

export type StudioPanelId = keyof typeof STUDIO_PANELS;
export const STUDIO_PANEL_IDS = Object.keys(STUDIO_PANELS) as StudioPanelId[];

/** The panels that the preview canvas fills, and reports available while it shows a component. */
export const CANVAS_PANELS = ['layers', 'properties', 'tokens', 'a11y', 'notes'] as const satisfies StudioPanelId[];

export function isStudioPanelId(value: unknown): value is StudioPanelId {
  return STUDIO_PANEL_IDS.some((id) => id === value);
}

export interface PanelState {
  /** Whether the panel may be shown. */
  available: boolean;
  /** The number on the panel's tab. */
  badge: number | null;
}
