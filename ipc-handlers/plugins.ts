import { plugins } from '../common/contract/plugins.ts';
import { listPlugins, reloadPlugins, setPluginConfig, setPluginEnabled } from '../lib/plugins/installed-plugins.ts';
import { aggregateEnabledTools, callPluginTool } from '../lib/plugins/plugin-tools.ts';
import { serve } from './serve.ts';

export const registerPluginHandlers = () =>
  serve(plugins, {
    listPlugins,
    listPluginTools: aggregateEnabledTools,
    setPluginEnabled: ({ id, enabled }) => setPluginEnabled(id, enabled),
    setPluginConfig: ({ id, config }) => setPluginConfig(id, config),
    reloadPlugins,
    callPluginTool: ({ name, input }) => callPluginTool(name, input),
  });
