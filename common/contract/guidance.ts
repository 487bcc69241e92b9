import type { PendingInspiration } from '../project/project-scaffold.ts';
import type { GuidanceReadResult, SystemGuidance } from '../project/system-guidance.ts';
import type { SaveReply } from '../values/saved.ts';
import { family, operation, outside } from './operation.ts';
import { anyRecord, nullable, optional, record, saying } from './shapes.ts';

export const guidance = family({
  readSystemGuidance: operation<GuidanceReadResult>(
    outside.get('/api/system-guidance', 'readable', 'Failed to read system guidance'),
  ),
  /** With `base`, the document that `guidance` was made from, what others have changed since then stays. */
  writeSystemGuidance: operation<SaveReply<SystemGuidance | null>>(
    outside.post('/api/system-guidance', 'readable', 'Failed to save system guidance'),
  ).taking(
    record({
      guidance: saying('A `guidance` object is required.', anyRecord<SystemGuidance>()),
      base: optional(nullable(anyRecord<SystemGuidance>())),
    }),
  ),
  deleteSystemGuidance: operation<{ ok: true }>(
    outside.delete('/api/system-guidance', 'readable', 'Failed to delete system guidance'),
  ),
  /** The design brief; null without one, and for one that is too large to be read. */
  readDesignMd: operation<{ text: string | null }>(
    outside.get('/api/design-md', 'fixed', 'Failed to read DESIGN.md', {
      otherwise: () => ({ answer: { text: null } }),
    }),
  ),
  /** What the project's first run is to start with. It is handed out once for as long as the studio runs. */
  takePendingInspiration: operation<PendingInspiration | null>(outside.answers(null)),
  /** Until then, the next start of the studio offers it again. */
  dropPendingInspiration: operation<{ ok: true }>(outside.answers({ ok: true })),
});
