/*
 * Lists and runs the project's scripts, tells which files a command involves, and asks about and
 * follows the state of programs. A run goes through `untilAborted`, so a signal can end it.
 */
import { type ScriptRequest, scripts } from '../../common/contract/scripts.ts';
import type { Unsubscribe } from '../../common/desktop/bridge-object.ts';
import type { ProgramsState } from '../../common/project/project-scripts.ts';
import { client } from './client.ts';
import { getBridge, isDesktopShell } from './shell.ts';
import { untilAborted } from './stopping.ts';

export const getProgramsState = client(scripts.getProgramsState);
export const askAboutPrograms = client(scripts.askAboutPrograms);
/**
 * The state is streamed in the desktop shell alone; elsewhere the listener is never called and the
 * returned function does nothing.
 */
export function onProgramsState(listener: (state: ProgramsState) => void): Unsubscribe {
  return isDesktopShell() ? getBridge().onStream('programs', listener) : () => {};
}

export const listScripts = client(
  scripts.listScripts,
  () => undefined,
  (reply) => reply.scripts,
);

/**
 * `cwd` must be written out even when it is undefined, because the key itself isn't optional.
 */
type Command = { command: string; args: string[]; cwd: string | undefined };
export const filesOfCommand = client(
  scripts.filesOfCommand,
  (command: Command) => command,
  (reply) => reply.files,
);

/**
 * Not exported: `runScript` wraps it and copies the request before adding `stopAs`, so the
 * caller's object stays unchanged.
 */
const run = client(scripts.runScript);
/** Ends with the signal, and all that it has started with it. */
export const runScript = (request: ScriptRequest, signal?: AbortSignal) =>
  untilAborted(signal, (stopAs) => run({ ...request, ...(stopAs && { stopAs }) }));
