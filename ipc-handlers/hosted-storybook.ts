/*
 * Serves the status of the open project's hosted Storybook and its publication, for which the
 * request gives only the project name.
 */
import { hostedStorybook } from '../common/contract/hosted-storybook.ts';
import { getHostedStorybookStatus, publishStorybook } from '../lib/releases/hosted-storybook.ts';
import { inProject, serve } from './serve.ts';

export const registerStorybookPublishHandlers = () =>
  serve(hostedStorybook, {
    getHostedStorybookStatus: inProject(getHostedStorybookStatus),
    publishStorybook: inProject((projectRoot, { projectName }) => publishStorybook(projectRoot, projectName)),
  });
