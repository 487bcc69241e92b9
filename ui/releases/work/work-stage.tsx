import './work-stage.css';
import { useEffect } from 'react';
import { branches, recordOf } from '../../branches/branches.ts';
import { Badge, Button } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { changeRequests, reloadCopies, requestFrom } from '../review/change-requests.ts';
import { useOpenCopy } from '../stage/copy-standing.ts';
import { ReleaseStage } from '../stage/release-stage.tsx';
import { StageMessages } from '../stage/stage-messages.tsx';
import { copyWork } from '../stage/undertaking.ts';
import { LeavingQuestion } from './leaving-question.tsx';
import { OtherCopies } from './other-copies.tsx';
import { leaveOwnCopy, loadUpdate, ownCopy } from './own-copy.ts';
import { ShareForm, StartForm, Unshared } from './own-copy-forms.tsx';
import { Standing } from './standing.tsx';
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

  const { standing } = useOpenCopy();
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
      <OtherCopies disabled={isLocked} />
      {standing !== 'visited' && <UpdateNotice disabled={isLocked} />}
      {form === 'start' ? (
        <StartForm disabled={isLocked} />
      ) : (
        <div className="work-stage__actions">
          <Button
            size="small"
            variant={['own', 'joined'].includes(standing) ? 'secondary' : 'primary'}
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
