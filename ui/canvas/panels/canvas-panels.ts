import './canvas-panels.css';
import type { ComponentType } from 'react';
import type { CanvasStoryEntry } from '../../../common/canvas/protocol.ts';
import type { CANVAS_PANELS } from '../../studio/panels.ts';
import type { CanvasBridge } from '../frame/canvas-bridge.ts';
import type { CanvasTokenTools } from '../token-edits/token-tools.ts';
import { CanvasA11y } from './accessibility/canvas-a11y.tsx';
import { CanvasLayers } from './layers/canvas-layers.tsx';
import { CanvasNotes } from './notes/canvas-notes.tsx';
import { CanvasControls } from './properties/canvas-controls.tsx';
import { CanvasTokens } from './tokens/canvas-tokens.tsx';

export type CanvasPanelId = (typeof CANVAS_PANELS)[number];

/** What the content of a panel gets. */
export interface CanvasPanelProps {
  bridge: CanvasBridge;
  /** The stories of the component on the canvas. */
  componentStories: CanvasStoryEntry[];
  tokenTools: CanvasTokenTools;
  /** The note that is open beside its element, and so not listed. */
  quickFixId: string | null;
}

/** What the canvas puts into the studio's panels while it runs. */
export const PANELS: Record<CanvasPanelId, ComponentType<CanvasPanelProps>> = {
  layers: CanvasLayers,
  properties: CanvasControls,
  tokens: CanvasTokens,
  a11y: CanvasA11y,
  notes: CanvasNotes,
};
