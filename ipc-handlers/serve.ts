import { type AnyOperation, checkArguments, type Family, type Handlers } from '../common/contract/operation.ts';
import type { DesktopShell, ShellWindow } from '../common/desktop-shell.ts';

/** What a family may need of the desktop: dialogs over the main window, and events to its page. */
export interface Desktop {
  shell: DesktopShell;
  window: ShellWindow;
}

export type AnyHandler = (...call: unknown[]) => unknown;

/** One operation with the function that answers it. */
export interface Service {
  operation: AnyOperation;
  handler: AnyHandler;
}

/**
 * Pairs every operation of a family with its handler, which only sees arguments that the contract lets pass. The
 * compiler refuses a family with one left out.
 */
export function serve<Operations extends Family>(family: Operations, handlers: Handlers<Operations>): Service[] {
  return Object.entries(family).map(([name, operation]) => ({
    operation,
    handler: async (...call) => {
      checkArguments(operation, call);
      return (handlers[name] as AnyHandler)(...call);
    },
  }));
}
