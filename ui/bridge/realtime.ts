/*
 * Starts and stops realtime updates, follows their events and asks whether the window is
 * minimized.
 */
import { realtime } from '../../common/contract/realtime.ts';
import type { Listener, Unsubscribe } from '../../common/desktop/bridge-object.ts';
import type { RealtimeEvent } from '../../common/sync/realtime.ts';
import { client } from './client.ts';
import { getBridge, isDesktopShell } from './shell.ts';

export const startRealtime = client(realtime.startRealtime);
export const stopRealtime = client(realtime.stopRealtime);

/** Whether anybody can see the studio, of which its own page doesn't know. */
export const isWindowMinimized = client(
  realtime.isWindowMinimized,
  () => undefined,
  (reply) => reply.isMinimized,
);

/**
 * Only listens; `startRealtime` is a separate call. In an ordinary browser the listener is never
 * called and the returned function does nothing.
 */
export function onRealtimeEvent(listener: Listener<RealtimeEvent>): Unsubscribe {
  return isDesktopShell() ? getBridge().onStream('realtime', listener) : () => {};
}
