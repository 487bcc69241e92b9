/*
 * Declares two calls about a hosted Storybook, both of which fail with a fixed sentence and no
 * request outside the desktop shell; publishing takes a record that has to be passed even when it
 * is empty.
 */
import type { HostedStorybookStatus, StorybookPublishResult } from '../project/hosted-storybook.ts';
import { family, operation, outside } from './operation.ts';
import { optional, record, text } from './shapes.ts';

export const hostedStorybook = family({
  getHostedStorybookStatus: operation<HostedStorybookStatus>(
    outside.fails('Hosted Storybook is only available in the desktop app.'),
  ),
  publishStorybook: operation<StorybookPublishResult>(
    outside.fails('Publishing hosted Storybook is only available in the desktop app.'),
  ).taking(
    record({
      /** For a project that the control plane doesn't know yet. */
      projectName: optional(text),
    }),
  ),
});
