/*
 * Asks for the hosted Storybook's status and publishes it; publishing without arguments sends an
 * empty request.
 */
import { hostedStorybook } from '../../common/contract/hosted-storybook.ts';
import { client } from './client.ts';

export const getHostedStorybookStatus = client(hostedStorybook.getHostedStorybookStatus);
export const publishStorybook = client(
  hostedStorybook.publishStorybook,
  (request: { projectName?: string } = {}) => request,
);
