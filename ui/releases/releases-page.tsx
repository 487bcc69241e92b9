import './releases-page.css';
import { Heading } from '../kit/kit.ts';
import { LatestRelease } from './published/latest-release.tsx';
import { PublishedStage, type PublishedStageProps } from './published/published-stage.tsx';

export type { SyncOutcome } from './published/left-out.ts';

export interface ReleasesPageProps extends PublishedStageProps {
  projectName: string | null;
}

/** The way from one's own work to versions that product teams install. */
export function ReleasesPage({ projectName, ...stage }: ReleasesPageProps) {
  return (
    <div className="releases-page">
      <div className="releases-page__content">
        <main className="releases-page__stages">
          <Heading level="h1" size="section" className="releases-page__title">
            {projectName ?? 'Your design system'}
          </Heading>
          <PublishedStage {...stage} />
        </main>
        <aside className="releases-page__glance" aria-label="At a glance">
          <h2>At a glance</h2>
          <dl>
            <LatestRelease />
          </dl>
        </aside>
      </div>
    </div>
  );
}
