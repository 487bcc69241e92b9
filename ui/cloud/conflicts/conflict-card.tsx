import './conflict-card.css';
import type { ComponentConflict } from '../../../common/sync/components.ts';
import { buildFileName, isInfrastructureSyncName } from '../../../common/sync/unit-names.ts';
import { Badge, Button, Spinner } from '../../kit/kit.ts';
import { ConflictCode } from './conflict-code.tsx';
import type { ConflictChoice } from './conflict-list.ts';

export interface ConflictCardProps {
  conflict: ComponentConflict;
  /** What is being carried out for it. */
  busyChoice: ConflictChoice | null;
  /** Why the agent can't combine the two versions now. */
  rebaseObstacle: string | null;
  onResolve: (conflict: ComponentConflict, choice: ConflictChoice) => void;
  /** Leads to where the agent can be followed. */
  onWatch: () => void;
}

export function ConflictCard({ conflict, busyChoice, rebaseObstacle, onResolve, onWatch }: ConflictCardProps) {
  const { name, platform, base } = conflict;
  const title = isInfrastructureSyncName(name) ? `Build file: ${buildFileName(name)}` : name;
  const isBusy = busyChoice !== null;
  const choice = (taken: ConflictChoice) => ({ disabled: isBusy, onClick: () => onResolve(conflict, taken) });
  return (
    <article className="conflict-card" aria-label={title}>
      <header className="conflict-card__head">
        <h3 className="conflict-card__name">{title}</h3>
        <Badge size="extra-small">{platform}</Badge>
        {isBusy && <Spinner size="small" announce={false} />}
      </header>
      <p className="conflict-card__story">
        {base === 0 ? 'You have both added it.' : `You both started from v${base}.`} Their change is already saved as v
        {conflict.conflict.currentVersion}; yours is still on this computer.
      </p>
      {isBusy && (
        <p className="conflict-card__note" role="status">
          {busyChoice === 'rebase' ? (
            <>
              The agent is combining both versions — this can take a couple of minutes.{' '}
              <Button variant="ghost" size="small" onClick={onWatch}>
                Watch it work
              </Button>
            </>
          ) : (
            'Applying your choice…'
          )}
        </p>
      )}
      <ConflictCode conflict={conflict} isBusy={isBusy} />
      <div className="conflict-card__choices">
        <Button variant="secondary" size="small" title="Their version replaces your local change" {...choice('theirs')}>
          Use theirs
        </Button>
        <Button variant="secondary" size="small" title="Your version is saved on top of theirs" {...choice('mine')}>
          Use mine
        </Button>
        <Button
          size="small"
          title={rebaseObstacle ?? 'The AI re-applies your change on top of their version'}
          {...choice('rebase')}
          disabled={isBusy || rebaseObstacle !== null}
        >
          Combine both with AI
        </Button>
      </div>
      <p className="conflict-card__promise">
        Whichever you pick, nothing is deleted — every version stays in the history.
      </p>
    </article>
  );
}
