/*
 * Connects the shared Storybook server to the window once, at registration; status and stop then
 * go to that same server, while a start needs an open project.
 */
import { storybook } from '../common/contract/storybook.ts';
import { startActiveStorybook } from '../lib/canvas/active-storybook.ts';
import { shownStory } from '../lib/canvas/shown-story.ts';
import { storybookServer } from '../lib/canvas/storybook-server.ts';
import { forgetRefusals } from '../lib/permissions/approved-commands.ts';
import { type Desktop, inProject, ok, serve } from './serve.ts';

export const registerStorybookHandlers = ({ window }: Desktop) => {
  storybookServer.open(window);
  return serve(storybook, {
    getStorybookStatus: () => ({ ...storybookServer.state, shownStory: shownStory(window) }),
    startStorybookProcess: inProject(async (projectRoot) => {
      // Comes before the start, so that earlier refusals don't decide over a start that is asked
      // for explicitly.
      await forgetRefusals(projectRoot);
      return ok(startActiveStorybook());
    }),
    stopStorybookProcess: () => ok(storybookServer.stop()),
  });
};
