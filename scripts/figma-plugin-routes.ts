/*
 * Lets the interface call the Figma plugin's operations over HTTP while Vite's development server
 * runs. Method and path pick an entry of the table, the JSON body becomes its arguments, and its
 * result goes back as JSON. A failure on the way becomes a 500 with its text in `error`.
 */
import type { IncomingMessage } from 'node:http';
import { json } from 'node:stream/consumers';
import type { Plugin } from 'vite';
import { failureText } from '../common/text/failure-text.ts';
import type { PluginOperations, PluginTarget } from '../lib/figma/plugin-operations.ts';

type Answer = (
  operations: PluginOperations,
  body: PluginTarget & { requestId: string; allow: boolean; asker?: number },
) => unknown;

const ROUTES: Record<string, Answer> = {
  'GET /status': (plugin) => plugin.status(),
  'POST /respond': (plugin, { requestId, allow, asker }) => plugin.respond(requestId, allow, asker),
  'POST /unpair': (plugin) => plugin.unpair(),
  'POST /extract-variables': (plugin) => plugin.extractVariables(),
  'POST /extract-design': (plugin, target) => plugin.extractDesign(target),
  'POST /screenshot': (plugin, target) => plugin.screenshot(target),
};

/** In development it is the interface's server that the plugin inside Figma connects to; the studio asks it here. */
export function figmaPluginRoutes(plugin: () => Promise<PluginOperations>): Plugin {
  const answer = async (request: IncomingMessage) => {
    // The middleware's mount path is already cut off here: `/api/figma-plugin/status` arrives as
    // `/status`. A query would stay part of the key and match nothing.
    const route = ROUTES[`${request.method} ${request.url}`];
    if (!route) throw new Error(`No such route: ${request.method} ${request.url}`);
    const body = request.method === 'POST' ? await json(request) : {};
    // An operation without a result answers `{}`, so that the reply is still valid JSON.
    return (await route(await plugin(), body as Parameters<Answer>[1])) ?? {};
  };
  return {
    name: 'figma-plugin-routes',
    configureServer({ middlewares }) {
      middlewares.use('/api/figma-plugin', async (request, response) => {
        const { status, body } = await answer(request).then(
          (reply) => ({ status: 200, body: reply }),
          (reason) => ({ status: 500, body: { error: failureText(reason) } }),
        );
        response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(body));
      });
    },
  };
}
