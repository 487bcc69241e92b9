import type { FigmaAuthStatus, FigmaProvider } from '../../../common/extensions/figma.ts';
import { failureText } from '../../../common/text/failure-text.ts';
import {
  figmaAuthStatus,
  figmaPluginRespond,
  figmaPluginUnpair,
  onFigmaPluginEvent,
  revokeFigmaAuth,
  startFigmaAuth,
} from '../../bridge/figma.ts';
import { saveSettings } from '../../bridge/settings.ts';
import { createStore, createTurns } from '../../store/store.ts';

interface FigmaConnection {
  /** Null while nobody knows. */
  status: FigmaAuthStatus | null;
  /** The user signs in, in the browser. It goes on while other sections are looked at. */
  isConnecting: boolean;
  error: string | null;
}

export const figmaConnection = createStore<FigmaConnection>({ status: null, isConnecting: false, error: null });

const POLL_MS = 4000;
const turn = createTurns();

async function readStatus(): Promise<FigmaAuthStatus | null> {
  const isNewest = turn();
  const status = await figmaAuthStatus().catch(() => null);
  if (status && isNewest()) figmaConnection.set({ status });
  return status;
}

/** For a page that opens: what went wrong before is forgotten. */
export async function lookAtFigma(): Promise<void> {
  figmaConnection.set({ error: null });
  await readStatus();
}

/** Keeps the status fresh. Answers how to end that. */
export function followFigma(): () => void {
  const read = () => void readStatus();
  const unsubscribe = onFigmaPluginEvent(read);
  const timer = setInterval(read, POLL_MS);
  return () => {
    unsubscribe();
    clearInterval(timer);
  };
}

/** Lets in the program that is on the screen, and no other that has taken its place since. */
export function allowPairing(): Promise<void> {
  const shown = figmaConnection.get().status?.plugin;
  return attempt(async () => {
    if (shown?.pendingRequest) await figmaPluginRespond(shown.pendingRequest.id, true, shown.pendingAsker);
  });
}

/** Refuses whatever waits. */
export function denyPairing(): Promise<void> {
  const shown = figmaConnection.get().status?.plugin.pendingRequest;
  return attempt(async () => {
    const waiting = (await readStatus())?.plugin.pendingRequest ?? shown;
    if (waiting) await figmaPluginRespond(waiting.id, false);
  });
}

export const forgetPairing = () => attempt(figmaPluginUnpair);

export const disconnectAccount = () => attempt(revokeFigmaAuth);

const signIn = createTurns();

/** Anew, where an earlier one still waits: its page in the browser may be closed by now. */
export async function connectAccount(): Promise<void> {
  const isNewest = signIn();
  figmaConnection.set({ isConnecting: true });
  await attempt(() =>
    startFigmaAuth().catch((reason) => {
      if (isNewest()) throw reason;
    }),
  );
  if (isNewest()) figmaConnection.set({ isConnecting: false });
}

export function preferSource(provider: FigmaProvider): Promise<void> {
  const { status } = figmaConnection.get();
  // At once: the status may take a while.
  if (status) figmaConnection.set({ status: { ...status, provider } });
  return attempt(() => saveSettings({ figmaProvider: provider }));
}

async function attempt(work: () => Promise<unknown>): Promise<void> {
  figmaConnection.set({ error: null });
  try {
    await work();
  } catch (reason) {
    figmaConnection.set({ error: inPlainWords(failureText(reason)) });
  }
  await readStatus();
}

const inPlainWords = (message: string) =>
  message.includes('No matching pairing request')
    ? 'That pairing request expired while it was on screen. Run the Corvalen plugin in Figma again to retry.'
    : message;
