import type { HostedStorybookStatus, StorybookPublishResult } from '../project/hosted-storybook.ts';
import { family, operation, outside } from './operation.ts';
import { optional, record, text } from './shapes.ts';

interface PublishRequest {
  /** For a project that the control plane doesn't know yet. */
  projectName?: string;
}

export const hostedStorybook = family({
  getHostedStorybookStatus: operation<void, HostedStorybookStatus>(
    outside.fails('Hosted Storybook is only available in the desktop app.'),
  ),
  publishStorybook: operation<PublishRequest, StorybookPublishResult>(
    outside.fails('Publishing hosted Storybook is only available in the desktop app.'),
    record<PublishRequest>({ projectName: optional(text) }),
  ),
});
