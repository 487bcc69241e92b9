import type { ComponentType } from 'react';
import type { CanvasStoryEntry } from '../../../common/canvas/protocol.ts';
import type { CANVAS_PANELS } from '../../studio/panels.ts';
import type { CanvasBridge } from '../frame/canvas-bridge.ts';

export type CanvasPanelId = (typeof CANVAS_PANELS)[number];

/** What the content of a panel gets. */
export interface CanvasPanelProps {
  bridge: CanvasBridge;
  /** Those of the component on the canvas. */
  componentStories: CanvasStoryEntry[];
  /** Has the agent change the component. */
  onFix: (request: string) => void;
  agentBusy: boolean;
}

export type CanvasPanels = Partial<Record<CanvasPanelId, ComponentType<CanvasPanelProps>>>;

/**
 * A panel joins here with its content, which the canvas puts into the studio while it runs. Inspecting elements needs the
 * panel of their tokens and pinning notes the one that lists them: the two tools come with these panels.
 */
export const PANELS: CanvasPanels = {};
