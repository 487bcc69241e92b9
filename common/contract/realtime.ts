import type { RealtimeStart } from '../sync/realtime.ts';
import { family, operation, outside } from './operation.ts';

export const realtime = family({
  /** Has the `realtime` stream tell of changes in the open project. Takes the place of an earlier start. */
  startRealtime: operation<RealtimeStart>(outside.answers({ enabled: false, reason: 'not-desktop' })),
  isWindowMinimized: operation<{ isMinimized: boolean }>(outside.answers({ isMinimized: false })),
  stopRealtime: operation<{ ok: true }>(outside.answers({ ok: true })),
});
