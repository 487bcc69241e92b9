import type { BridgeEndpoint } from '../common/desktop/desktop-shell.ts';
import type { AnyHandler, Service } from '../ipc-handlers/serve.ts';
import { finishBeforeQuit } from '../lib/process/quitting.ts';

/**
 * Answers the page's calls with the registered services. Fails at start-up when an allowed operation
 * has no service, or a service answers an operation that the page may not name.
 */
export function bridgeEndpoint(allowed: readonly string[], services: Service[]): BridgeEndpoint {
  const handlers = new Map<string, AnyHandler>();
  for (const { operation, handler } of services) {
    if (handlers.has(operation.name)) throw new Error(`Two services answer "${operation.name}".`);
    handlers.set(operation.name, handler);
  }
  const unanswered = allowed.filter((name) => !handlers.has(name));
  const unknown = [...handlers.keys()].filter((name) => !allowed.includes(name));
  if (unanswered.length > 0) throw new Error(`No service answers: ${unanswered.join(', ')}.`);
  if (unknown.length > 0) throw new Error(`Not in the bridge's contract: ${unknown.join(', ')}.`);

  return {
    allowed,
    invoke: async (name, argumentList) => {
      const handler = handlers.get(name);
      if (!handler) throw new Error(`IPC channel "${name}" is not allowed`);
      return finishBeforeQuit(Promise.resolve(handler(...argumentList)));
    },
  };
}
