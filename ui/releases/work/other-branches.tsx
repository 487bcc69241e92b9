/*
 * Lists the open branches besides the current one, each with its age, the status of its request
 * and a button that switches to it. Branches and requests come from two stores and are matched by
 * branch name in the row; the switch itself is left to `switchTo`.
 */
import type { BranchRecord } from '../../../common/sync/branches.ts';
import { branches } from '../../branches/branches.ts';
import { Button } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { changeRequests, requestFrom } from '../review/change-requests.ts';
import { RequestStatus } from '../review/request-status.tsx';
import { branchTitle, isShared, timeAgoFromIso } from '../stage/branch-names.ts';
import { useClock } from '../stage/use-clock.ts';
import { switchTo } from './own-branch.ts';

/** The newest first. */
export function otherBranches(all: readonly BranchRecord[] | null, current: string): BranchRecord[] {
  // Null counts as no branches. `filter` makes a new array, so sorting in place doesn't reorder
  // the list that the store holds.
  return (all ?? [])
    .filter(({ name, status }) => status === 'open' && name !== current)
    .sort((one, other) => (one.createdAt < other.createdAt ? 1 : one.createdAt > other.createdAt ? -1 : 0));
}

export function OtherBranches({ disabled }: { disabled: boolean }) {
  // Renders the list again every five seconds, so that the ages go on counting. It has to stand
  // before the early return, since hooks must run in the same order each time.
  useClock();
  const { all, current } = useStore(branches, (now) => now);
  const others = otherBranches(all, current);
  if (others.length === 0) return null;
  return (
    <section className="work-stage__copies" aria-labelledby="other-copies">
      <h3 id="other-copies">
        Other copies you can switch to <span className="work-stage__muted">{others.length}</span>
      </h3>
      <ul className="release-rows">
        {others.map((branch) => (
          <OtherBranch key={branch.name} branch={branch} disabled={disabled} />
        ))}
      </ul>
    </section>
  );
}

function OtherBranch({ branch, disabled }: { branch: BranchRecord; disabled: boolean }) {
  const { name, createdAt } = branch;
  const request = useStore(changeRequests, (now) => requestFrom(now.all, name));
  // Empty when the date can't be parsed; the row then shows the name alone.
  const started = timeAgoFromIso(createdAt);
  return (
    <li className="release-rows__row">
      <div className="release-rows__subject">
        <strong title={name}>{isShared(branch) ? 'Shared copy' : branchTitle(name)}</strong>
        <span className="release-rows__facts" title={name}>
          {name}
          {started && ` · started ${started}`}
        </span>
      </div>
      {request && <RequestStatus status={request.status} />}
      {isShared(branch) && <span className="work-stage__muted">shared with the team</span>}
      <Button
        variant="secondary"
        size="small"
        disabled={disabled}
        aria-label={`Switch to ${name}`}
        onClick={() => switchTo(name)}
      >
        Switch
      </Button>
    </li>
  );
}
