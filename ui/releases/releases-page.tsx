/*
 * Lays out the releases page as a row of stages, or puts another screen in their place while the
 * project isn't in the cloud or its session has ended. ReleasesPage chooses between them from the
 * backgroundSync and branches stores. Beside that, useNews reloads reviews, branches and releases
 * on focus, on a timer, after syncs and after a recovery. The releases it loads reach
 * PublishedStage through the published store, not through props.
 */
import './releases-page.css';
import { useEffect, useRef } from 'react';
import { branches, recordOf } from '../branches/branches.ts';
import { isWindowMinimized } from '../bridge/realtime.ts';
import { backgroundSync } from '../cloud/background-sync.ts';
import { cloudSync, showConflicts } from '../cloud/cloud-sync.ts';
import { useStore } from '../store/store.ts';
import { exchanges } from '../workspace/library-files.ts';
import { AtAGlance } from './glance/at-a-glance.tsx';
import { PageHeader } from './header/page-header.tsx';
import { loadPreviewSite } from './header/preview-site.ts';
import { SignInFirst } from './header/sign-in-again.tsx';
import { NotInCloud } from './not-in-cloud.tsx';
import { loadReleases, loadUnpublished } from './published/published-releases.ts';
import { PublishedStage, type PublishedStageProps } from './published/published-stage.tsx';
import { loadChangeRequests, reloadBranches } from './review/change-requests.ts';
import { ReviewStage } from './review/review-stage.tsx';
import { WorkStage } from './work/work-stage.tsx';

export type { SyncOutcome } from './published/left-out.ts';

/** The cloud doesn't tell of reviews by itself. */
const REVIEWS_MS = 60_000;

export interface ReleasesPageProps extends PublishedStageProps {
  projectName: string | null;
}

/** The way from one's own work to versions that product teams install. */
export function ReleasesPage({ projectName, ...stage }: ReleasesPageProps) {
  const { projectKey, busy } = stage;
  useEffect(() => {
    if (projectKey !== null) void loadPreviewSite();
  }, [projectKey]);
  // Stands before the early returns, as hooks must, so it goes on listening while another screen
  // is shown and notices when the error clears.
  useNews();
  const obstacle = useStore(backgroundSync, (now) => now.obstacle);
  const knowsBranches = useStore(branches, (now) => now.all !== null);
  if (obstacle === 'not-in-cloud')
    return <NotInCloud projectName={projectName} disabled={projectKey === null || busy} />;
  // An ended session takes the page away only while no branches are known. Once they are, the
  // stages stay readable.
  if (obstacle === 'session-ended' && !knowsBranches) return <SignInFirst />;
  return (
    <div className="releases-page">
      <div className="releases-page__content">
        <PageHeader projectName={projectName} projectKey={projectKey} busy={busy} />
        <div className="releases-page__stages">
          <ConflictNotice />
          <WorkStage projectKey={projectKey} busy={busy} />
          <ReviewStage busy={busy} />
          <PublishedStage {...stage} />
        </div>
        <AtAGlance />
      </div>
    </div>
  );
}

/**
 * What teammates have shared, reviewed, added or published meanwhile: asked for when the window is looked at again, when
 * the open branch was added or closed, and once nothing keeps the cloud out any more. What the next version would bring
 * changes with each sync that moves something.
 */
function useNews(): void {
  const isHeldUp = useStore(backgroundSync, (now) => now.error !== null);
  const status = useStore(branches, (now) => recordOf(now)?.status);
  // Holds the values of the previous run. On the first run both are equal, so mounting reloads
  // nothing here; PublishedStage loads its releases itself.
  const shown = useRef({ isHeldUp, status });
  useEffect(() => {
    const { current: before } = shown;
    shown.current = { isHeldUp, status };
    // A status that turns undefined means that there is no record to read, not that the branch is
    // done, so it doesn't count.
    const isOver = before.status === 'open' && status !== undefined && status !== 'open';
    if (isOver || (before.isHeldUp && !isHeldUp)) void Promise.all([loadChangeRequests(), loadReleases()]);
    if (before.isHeldUp && !isHeldUp) void loadPreviewSite();
  }, [isHeldUp, status]);
  useEffect(() => {
    // Asks the store at the moment of the call. The effect runs once, so a value captured from the
    // render would stay as it was at mounting.
    const isReachable = () => backgroundSync.get().error === null;
    const askAgain = () => {
      if (isReachable()) void Promise.all([reloadBranches(), loadReleases()]);
    };
    const timer = setInterval(async () => {
      // When the window can't say whether it is minimized, it counts as visible, and the reviews
      // are still asked for.
      if (isReachable() && !(await isWindowMinimized().catch(() => false))) await loadChangeRequests();
    }, REVIEWS_MS);
    // Syncs in quick succession may overlap here; loadUnpublished drops each answer that a newer
    // request has overtaken.
    const stop = exchanges.subscribe(() => void loadUnpublished());
    window.addEventListener('focus', askAgain);
    return () => {
      clearInterval(timer);
      stop();
      window.removeEventListener('focus', askAgain);
    };
  }, []);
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
