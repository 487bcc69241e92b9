import { type AnyOperation, checkArguments, type Family, type Handlers } from '../common/contract/operation.ts';
import type { DesktopShell, ShellWindow } from '../common/desktop/desktop-shell.ts';
import type { Saved, SaveReply } from '../common/values/saved.ts';
import { refreshConsumerGuidanceIfEnabled } from '../lib/guidance/consumer-guidance.ts';
import { getProjectRoot } from '../lib/settings/settings-store.ts';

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

/** A handler that gets the open project's root ahead of the operation's arguments. Without a project the call fails. */
export function inProject<Arguments extends unknown[], Reply>(
  handler: (projectRoot: string, ...call: Arguments) => Reply | Promise<Reply>,
): (...call: Arguments) => Promise<Reply> {
  return async (...call) => handler(await getProjectRoot(), ...call);
}

/** As `inProject`, for a change after which the project's guidance for the users of its packages may be out of date. */
export function changingProject<Arguments extends unknown[], Reply>(
  handler: (projectRoot: string, ...call: Arguments) => Reply | Promise<Reply>,
): (...call: Arguments) => Promise<Reply> {
  return inProject(async (projectRoot, ...call: Arguments) => {
    const reply = await handler(projectRoot, ...call);
    await refreshConsumerGuidanceIfEnabled(projectRoot);
    return reply;
  });
}

/** The answer of a save, with its details. Who didn't say what the text was made from is only told that it is written. */
export function saveReply<Content, Details extends object>(
  base: unknown,
  saved: Saved<Content>,
  details = {} as Details,
): SaveReply<Content, Details> {
  if (!saved.ok) return saved;
  return { ok: true, ...details, ...(base !== undefined && { now: saved.now }) };
}

/** The answer of an operation that has done its work, with whatever the work itself answers. */
export async function ok<Answer extends object>(work: Promise<Answer> | Promise<void>): Promise<{ ok: true } & Answer> {
  return { ok: true, ...((await work) as Answer) };
}
