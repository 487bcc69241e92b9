import './work-stage.css';
import { useEffect } from 'react';
import { branches, recordOf } from '../../branches/branches.ts';
import { Badge, Button, useReturnOfFocus } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { changeRequests, reloadBranches, requestFrom } from '../review/change-requests.ts';
import { ReleaseStage } from '../stage/release-stage.tsx';
import { StageMessages } from '../stage/stage-messages.tsx';
import { branchWork } from '../stage/undertaking.ts';
import { LeavingQuestion } from './leaving-question.tsx';
import { useOpenBranch } from './open-branch.ts';
import { OtherBranches } from './other-branches.tsx';
import { leaveOwnBranch, loadUpdate, ownBranch } from './own-branch.ts';
import { ShareForm, StartForm, Unshared } from './own-branch-forms.tsx';
import { Standing } from './standing.tsx';
import { UpdateNotice } from './update-notice.tsx';

export interface WorkStageProps {
  projectKey: string | null;
  /** The agent or a sync changes the project. */
  busy: boolean;
}

/** The branch that is open, and the ways on from it. */
export function WorkStage({ projectKey, busy }: WorkStageProps) {
  const now = useStore(branches, (state) => state);
  const { current, all } = now;
  const requests = useStore(changeRequests, (state) => state.all);
  const form = useStore(ownBranch, (state) => state.form);
  const isWorking = useStore(branchWork, (state) => state.underWay !== null);
  const startWork = useReturnOfFocus(form === 'start');
  const share = useReturnOfFocus(form === 'share');
  const record = recordOf(now);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another project has other branches
  useEffect(() => void reloadBranches(), [projectKey]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each branch has news of its own, and others once something was done
  useEffect(() => {
    if (!isWorking) void loadUpdate();
  }, [current, record?.status, record?.protected, projectKey, isWorking]);
  useEffect(() => leaveOwnBranch, []);

  const { standing } = useOpenBranch();
  const request = standing === 'shared' ? undefined : requestFrom(requests, current);
  const mayShare = ['own', 'joined'].includes(standing) && !request;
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
      <Standing disabled={isLocked} />
      <LeavingQuestion disabled={isLocked} />
      <OtherBranches disabled={isLocked} />
      {standing !== 'visited' && <UpdateNotice disabled={isLocked} />}
      {form === 'start' ? (
        <StartForm disabled={isLocked} />
      ) : (
        <div className="work-stage__actions">
          <Button
            ref={startWork}
            size="small"
            variant={['own', 'joined'].includes(standing) ? 'secondary' : 'primary'}
            disabled={isLocked}
            onClick={() => ownBranch.set({ form: 'start' })}
          >
            Start new work
          </Button>
          {mayShare && form !== 'share' && (
            <Button ref={share} size="small" disabled={isLocked} onClick={() => ownBranch.set({ form: 'share' })}>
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
