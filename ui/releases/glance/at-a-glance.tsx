/*
 * Draws a side panel that sums up where the work stands: the current copy, the last check with the
 * cloud, open reviews and the latest release. The parts read shared stores through `useStore` and
 * so redraw by themselves, without props from the panel. They write through `Fact`, which keeps
 * each name and its values together in the description list. The panel changes nothing itself; its
 * one button hands over to `showConflicts`.
 */
import './at-a-glance.css';
import type { ReactNode } from 'react';
import { counted } from '../../../common/text/counted.ts';
import { branches } from '../../branches/branches.ts';
import { backgroundSync, type SyncSummary } from '../../cloud/background-sync.ts';
import { cloudSync, showConflicts } from '../../cloud/cloud-sync.ts';
import { glanceOf, notSent, reasonsOf } from '../../cloud/reasons.ts';
import { useStore } from '../../store/store.ts';
import { keptCopies, whereCopiesLie } from '../../workspace/library-files.ts';
import { LatestRelease } from '../published/latest-release.tsx';
import { changeRequests, isActive } from '../review/change-requests.ts';
import { timeAgo } from '../stage/branch-names.ts';
import { useClock } from '../stage/use-clock.ts';
import { OWNERS, useOpenBranch } from '../work/open-branch.ts';
import { otherBranches } from '../work/other-branches.tsx';

/**
 * Further unsent items are only counted: five of them give three lines and "…and 2 more".
 */
const MOST_NAMED = 3;

/** The whole way in a few facts. */
export function AtAGlance() {
  return (
    <aside className="at-a-glance" aria-label="At a glance">
      <h2>At a glance</h2>
      <dl>
        <WorkingBranch />
        <LastCheck />
        <InReview />
        <LatestRelease />
      </dl>
    </aside>
  );
}

/**
 * Children have to be `dd` elements, since they land beside the value within a `dl`.
 */
function Fact({ name, value, children }: { name: string; value: string; children?: ReactNode }) {
  return (
    <div className="at-a-glance__fact">
      <dt>{name}</dt>
      <dd>{value}</dd>
      {children}
    </div>
  );
}

function WorkingBranch() {
  const now = useStore(branches, (state) => state);
  const { standing } = useOpenBranch();
  // Worked out before it is known whether the list has loaded; the line that shows it waits for
  // `now.all`.
  const others = otherBranches(now.all, now.current).length;
  return (
    <Fact name="Working copy" value={now.current}>
      {now.all && (
        <dd className="at-a-glance__more">
          {OWNERS[standing]}
          {others > 0 && ` · ${counted(others, 'other copy', 'other copies')}`}
        </dd>
      )}
    </Fact>
  );
}

function LastCheck() {
  // Called without using a result: `timeAgo` is worked out while drawing, so "Last check" grows
  // older only when this part is drawn again.
  useClock();
  const state = useStore(backgroundSync, (now) => now);
  const copies = useStore(keptCopies, (now) => now.folders);
  const conflicts = useStore(cloudSync, (now) => now.conflicts.length);
  const { lastSyncedAt, lastSummary } = state;
  const reasons = reasonsOf(state);
  // Conflicts are passed over here because they have their own button below. Only the first other
  // reason is shown.
  const reason = reasons.find(({ kind }) => kind !== 'conflict');
  const unsent = notSent(reasons);
  // A summary of what went well would contradict a warning, so it is left out when there is one,
  // as it is before any check has left a summary.
  const news = !reason && lastSummary && newsOf(lastSummary, conflicts);
  return (
    <Fact name="Last check" value={lastSyncedAt === null ? 'not yet' : timeAgo(lastSyncedAt)}>
      {reason && (
        <dd className="at-a-glance__warning" title={reason.message}>
          {glanceOf(reason)}
        </dd>
      )}
      {unsent.slice(0, MOST_NAMED).map((message) => (
        <dd key={message} className="at-a-glance__more">
          {message}
        </dd>
      ))}
      {unsent.length > MOST_NAMED && <dd className="at-a-glance__more">…and {unsent.length - MOST_NAMED} more</dd>}
      {news && <dd className="at-a-glance__more">{news}</dd>}
      {conflicts > 0 && (
        <dd>
          <button type="button" className="at-a-glance__conflicts" onClick={() => showConflicts()}>
            {counted(conflicts, 'conflict')} to settle
          </button>
        </dd>
      )}
      {copies.length > 0 && (
        <dd className="at-a-glance__more">
          Other versions have replaced files here.
          {whereCopiesLie(copies.length === 1 ? copies[0] : parentFolder(copies[0]))}
        </dd>
      )}
    </Fact>
  );
}

/**
 * Used when several copies are kept, to name the folder above the first: "/a/b/c" becomes "/a/b".
 */
const parentFolder = (path = '') => path.slice(0, path.lastIndexOf('/'));

/**
 * Tokens are added up over both directions, components are not: two components sent, with one
 * token pushed and two pulled, make "2 sent" and a count of three token updates.
 */
function newsOf({ tokens, components }: SyncSummary, conflicts: number): string | null {
  const { pushed, pulled } = components;
  const tokenUpdates = tokens.pushed + tokens.pulled;
  const counts = [
    ...(pushed.length > 0 ? [`${pushed.length} sent`] : []),
    ...(pulled.length > 0 ? [`${pulled.length} received`] : []),
    ...(tokenUpdates > 0 ? [counted(tokenUpdates, 'token update')] : []),
  ];
  if (counts.length > 0) return counts.join(' · ');
  // With conflicts open, "in sync" would be untrue, so nothing is said and the button speaks for
  // itself.
  return conflicts > 0 ? null : 'everything already in sync';
}

function InReview() {
  const { all, isUnknown } = useStore(changeRequests, (now) => now);
  const active = all.filter(isActive).length;
  // Matters only when no active request is known. An empty list after a failed reading must not
  // pass for "nothing waiting".
  const none = isUnknown ? 'can’t be shown now' : 'nothing waiting';
  return <Fact name="In review" value={active === 0 ? none : counted(active, 'change request')} />;
}
