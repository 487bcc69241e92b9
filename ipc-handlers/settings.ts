/*
 * Ties the settings contract to the functions that do the work, so a handler runs only with
 * arguments that the contract has passed. Most handlers just unpack the request and hand it on.
 * Saving is the one whose steps have an order, because a change of project also touches the recent
 * list and two tasks in the background. The desktop serves the folder dialog and the sign-in.
 */
import { settings } from '../common/contract/settings.ts';
import { signIn } from '../lib/account/sign-in.ts';
import { startStorybookForActiveProject } from '../lib/canvas/active-storybook.ts';
import { trackProductEvent } from '../lib/diagnostics/product-metrics.ts';
import { refreshConsumerGuidance } from '../lib/guidance/consumer-guidance.ts';
import { fetchModels } from '../lib/model/model-list.ts';
import { askAboutProject } from '../lib/permissions/approved-commands.ts';
import { listPluginAIProviders } from '../lib/plugins/ai-providers.ts';
import { validateNodeNpm } from '../lib/process/node-check.ts';
import { setUseSystemNode } from '../lib/process/node-paths.ts';
import { findReleasedPackages } from '../lib/releases/released-packages.ts';
import { recordRecentProject } from '../lib/settings/recent-projects.ts';
import { writeSettings } from '../lib/settings/settings-store.ts';
import { settingsView } from '../lib/settings/settings-view.ts';
import { type Desktop, inProject, serve } from './serve.ts';

export const registerSettingsHandlers = ({ shell, window }: Desktop) =>
  serve(settings, {
    refreshConsumerGuidance: inProject(async (projectRoot) =>
      refreshConsumerGuidance(projectRoot, await findReleasedPackages(projectRoot)),
    ),
    validateNodeNpm: ({ useSystemNode }) => validateNodeNpm(useSystemNode),
    // A provider list that fails counts as an empty one, so the settings can still be shown.
    getSettings: async () => settingsView(await listPluginAIProviders().catch(() => [])),
    // `gitEnabled` is taken out here and never written: { gitEnabled: true, useSystemNode: false }
    // saves `useSystemNode` alone.
    saveSettings: async ({ gitEnabled: _legacy, ...patch }) => {
      // Before the patch: a first list is made from the project that is being left.
      if (patch.projectRoot) await recordRecentProject(patch.projectRoot);
      await writeSettings(patch);
      // Tests for the type and not for truth, so that `false` is applied, too, while a patch
      // without the key changes nothing.
      if (typeof patch.useSystemNode === 'boolean') setUseSystemNode(patch.useSystemNode);
      if (patch.projectRoot) {
        // Neither task is awaited, so the reply waits neither for the user's answer nor for
        // Storybook.
        void askAboutProject(patch.projectRoot);
        void startStorybookForActiveProject();
      }
      return { ok: true };
    },
    fetchModels,
    selectDirectory: ({ title = 'Select Design System Project Root', buttonLabel = 'Choose' } = {}) =>
      shell.pickFolder({ title, buttonLabel }, window),
    startCorvalenAccountSignIn: ({ controlPlaneUrl }) => signIn(controlPlaneUrl, shell.openExternal, trackProductEvent),
  });
