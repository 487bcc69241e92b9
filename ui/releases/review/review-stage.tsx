/*
 * Lists the change requests that are still active and lets each one be added to the shared copy.
 * Requests, branches, settings and running work are all read from stores, so a reload or a
 * finished merge elsewhere shows up here without props being passed down. A row's button opens the
 * confirmation in the store, and the row whose id matches it shows the question beneath. While
 * work is under way, or the parent says busy, the rows are locked.
 */
import './review-stage.css';
import { useEffect } from 'react';
import type { ChangeRequest } from '../../../common/sync/change-requests.ts';
import { branches } from '../../branches/branches.ts';
import { Badge, Button } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { isAccountOf, settings } from '../../workspace/settings.ts';
import { timeAgoFromIso } from '../stage/branch-names.ts';
import { DashboardLink } from '../stage/dashboard-link.tsx';
import { ReleaseStage } from '../stage/release-stage.tsx';
import { StageMessages } from '../stage/stage-messages.tsx';
import { branchWork } from '../stage/undertaking.ts';
import { useClock } from '../stage/use-clock.ts';
import { changeRequests, closeConfirmation, isActive, openConfirmation } from './change-requests.ts';
import { ConfirmAdding } from './confirm-adding.tsx';
import { RequestStatus } from './request-status.tsx';

/** Branches that teammates look at before everyone gets them. */
export function ReviewStage({ busy }: { busy: boolean }) {
  useClock();
  // The effect returns closeConfirmation as its cleanup, so it runs when the stage goes away, not
  // when it appears. The confirmation lives in a shared store and would otherwise still be open on
  // return.
  useEffect(() => closeConfirmation, []);
  // The filter stays outside the selector: it makes a new array on each call, while the selector
  // hands back the stored one.
  const active = useStore(changeRequests, (now) => now.all).filter(isActive);
  const isUnknown = useStore(changeRequests, (now) => now.isUnknown);
  // Undefined when nothing is active, so it doubles as the test for an empty list. A single
  // request shows its own status in the heading, and three show “3 waiting”. The flag isUnknown
  // changes the text only when there is no request to show.
  const [first] = active;
  return (
    <ReleaseStage
      step={2}
      title="In review"
      aside="change request"
      status={
        first &&
        (active.length === 1 ? (
          <RequestStatus status={first.status} />
        ) : (
          <Badge variant="info" size="xx-small">
            {active.length} waiting
          </Badge>
        ))
      }
    >
      <p className="review-stage__text">
        {first
          ? 'Teammates look at these changes on the dashboard, where they comment, approve or ask for changes. Once they are approved, add them to the shared copy here — anything changed in both places is combined by the agent, which understands the components rather than merging line by line.'
          : isUnknown
            ? 'What is waiting for review can’t be shown now.'
            : 'Nothing is waiting for review. Share your work above when it is ready for the team to look at.'}
      </p>
      {first && <DashboardLink>Review on the dashboard</DashboardLink>}
      {first && (
        <ul className="release-rows">
          {active.map((request) => (
            <RequestRow key={request.id} request={request} busy={busy} />
          ))}
        </ul>
      )}
      <StageMessages stage="review" />
    </ReleaseStage>
  );
}

function RequestRow({ request, busy }: { request: ChangeRequest; busy: boolean }) {
  const { id, title, status, source, author, createdAt } = request;
  const isOpen = useStore(branches, (now) => now.current === source);
  const isStartedHere = useStore(branches, (now) => now.standings[source] === 'own');
  // The store has to be read on the left of ||. On the right, the hook would be skipped whenever
  // isStartedHere is true, and React needs the same hooks in the same order on every render.
  const isOwn = useStore(settings, (now) => isAccountOf(now, author)) || isStartedHere;
  const underWay = useStore(branchWork, (now) => now.underWay);
  const confirmation = useStore(changeRequests, (now) => now.confirmation);
  // An empty result is filtered out of the facts together with its separator, leaving for example
  // “from draft · ” and the author.
  const opened = timeAgoFromIso(createdAt);
  // Locks this row for work on any branch, and is passed on to an open question, so adding can't
  // be started twice from there.
  const isLocked = busy || underWay !== null;
  return (
    <li className="release-rows__row">
      <div className="release-rows__subject">
        <span className="review-stage__title">
          <strong title={title}>{title}</strong>
          {isOwn && <Badge size="xx-small">yours</Badge>}
          {isOpen && !isOwn && <Badge size="xx-small">open here</Badge>}
        </span>
        <span className="release-rows__facts">
          {[`from ${source}`, author, opened && `opened ${opened}`].filter(Boolean).join(' · ')}
        </span>
      </div>
      <RequestStatus status={status} />
      <Button
        size="small"
        variant={status === 'approved' ? 'primary' : 'secondary'}
        disabled={isLocked}
        onClick={() => openConfirmation(request)}
      >
        Add to shared copy…
      </Button>
      {confirmation?.id === id && <ConfirmAdding request={request} confirmation={confirmation} disabled={isLocked} />}
    </li>
  );
}
