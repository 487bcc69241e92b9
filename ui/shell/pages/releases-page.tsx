/*
 * Hands the releases screen the open project and counts it as busy during an agent run or a
 * background sync.
 */
import { useAgentRunning } from '../../agent/run.ts';
import { backgroundSync } from '../../cloud/background-sync.ts';
import { ReleasesPage as Page } from '../../releases/releases-page.tsx';
import { useStore } from '../../store/store.ts';
import { baseName, project } from '../../workspace/project.ts';
import { syncForRelease } from '../flows/sync-for-release.ts';

export function ReleasesPage() {
  const root = useStore(project, (now) => now.root);
  const isSyncing = useStore(backgroundSync, (now) => now.status === 'syncing');
  // The hook stands left of the ||, so that it is called on every render.
  const busy = useAgentRunning() || isSyncing;
  return <Page projectName={root && baseName(root)} projectKey={root} busy={busy} sync={syncForRelease} />;
}
