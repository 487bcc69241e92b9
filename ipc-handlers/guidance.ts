import { guidance } from '../common/contract/guidance.ts';
import { readDesignMd, takePendingInspiration } from '../lib/guidance/inspiration-store.ts';
import { getProjectRoot } from '../lib/settings/settings-store.ts';
import { serve } from './serve.ts';

export const registerGuidanceHandlers = () =>
  serve(guidance, {
    readDesignMd: async () => ({ text: await readDesignMd(await getProjectRoot()) }),
    takePendingInspiration: async () => takePendingInspiration(await getProjectRoot()),
  });
