import { guidance } from '../common/contract/guidance.ts';
import { readDesignMd, takePendingInspiration } from '../lib/guidance/inspiration-store.ts';
import { inProject, serve } from './serve.ts';

export const registerGuidanceHandlers = () =>
  serve(guidance, {
    readDesignMd: inProject(async (projectRoot) => ({ text: await readDesignMd(projectRoot) })),
    takePendingInspiration: inProject(takePendingInspiration),
  });
