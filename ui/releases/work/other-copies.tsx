/*
 * Offers the open copies other than the current one as rows with a switch button. `otherCopies`
 * picks and orders them from the branch store, and each row finds its own request by the copy's
 * name. Pressing the button hands that name to `switchCopy`, which does the rest.
 */
import type { BranchRecord } from '../../../common/sync/branches.ts';
import { branches } from '../../branches/branches.ts';
import { Button } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { changeRequests, requestFrom } from '../review/change-requests.ts';
import { RequestStatus } from '../review/request-status.tsx';
import { copyTitle, isShared, timeAgoFromIso } from '../stage/copy-texts.ts';
import { useClock } from '../stage/use-clock.ts';
import { switchCopy } from './own-copy.ts';

/** The newest first. */
export function otherCopies(all: readonly BranchRecord[] | null, current: string): BranchRecord[] {
  // A list that is still null gives an empty one. The sort works on the array that `filter` has
  // made, never on the store's; copies with equal dates keep their order.
  return (all ?? [])
    .filter(({ name, status }) => status === 'open' && name !== current)
    .sort((one, other) => (one.createdAt < other.createdAt ? 1 : one.createdAt > other.createdAt ? -1 : 0));
}

export function OtherCopies({ disabled }: { disabled: boolean }) {
  // The ages are worked out while rendering, so without this tick they would stand still until
  // something else changed. As a hook it must come before the return for an empty list.
  useClock();
  const { all, current } = useStore(branches, (now) => now);
  const others = otherCopies(all, current);
  if (others.length === 0) return null;
  return (
    <section className="work-stage__copies" aria-labelledby="other-copies">
      <h3 id="other-copies">
        Other copies you can switch to <span className="work-stage__muted">{others.length}</span>
      </h3>
      <ul className="release-rows">
        {others.map((copy) => (
          <OtherCopy key={copy.name} copy={copy} disabled={disabled} />
        ))}
      </ul>
    </section>
  );
}

function OtherCopy({ copy, disabled }: { copy: BranchRecord; disabled: boolean }) {
  const { name, createdAt } = copy;
  // Undefined when no request belongs to this copy, and the row then has no status.
  const request = useStore(changeRequests, (now) => requestFrom(now.all, name));
  const started = timeAgoFromIso(createdAt);
  return (
    <li className="release-rows__row">
      <div className="release-rows__subject">
        <strong title={name}>{isShared(copy) ? 'Shared copy' : copyTitle(name)}</strong>
        <span className="release-rows__facts" title={name}>
          {name}
          {started && ` · started ${started}`}
        </span>
      </div>
      {request && <RequestStatus status={request.status} />}
      {isShared(copy) && <span className="work-stage__muted">shared with the team</span>}
      <Button
        variant="secondary"
        size="small"
        disabled={disabled}
        aria-label={`Switch to ${name}`}
        onClick={() => switchCopy(name)}
      >
        Switch
      </Button>
    </li>
  );
}
