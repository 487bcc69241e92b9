/*
 * Serves the Figma operations over one of two ways to the plugin, chosen once at registration by
 * an environment variable.
 */
import { figma } from '../common/contract/figma.ts';
import { figmaAccount } from '../lib/figma/figma-account.ts';
import { figmaOperations } from '../lib/figma/figma-operations.ts';
import { figmaPluginBridge } from '../lib/figma/plugin-bridge.ts';
import { devProxyPluginOps, localPluginOps } from '../lib/figma/plugin-operations.ts';
import { type Desktop, serve } from './serve.ts';

export const registerFigmaHandlers = ({ shell, window }: Desktop) => {
  const developmentAddress = process.env.CORVALEN_DEV_URL;
  // With a development address the plugin is reached through the proxy there, so the local bridge
  // stays unstarted. Without one, the bridge's events go to the window on the `figma` channel.
  if (!developmentAddress) figmaPluginBridge.start((event) => window.send('figma', event));
  const plugin = developmentAddress ? devProxyPluginOps(developmentAddress) : localPluginOps(figmaPluginBridge);
  return serve(figma, figmaOperations(plugin, figmaAccount({ openAddress: (address) => shell.openExternal(address) })));
};
