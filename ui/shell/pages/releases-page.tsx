import { useAgentRunning } from '../../agent/run.ts';
import { ReleasesPage as Page } from '../../releases/releases-page.tsx';
import { useStore } from '../../store/store.ts';
import { baseName, project } from '../../workspace/project.ts';
import { syncForRelease } from '../flows/sync-for-release.ts';

export function ReleasesPage() {
  const root = useStore(project, (now) => now.root);
  return <Page projectName={root && baseName(root)} projectKey={root} busy={useAgentRunning()} sync={syncForRelease} />;
}
