import './published.css';
import { useEffect } from 'react';
import { Alert, Badge, Button, bringIntoView, useReturnOfFocus } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { ReleaseStage } from '../stage/release-stage.tsx';
import { Distribute } from './distribute.tsx';
import type { SyncOutcome } from './left-out.ts';
import { PublishForm } from './publish-form.tsx';
import { loadReleases, openPublishForm, published } from './published-releases.ts';
import { ReleaseList } from './release-list.tsx';
import { UnpublishedChanges } from './unpublished-changes.tsx';

export interface PublishedStageProps {
  /** The project that is open, or none. */
  projectKey: string | null;
  /** The agent or a sync changes the project. */
  busy: boolean;
  /** Brings what this copy holds into the cloud, and tells what didn't get there. */
  sync: () => Promise<SyncOutcome>;
}

/** Versions for the teams that build products: what they get, and how they install it. */
export function PublishedStage({ projectKey, busy, sync }: PublishedStageProps) {
  const { releases, loadError, isFormOpen, isPublishing, isBuildingHere, error } = useStore(published, (now) => now);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another project has other releases
  useEffect(() => void loadReleases(), [projectKey]);
  const openForm = useReturnOfFocus(isFormOpen);
  const [latest] = releases;
  return (
    <ReleaseStage
      step={3}
      title="Published"
      aside="releases"
      last
      status={
        latest && (
          <Badge variant="success" size="xx-small">
            {latest.version}
          </Badge>
        )
      }
    >
      <p className="published__text">
        Publishing takes a permanent snapshot your product teams can install. Once published a version never changes, so
        anyone using it keeps working exactly as they expect.
      </p>
      <UnpublishedChanges />
      {loadError ? (
        <Alert
          action={
            <Button variant="secondary" size="small" onClick={loadReleases}>
              Try again
            </Button>
          }
        >
          {loadError}
        </Alert>
      ) : (
        <ReleaseList />
      )}
      {isFormOpen ? (
        <PublishForm />
      ) : (
        <Button
          ref={openForm}
          size="small"
          disabled={isPublishing || isBuildingHere || busy}
          onClick={() => openPublishForm(sync)}
        >
          Publish a version
        </Button>
      )}
      {latest && <Distribute version={latest.version} busy={busy} />}
      {error && (
        <Alert variant="error" ref={bringIntoView}>
          {error}
        </Alert>
      )}
    </ReleaseStage>
  );
}
