import { realtime } from '../common/contract/realtime.ts';
import { openNudges } from '../lib/sync/nudges.ts';
import { type Desktop, serve } from './serve.ts';

export const registerRealtimeHandlers = ({ window }: Desktop) => {
  const nudges = openNudges((event) => window.send('realtime', event));
  return serve(realtime, {
    startRealtime: nudges.start,
    stopRealtime: () => {
      nudges.stop();
      return { ok: true };
    },
  });
};
