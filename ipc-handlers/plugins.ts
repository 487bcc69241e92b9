/*
 * Binds the plugin operations to the functions that list, set up, install and call plugins. Most
 * handlers only unpack the request; the zip install may first ask the user for an archive through
 * the desktop.
 */
import { plugins } from '../common/contract/plugins.ts';
import { listPlugins, reloadPlugins, setPluginConfig, setPluginEnabled } from '../lib/plugins/installed-plugins.ts';
import {
  installPluginFromMarketplace,
  listPluginMarketplaces,
  setPluginMarketplaceUrls,
} from '../lib/plugins/marketplaces.ts';
import { installPluginDependencies, installPluginFromZip } from '../lib/plugins/plugin-install.ts';
import { callPluginTool, toolsForRun } from '../lib/plugins/plugin-tools.ts';
import { stoppable } from '../lib/process/stoppable.ts';
import { pickArchive } from './pick-archive.ts';
import { type Desktop, serve } from './serve.ts';

export const registerPluginHandlers = (desktop: Desktop) =>
  serve(plugins, {
    listPlugins,
    listPluginTools: toolsForRun,
    setPluginEnabled: ({ id, enabled }) => setPluginEnabled(id, enabled),
    setPluginConfig: ({ id, config }) => setPluginConfig(id, config),
    reloadPlugins,
    // `stopAs` is the key under which a running call can be stopped, which reaches the tool as the
    // signal.
    callPluginTool: ({ name, input, stopAs }) => stoppable(stopAs, (signal) => callPluginTool(name, input, signal)),
    // The request may be missing altogether, hence the empty default.
    installPluginFromZip: async ({ path, consent } = {}) => {
      // A given path skips the dialog.
      const archive = path ?? (await pickArchive('Plugin', desktop));
      // Null tells the caller that no archive was picked.
      return archive ? installPluginFromZip(archive, { consent }) : null;
    },
    listPluginMarketplaces: () => listPluginMarketplaces(),
    savePluginMarketplaceUrls: ({ urls, base }) => setPluginMarketplaceUrls(urls, base),
    installPluginFromMarketplace: (choice) => installPluginFromMarketplace(choice),
    installPluginDependencies: ({ id }) => installPluginDependencies(id),
  });
