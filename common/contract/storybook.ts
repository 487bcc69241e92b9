import type { StorybookReport } from '../canvas/storybook.ts';
import { family, operation, outside } from './operation.ts';

export const storybook = family({
  getStorybookStatus: operation<StorybookReport>(outside.bridgeOnly),
  /** Starts the active platform's; answers once it has been started, not once it is ready. */
  startStorybookProcess: operation<{ ok: true }>(outside.bridgeOnly),
  stopStorybookProcess: operation<{ ok: true }>(outside.bridgeOnly),
});
