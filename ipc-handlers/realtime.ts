/*
 * Starts and stops the nudges of one window and forwards their events to it on the `realtime`
 * channel.
 */
import { realtime } from '../common/contract/realtime.ts';
import { openNudges } from '../lib/sync/nudges.ts';
import { type Desktop, serve } from './serve.ts';
import { forgetRefusal } from './sync-obstacles.ts';

export const registerRealtimeHandlers = ({ window }: Desktop) => {
  const nudges = openNudges((event) => window.send('realtime', event));
  return serve(realtime, {
    startRealtime: () => {
      // Forgotten before the start, so that an earlier refusal doesn't outlast it.
      forgetRefusal();
      return nudges.start();
    },
    isWindowMinimized: async () => ({ isMinimized: await window.isMinimized() }),
    stopRealtime: () => {
      nudges.stop();
      return { ok: true };
    },
  });
};
