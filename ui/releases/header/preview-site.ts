/** The project's components as a site, which shows what the branch holds that is open when it is published. */

import type { HostedStorybookStatus } from '../../../common/project/hosted-storybook.ts';
import { branchesNow, recordOf } from '../../branches/branches.ts';
import { cloudFailureText } from '../../bridge/cloud-failure.ts';
import { getHostedStorybookStatus, publishStorybook } from '../../bridge/hosted-storybook.ts';
import { backgroundSync, checkNow } from '../../cloud/background-sync.ts';
import { createStore, createTurns } from '../../store/store.ts';
import { isShared } from '../stage/branch-names.ts';

export const previewSite = createStore<{
  /** Null when it couldn't be read. */
  status: HostedStorybookStatus | null;
  stage: 'idle' | 'publishing' | 'done';
  error: string | null;
  isAsking: boolean;
}>({ status: null, stage: 'idle', error: null, isAsking: false });

const turn = createTurns();

export async function loadPreviewSite(): Promise<void> {
  const isNewest = turn();
  const status = await getHostedStorybookStatus().catch(() => null);
  if (isNewest()) previewSite.set({ status });
}

/** Asks first where it would show what nobody has reviewed. */
export function requestPublishing(projectName: string | null): void {
  const now = branchesNow();
  const record = recordOf(now);
  const isReviewed = !now.all?.length || (record !== undefined && isShared(record));
  if (isReviewed) void publish(projectName);
  else previewSite.set({ isAsking: true });
}

export const cancelPublishing = (): void => previewSite.set({ isAsking: false });

export async function publish(projectName: string | null): Promise<void> {
  if (previewSite.get().stage === 'publishing') return;
  previewSite.set({ stage: 'publishing', error: null, isAsking: false });
  try {
    const { viewUrl } = await publishStorybook(projectName === null ? {} : { projectName });
    previewSite.set({ stage: 'done' });
    void loadPreviewSite();
    // The site has put the project there, and nobody should wait for the next pass to see it.
    if (backgroundSync.get().obstacle === 'not-in-cloud') {
      void checkNow();
      backgroundSync.set({ error: null, obstacle: null });
    }
    window.open(viewUrl, '_blank', 'noopener,noreferrer');
  } catch (error) {
    previewSite.set({ stage: 'idle', error: cloudFailureText(error) });
  }
}
