/*
 * Renders the top of the releases page: the open branch, how fresh the last check of the cloud is,
 * and the controls of the preview site. Apart from the project's name, key and `busy`, what it
 * shows comes from stores that live outside the components. The share button and the question
 * before publishing meet only in `previewSite`: `requestPublishing` either publishes at once or
 * sets `isAsking`, which makes the question appear. A failed publish comes back as `error` in that
 * same store and is shown below the line.
 */
import './page-header.css';
import { ExternalLink, GitBranch } from 'lucide-react';
import { useEffect } from 'react';
import { branches } from '../../branches/branches.ts';
import { backgroundSync, checkNow, isLive, sendOwnFiles } from '../../cloud/background-sync.ts';
import { Alert, Badge, Button, Heading, Icon } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { loadReleases } from '../published/published-releases.ts';
import { reloadBranches } from '../review/change-requests.ts';
import { timeAgo, timeAgoFromIso } from '../stage/branch-names.ts';
import { forgetSaid } from '../stage/undertaking.ts';
import { useClock } from '../stage/use-clock.ts';
import { OWNERS, useOpenBranch } from '../work/open-branch.ts';
import { loadUpdate } from '../work/own-branch.ts';
import { cancelPublishing, previewSite, publish, requestPublishing } from './preview-site.ts';
import { SyncHindrance } from './sync-hindrance.tsx';

export interface PageHeaderProps {
  /**
   * Null gives the heading a general title, and `publish` then sends no name at all.
   */
  projectName: string | null;
  /**
   * Null disables the share button; a link to a site that is already there stays usable.
   */
  projectKey: string | null;
  /** The agent or a sync changes the project. */
  busy: boolean;
}

/** Where the work stands, and the site on which others can look at it. */
export function PageHeader({ projectName, projectKey, busy }: PageHeaderProps) {
  const error = useStore(previewSite, (now) => now.error);
  // `cancelPublishing` is the cleanup, so it runs when the header goes away. The store outlives
  // the component, and without this an unanswered question would be open again on return. It only
  // clears `isAsking`: a publish that is under way goes on.
  useEffect(() => cancelPublishing, []);
  return (
    <header className="releases-header">
      <div className="releases-header__line">
        <Heading level="h1" size="section" className="releases-header__title">
          {projectName ?? 'Your design system'}
        </Heading>
        <CurrentBranch />
        <div className="releases-header__actions">
          <SyncState busy={busy} />
          <PreviewSite projectName={projectName} disabled={projectKey === null || busy} />
        </div>
      </div>
      <PublishQuestion projectName={projectName} disabled={busy} />
      {error !== null && <Alert variant="error">{error}</Alert>}
      <SyncHindrance />
    </header>
  );
}

function CurrentBranch() {
  // `all` can be missing, and then the branch's name stands alone, without saying whose it is.
  const now = useStore(branches, (state) => state);
  const { standing } = useOpenBranch();
  return (
    <span className="releases-header__copy">
      <Icon icon={GitBranch} size="small" />
      <strong>{now.current}</strong>
      {now.all && <span className="releases-header__muted">{OWNERS[standing]}</span>}
    </span>
  );
}

function SyncState({ busy }: { busy: boolean }) {
  // The hook's result isn't used. "Time ago" is worked out while rendering, so the text grows
  // older only when this component renders again.
  useClock();
  const state = useStore(backgroundSync, (now) => now);
  // The text of `error` is only a tooltip here. `SyncHindrance` writes it out for the obstacles
  // that the user has to clear; with another one, such as 'not-in-cloud', the tooltip is the only
  // place in the header that has it.
  const { status, error, obstacle, lastSyncedAt } = state;
  const isChecking = status === 'syncing';
  const last = lastSyncedAt === null ? null : timeAgo(lastSyncedAt);
  const checked = last === null ? 'Not checked yet' : `Checked ${last}`;
  // Without an earlier success this is just "Couldn't check"; with one, the time of `lastSyncedAt`
  // follows, so that the user knows how old the page's knowledge is.
  const failed = `Couldn't check${last === null ? '' : ` — last reached ${last}`}`;
  // Runs strictly in this order: the sync, then both lists side by side, then the update. A step
  // that rejects keeps the later ones from running.
  const check = async () => {
    forgetSaid();
    await checkNow();
    // Teammates may have reviewed, merged, closed or published something.
    await Promise.all([reloadBranches(), loadReleases()]);
    await loadUpdate();
  };
  // The button that sends the user's own files exists only while the obstacle is 'paused', and is
  // locked during a check.
  return (
    <>
      {isLive(state) && (
        <Badge variant="success" size="xx-small">
          Live
        </Badge>
      )}
      <span className="releases-header__muted" title={error ?? undefined}>
        {error === null ? checked : failed}
      </span>
      <Button variant="secondary" size="small" loading={isChecking} disabled={busy} onClick={check}>
        {isChecking ? 'Checking…' : 'Check now'}
      </Button>
      {obstacle === 'paused' && (
        <Button variant="secondary" size="small" disabled={busy || isChecking} onClick={sendOwnFiles}>
          These are my changes: send them
        </Button>
      )}
    </>
  );
}

/**
 * The link needs a `viewUrl` from the status that was read, while the other button is there in any
 * case. After a first publish the link therefore appears only once `loadPreviewSite` has answered.
 */
function PreviewSite({ projectName, disabled }: { projectName: string | null; disabled: boolean }) {
  const { status, stage } = useStore(previewSite, (now) => now);
  const isPublishing = stage === 'publishing';
  // 'done' covers the time between a finished publish and the new status, which `publish` doesn't
  // wait for. It also covers a status that couldn't be read and is null.
  const isThere = status?.published || stage === 'done';
  const since = timeAgoFromIso(status?.publishedAt);
  return (
    <>
      {status?.viewUrl && (
        <Button
          variant="secondary"
          size="small"
          href={status.viewUrl}
          target="_blank"
          rel="noopener noreferrer"
          title={since ? `Live since ${since}${status.author ? `, published by ${status.author}` : ''}` : undefined}
          trailingIcon={<Icon icon={ExternalLink} size="small" />}
        >
          Open preview site
        </Button>
      )}
      <Button
        variant="secondary"
        size="small"
        loading={isPublishing}
        disabled={disabled}
        title="Put the current components on the project's hosted Storybook — it opens when the build is ready"
        onClick={() => requestPublishing(projectName)}
      >
        {isPublishing ? 'Publishing…' : isThere ? 'Update preview site' : 'Share preview site'}
      </Button>
    </>
  );
}

function PublishQuestion({ projectName, disabled }: { projectName: string | null; disabled: boolean }) {
  const { isAsking, status } = useStore(previewSite, (now) => now);
  const current = useStore(branches, (now) => now.current);
  // Has to stay below both `useStore` calls, since React needs the same hooks in each render.
  if (!isAsking) return null;
  // An unknown status is told as the widest possible audience, so that nobody publishes in the
  // belief that only teammates can look.
  const audience = !status
    ? "It isn't known now who can see it — it may be anyone with the link."
    : status.storybookPublic
      ? "This project's Storybook is public — anyone with the link can see it."
      : 'Only teammates signed in to Corvalen can see it.';
  // The answer calls `publish` directly, because `requestPublishing` would only ask again.
  // `publish` clears `isAsking` before it sends anything, so the question is gone while the button
  // above shows the progress.
  return (
    <Alert
      variant="warning"
      action={
        <div className="releases-header__answers">
          <Button size="small" disabled={disabled} onClick={() => publish(projectName)}>
            Put {current} online
          </Button>
          <Button variant="tertiary" size="small" onClick={cancelPublishing}>
            Cancel
          </Button>
        </div>
      }
    >
      This puts the components from your working copy <strong>{current}</strong> online — including work you haven't
      shared for review yet. {audience}
    </Alert>
  );
}
