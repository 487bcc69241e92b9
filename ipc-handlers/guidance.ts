/*
 * Reads, writes and deletes the open project's guidance, and hands out or drops inspiration that
 * is still pending. Writing and deleting guidance run through `changingProject`, while the pending
 * inspiration is handled with `inProject` even where it is dropped. A write passes its `base` to
 * the store and again to `saveReply`, so both judge by the same starting point.
 */
import { guidance } from '../common/contract/guidance.ts';
import { readGuidanceResult } from '../lib/guidance/guidance-summary.ts';
import { dropPendingInspiration, readDesignMd, takePendingInspiration } from '../lib/guidance/inspiration-store.ts';
import { deleteSystemGuidance, writeSystemGuidance } from '../lib/guidance/system-guidance.ts';
import { changingProject, inProject, ok, saveReply, serve } from './serve.ts';

export const registerGuidanceHandlers = () =>
  serve(guidance, {
    readSystemGuidance: inProject(readGuidanceResult),
    writeSystemGuidance: changingProject(async (projectRoot, { guidance, base }) =>
      saveReply(base, await writeSystemGuidance(projectRoot, guidance, base)),
    ),
    deleteSystemGuidance: changingProject((projectRoot) => ok(deleteSystemGuidance(projectRoot))),
    readDesignMd: inProject(async (projectRoot) => ({ text: await readDesignMd(projectRoot) })),
    takePendingInspiration: inProject(takePendingInspiration),
    dropPendingInspiration: inProject((projectRoot) => ok(dropPendingInspiration(projectRoot))),
  });
