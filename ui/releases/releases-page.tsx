import './releases-page.css';
import { useEffect } from 'react';
import { cloudSync, showConflicts } from '../cloud/cloud-sync.ts';
import { useStore } from '../store/store.ts';
import { AtAGlance } from './glance/at-a-glance.tsx';
import { PageHeader } from './header/page-header.tsx';
import { loadPreviewSite } from './header/preview-site.ts';
import { PublishedStage, type PublishedStageProps } from './published/published-stage.tsx';
import { ReviewStage } from './review/review-stage.tsx';
import { WorkStage } from './work/work-stage.tsx';

export type { SyncOutcome } from './published/left-out.ts';

export interface ReleasesPageProps extends PublishedStageProps {
  projectName: string | null;
}

/** The way from one's own work to versions that product teams install. */
export function ReleasesPage({ projectName, ...stage }: ReleasesPageProps) {
  const { projectKey, busy } = stage;
  useEffect(() => {
    if (projectKey !== null) void loadPreviewSite();
  }, [projectKey]);
  return (
    <div className="releases-page">
      <div className="releases-page__content">
        <PageHeader projectName={projectName} projectKey={projectKey} busy={busy} />
        <main className="releases-page__stages">
          <ConflictNotice />
          <WorkStage projectKey={projectKey} busy={busy} />
          <ReviewStage busy={busy} />
          <PublishedStage {...stage} />
        </main>
        <AtAGlance />
      </div>
    </div>
  );
}

function ConflictNotice() {
  const count = useStore(cloudSync, (now) => now.conflicts.length);
  if (count === 0) return null;
  return (
    <button type="button" className="releases-page__conflicts" onClick={() => showConflicts()}>
      <strong>
        {count === 1 ? 'A component was changed in two places' : `${count} components were changed in two places`}
      </strong>
      <span>
        Pick which version to keep, or let the agent combine them. These components stay out of sync until it's settled.
      </span>
      <span className="releases-page__way-on">Sort it out</span>
    </button>
  );
}
