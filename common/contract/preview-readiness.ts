import { family, operation, outside } from './operation.ts';
import { anything } from './shapes.ts';

/** "cancelled": a newer observation took over, or the window closed. "unavailable": not an address to be observed. */
export type PreviewOutcome = 'ready' | 'failed' | 'timeout' | 'cancelled' | 'unavailable';

export const previewReadiness = family({
  /** Takes the base address of the project's Storybook. Never fails: whatever else it gets is "unavailable". */
  observePreview: operation<PreviewOutcome>(outside.bridgeOnly).taking(anything<string>()),
});
