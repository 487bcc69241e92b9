import { branches, joinOpenBranch } from '../../branches/branches.ts';
import { type BackgroundSync, backgroundSync } from '../../cloud/background-sync.ts';
import { isHeldBack } from '../../cloud/reasons.ts';
import { Alert, Button } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { noticeFailure } from '../../workspace/notice.ts';
import { reloadBranches } from '../review/change-requests.ts';
import { unitLabel } from '../stage/branch-names.ts';
import { syncSoon } from '../stage/undertaking.ts';
import { type OpenBranch, useOpenBranch } from './open-branch.ts';

/** Why the cloud isn't used, where the sentence says what to do about it. Null for all that may pass by itself. */
const knownHindrance = ({ error, obstacle }: BackgroundSync): string | null =>
  obstacle === null || obstacle === 'unreachable' ? null : error;

/** Whose branch is open, and where changes go that are made here. */
export function Standing({ disabled }: { disabled: boolean }) {
  const hindrance = useStore(backgroundSync, knownHindrance);
  const error = useStore(branches, (now) => now.error);
  const open = useOpenBranch();
  if (open.standing === 'unknown') {
    if (error === null) return <p className="work-stage__text work-stage__text--lead">Looking up your copies…</p>;
    return (
      <Alert
        variant="warning"
        action={
          <Button variant="secondary" size="small" onClick={reloadBranches}>
            Try again
          </Button>
        }
      >
        {hindrance ?? `Your copies can't be shown now. ${error}`}
      </Alert>
    );
  }
  return (
    <>
      <p className="work-stage__text work-stage__text--lead">{leadOf(open)}</p>
      {open.standing === 'visited' && (
        <Button variant="secondary" size="small" disabled={disabled} onClick={changeOpenBranch}>
          Change this copy
        </Button>
      )}
      {open.standing === 'shared' && <HeldBack />}
    </>
  );
}

const TAKEN_ALONG = 'What you change here stays on this computer until you start new work, which takes it along.';

function leadOf({ standing, title }: OpenBranch): string {
  switch (standing) {
    case 'shared':
      return 'You are editing the copy everyone shares. Start your own working copy to make changes safely — you can bring them back for review when they are ready.';
    case 'own':
      return 'You are working on your own copy. Changes here are yours until you share them for review.';
    case 'joined':
      return `You are changing ${title}. What you change here is added to it within seconds.`;
    case 'visited':
      return `You are looking at ${title}. What you try here stays on this computer. “Change this copy” sends it there; “Start new work” takes it along to a copy of your own.`;
    case 'added':
      return `This copy has been added to the shared copy, so it takes no more changes. ${TAKEN_ALONG}`;
    default:
      return `This copy was closed, so it takes no more changes. ${TAKEN_ALONG}`;
  }
}

const changeOpenBranch = () => joinOpenBranch().then(syncSoon, noticeFailure('This copy can’t be changed now'));

/** What was changed on the shared branch in spite of its protection. */
function HeldBack() {
  const summary = useStore(backgroundSync, (now) => now.lastSummary);
  if (!summary || !isHeldBack(summary)) return null;
  const { heldBack = [] } = summary.components;
  const names = [
    ...new Set(heldBack.map(({ name }) => unitLabel(name))),
    ...(summary.tokens.reasons?.some(({ kind }) => kind === 'held-back') ? ['tokens or settings'] : []),
  ];
  return (
    <Alert variant="warning" announce={false}>
      Your changes here wait for “Start new work”, which takes them along: {names.join(', ')}. The shared copy only
      takes changes that were reviewed.
    </Alert>
  );
}
