import './work-stage.css';
import { useEffect } from 'react';
import { type Branches, branches, recordOf } from '../../branches/branches.ts';
import { backgroundSync } from '../../cloud/background-sync.ts';
import { isHeldBack } from '../../cloud/reasons.ts';
import { Alert, Badge, Button } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { changeRequests, reloadCopies, requestFrom } from '../review/change-requests.ts';
import { isShared, unitLabel } from '../stage/copy-texts.ts';
import { knownHindrance } from '../stage/known-hindrance.ts';
import { ReleaseStage } from '../stage/release-stage.tsx';
import { StageMessages } from '../stage/stage-messages.tsx';
import { copyWork } from '../stage/undertaking.ts';
import { OtherCopies } from './other-copies.tsx';
import { leaveOwnCopy, loadUpdate, ownCopy } from './own-copy.ts';
import { ShareForm, StartForm, Unshared } from './own-copy-forms.tsx';
import { UpdateNotice } from './update-notice.tsx';

export interface WorkStageProps {
  projectKey: string | null;
  /** The agent or a sync changes the project. */
  busy: boolean;
}

/** The copy that is open, and the ways on from it. */
export function WorkStage({ projectKey, busy }: WorkStageProps) {
  const now = useStore(branches, (state) => state);
  const { current, all } = now;
  const requests = useStore(changeRequests, (state) => state.all);
  const form = useStore(ownCopy, (state) => state.form);
  const isWorking = useStore(copyWork, (state) => state.underWay !== null);
  const record = recordOf(now);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another project has other copies
  useEffect(() => void reloadCopies(), [projectKey]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each copy has news of its own, and others once something was done
  useEffect(() => {
    if (!isWorking) void loadUpdate();
  }, [current, record?.status, record?.protected, projectKey, isWorking]);
  useEffect(() => leaveOwnCopy, []);

  const standing = standingOf(now);
  const request = standing === 'shared' ? undefined : requestFrom(requests, current);
  const mayShare = standing === 'own' && !request;
  const isLocked = isWorking || busy || all === null;
  return (
    <ReleaseStage
      step={1}
      title="Your work"
      aside={`branch: ${current}`}
      status={
        standing === 'shared' && (
          <Badge variant="warning" size="xx-small">
            shared copy
          </Badge>
        )
      }
    >
      <Standing {...now} standing={standing} />
      <OtherCopies disabled={isLocked} />
      <UpdateNotice disabled={isLocked} />
      {form === 'start' ? (
        <StartForm disabled={isLocked} />
      ) : (
        <div className="work-stage__actions">
          <Button
            size="small"
            variant={standing === 'own' ? 'secondary' : 'primary'}
            disabled={isLocked}
            onClick={() => ownCopy.set({ form: 'start' })}
          >
            Start new work
          </Button>
          {mayShare && form !== 'share' && (
            <Button size="small" disabled={isLocked} onClick={() => ownCopy.set({ form: 'share' })}>
              Share for review
            </Button>
          )}
        </div>
      )}
      {mayShare && form === 'share' && <ShareForm disabled={isLocked} />}
      <Unshared />
      {request && <p className="work-stage__text">This copy is in review below as “{request.title}”.</p>}
      <StageMessages stage="work" />
    </ReleaseStage>
  );
}

type CopyStanding = 'unknown' | 'shared' | 'own' | 'added' | 'closed';

function standingOf(now: Branches): CopyStanding {
  const record = recordOf(now);
  if (!now.all) return 'unknown';
  if (isShared(record ?? { name: now.current, protected: false })) return 'shared';
  // The cloud has forgotten it, as after the project was created again.
  if (!record) return 'closed';
  return record.status === 'open' ? 'own' : record.status === 'merged' ? 'added' : 'closed';
}

const LEADS = {
  shared:
    'You are editing the copy everyone shares. Start your own working copy to make changes safely — you can bring them back for review when they are ready.',
  own: 'You are working on your own copy. Changes here are yours until you share them for review.',
  added:
    'This copy has been added to the shared copy, so it takes no more changes. What you change here stays on this computer until you start new work, which takes it along.',
  closed:
    'This copy was closed, so it takes no more changes. What you change here stays on this computer until you start new work, which takes it along.',
};

function Standing({ standing, error }: Branches & { standing: CopyStanding }) {
  const hindrance = useStore(backgroundSync, knownHindrance);
  if (standing === 'unknown') {
    if (error === null) return <p className="work-stage__text work-stage__text--lead">Looking up your copies…</p>;
    return (
      <Alert
        variant="warning"
        action={
          <Button variant="secondary" size="small" onClick={reloadCopies}>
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
      <p className="work-stage__text work-stage__text--lead">{LEADS[standing]}</p>
      {standing === 'shared' && <HeldBack />}
    </>
  );
}

/** What was changed on the shared copy in spite of its protection. */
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
