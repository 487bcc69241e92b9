import type { HttpClient } from '../../account/control-plane.ts';
import type { SyncIndex } from '../sync-state.ts';
import { branchNotes } from './sync-notes.ts';

/**
 * Keeps from a teammate's branch what somebody tries who only looks at it. Whatever would change it is refused, as by a branch
 * that takes changes only after a review, and so waits here.
 */
export function sparingVisited(index: SyncIndex, http: HttpClient = globalThis): HttpClient {
  return {
    async fetch(address, init) {
      const [, encoded] = /\/branches\/([^/]+)\//.exec(address) ?? [];
      if (encoded === undefined || (init.method ?? 'GET') === 'GET') return http.fetch(address, init);
      const branch = decodeURIComponent(encoded);
      if (branchNotes(index.scopedTo({ branch })).standing !== 'visited') return http.fetch(address, init);
      const message = `“${branch}” is only open for a look, so what you change stays on this computer until you choose “Change this copy”.`;
      return Response.json({ error: 'branch_protected', message }, { status: 403 });
    },
  };
}
