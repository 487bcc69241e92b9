import type { StorybookState } from '../storybook.ts';
import { family, operation, outside } from './operation.ts';

export const storybook = family({
  getStorybookStatus: operation<void, StorybookState>(outside.bridgeOnly),
  /** Starts the active platform's; answers once it has been started, not once it is ready. */
  startStorybookProcess: operation<void, { ok: true }>(outside.bridgeOnly),
  stopStorybookProcess: operation<void, { ok: true }>(outside.bridgeOnly),
  /** What the Storybook at an address shows in the window, as the `path` in its own address; null when it isn't there. */
  getShownStory: operation<string, string | null>(outside.answers(null)),
});
