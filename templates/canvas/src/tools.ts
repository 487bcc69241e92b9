import { accessibility } from './accessibility.ts';
import { annotate } from './annotate.ts';
import { inspector } from './inspector/inspect.ts';
import { marks } from './marks.ts';
import { overlays } from './overlays/overlays.ts';
import { forcedStates } from './states.ts';
import type { StartTool } from './tool.ts';
import { layers } from './tree.ts';
import { viewport } from './viewport-controls.ts';

/** The design tools of the canvas. A new one joins here. */
export const tools: readonly StartTool[] = [
  viewport,
  marks,
  annotate,
  inspector,
  overlays,
  forcedStates,
  layers,
  accessibility,
];
