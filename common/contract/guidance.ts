import type { PendingInspiration } from '../project-scaffold.ts';
import { family, operation, outside } from './operation.ts';

export const guidance = family({
  /** The design brief; null without one, and for one that is too large to be read. */
  readDesignMd: operation<void, { text: string | null }>(
    outside.get('/api/design-md', 'fixed', 'Failed to read DESIGN.md', {
      otherwise: () => ({ answer: { text: null } }),
    }),
  ),
  /** What the project's first run is to start with. It is handed out once. */
  takePendingInspiration: operation<void, PendingInspiration | null>(outside.answers(null)),
});
