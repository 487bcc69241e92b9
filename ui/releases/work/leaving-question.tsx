/*
 * Asks before a switch that would leave unsent changes behind. It appears once `switchTo` has put
 * a `leaving` entry into `ownBranch`; from there one either repeats the switch with `true`, or
 * clears the entry and stays.
 */
import { Alert, Button, bringIntoView } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { unitLabel } from '../stage/branch-names.ts';
import { ownBranch, switchTo } from './own-branch.ts';

const MOST_NAMES = 8;

/** Before a branch is left that was only looked at, with changes that nobody else has. */
export function LeavingQuestion({ disabled }: { disabled: boolean }) {
  const leaving = useStore(ownBranch, (now) => now.leaving);
  if (!leaving) return null;
  const { name, unsent } = leaving;
  // With 11 unsent units this is 3, so eight labels and “3 more” are listed. With eight or fewer
  // it is zero or negative and nothing is added.
  const more = unsent.length - MOST_NAMES;
  const names = [...unsent.slice(0, MOST_NAMES).map(unitLabel), ...(more > 0 ? [`${more} more`] : [])].join(', ');
  return (
    <Alert
      variant="warning"
      ref={bringIntoView}
      action={
        <div className="work-stage__actions">
          <Button size="small" disabled={disabled} onClick={() => switchTo(name, true)}>
            Switch without them
          </Button>
          <Button variant="tertiary" size="small" onClick={() => ownBranch.set({ leaving: null })}>
            Stay here
          </Button>
        </div>
      }
    >
      You tried something here that was sent to nobody: {names}. If you switch now, it is kept for 30 days in the
      project’s folder .corvalen/replaced. “Start new work” takes it along instead.
    </Alert>
  );
}
