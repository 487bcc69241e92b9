/*
 * Shows one conflict: its story, the pictures to choose between, the code of either side, and
 * three ways to settle it. Both versions are read only when needed, then split into pictures, of
 * which one side has to be picked, and the rest, which can be viewed. The picks stay in the card
 * until a button passes them on with the choice. While a choice is being carried out, `busyChoice`
 * comes in from outside and locks the controls.
 */
import './conflict-card.css';
import { useEffect, useState } from 'react';
import type { ComparedFile, ComponentConflict, FileChoice, FileSide } from '../../../common/sync/components.ts';
import { Badge, Button, Spinner } from '../../kit/kit.ts';
import { eitherOr, mayHoldPictures, readBothVersions } from './both-versions.ts';
import { type ConflictChoice, conflictLabel, theirVersion } from './conflict-list.ts';
import { FileChoices } from './file-choices.tsx';
import { VersionViews } from './version-views.tsx';

export interface ConflictCardProps {
  conflict: ComponentConflict;
  /** What is being carried out for it. */
  busyChoice: ConflictChoice | null;
  /** Why the agent can't combine the two versions now. */
  rebaseObstacle: string | null;
  /**
   * `chosen` goes along with each choice, and is an empty object where nothing has been picked.
   */
  onResolve: (conflict: ComponentConflict, choice: ConflictChoice, chosen: FileChoice) => void;
  /** Leads to where the agent can be followed. */
  onWatch: () => void;
}

/**
 * What is open and what is picked lasts as long as the card is mounted. The dialog's key contains
 * their version number, so a newer version of theirs starts with a fresh card.
 */
export function ConflictCard({ conflict, busyChoice, rebaseObstacle, onResolve, onWatch }: ConflictCardProps) {
  const { platform, contested } = conflict;
  const title = conflictLabel(conflict);
  const isBusy = busyChoice !== null;
  // One side at most is open at a time; null means that both are closed.
  const [shown, setShown] = useState<FileSide | null>(null);
  const [chosen, setChosen] = useState<FileChoice>({});
  // Judged by file names alone: "Button.tsx" is known to be text, "hero.svg" may be a picture.
  // Where only some files are contested, the others don't matter.
  const hasPictures = mayHoldPictures(contested ?? Object.keys(conflict.conflict.currentManifest));
  // Possible pictures are looked up at once, since they affect what can be chosen. Plain code
  // waits until a view is opened.
  const files = useBothVersions(conflict, hasPictures || shown !== null);
  const pictures = eitherOr(files ?? []);
  // Stays null until the files are there, so that "not read yet" differs from "nothing but
  // pictures". `includes` compares by identity, which works because `eitherOr` returns the same
  // objects.
  const texts = files?.filter((file) => !pictures.includes(file)) ?? null;
  const isCombinable = !contested || conflict.folder !== undefined;
  // Combining waits for the files, as otherwise it could start before the user has seen that a
  // picture needs a choice. An empty list counts as read.
  const obstacle = rebaseObstacle ?? (hasPictures && !files ? 'Looking for pictures that you both changed…' : null);
  // Props for all three buttons. The one for combining sets `disabled` again after the spread, so
  // that the obstacle counts as well; in the other order it would be lost.
  const choice = (taken: ConflictChoice) => ({ disabled: isBusy, onClick: () => onResolve(conflict, taken, chosen) });
  return (
    <article className="conflict-card" aria-label={title}>
      <header className="conflict-card__head">
        <h3 className="conflict-card__name">{title}</h3>
        <Badge size="extra-small">{platform}</Badge>
        {isBusy && <Spinner size="small" announce={false} />}
      </header>
      <Story conflict={conflict} />
      {busyChoice && <Progress choice={busyChoice} onWatch={onWatch} />}
      {pictures.length > 0 && (
        <>
          {isCombinable && (
            <p className="conflict-card__note">
              You have both changed {pictures.length === 1 ? 'this picture' : 'these pictures'}. The AI combines code
              only, so choose what goes with it.
            </p>
          )}
          <FileChoices
            files={pictures}
            chosen={chosen}
            disabled={isBusy}
            onChoose={isCombinable ? setChosen : undefined}
          />
        </>
      )}
      {(pictures.length === 0 || texts?.length !== 0) && (
        <VersionViews
          files={texts}
          shown={shown}
          onShow={setShown}
          labels={{ theirs: 'View their code', mine: 'View my code' }}
          disabled={isBusy}
        />
      )}
      <div className="conflict-card__choices">
        <Button variant="secondary" size="small" title="Their version replaces your local change" {...choice('theirs')}>
          Use theirs
        </Button>
        <Button variant="secondary" size="small" title="Your version is saved on top of theirs" {...choice('mine')}>
          Use mine
        </Button>
        <Button
          size="small"
          title={obstacle ?? 'The AI re-applies your change on top of their version'}
          {...choice('rebase')}
          disabled={isBusy || obstacle !== null}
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

/**
 * Only combining involves the agent, so only then is there something to watch.
 */
function Progress({ choice, onWatch }: { choice: ConflictChoice; onWatch: () => void }) {
  return (
    <p className="conflict-card__note" role="status">
      {choice === 'rebase' ? (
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
  );
}

/**
 * With contested files, the choice covers just those, and the text names them. Otherwise it tells
 * where both began: base 6 gives "You both started from v6", and base 0 means that there was no
 * common version.
 */
function Story({ conflict: { base, conflict, contested } }: { conflict: ComponentConflict }) {
  const theirs = `Their change is already saved as v${conflict.currentVersion}; yours is still on this computer.`;
  if (contested?.length) {
    return (
      <p className="conflict-card__story">
        You have both changed <strong>{contested.join(', ')}</strong>. Your choice is about{' '}
        {contested.length === 1 ? 'this file' : 'these files'} only: whatever else either of you has changed stays.{' '}
        {theirs}
      </p>
    );
  }
  return (
    <p className="conflict-card__story">
      {base === 0 ? 'You have both added it.' : `You both started from v${base}.`} {theirs}
    </p>
  );
}

/** Read when they are first wanted; null until they are there. None where they can't be had, which is tried again. */
function useBothVersions(conflict: ComponentConflict, isWanted: boolean): ComparedFile[] | null {
  // Null means not read yet; an empty list also stands for a failed read.
  const [files, setFiles] = useState<ComparedFile[] | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a card is about one version of each side.
  useEffect(() => {
    // Runs when `isWanted` changes, so going from their code to mine reads nothing new. Files that
    // were read are kept, while an empty list lets the next opening of a view try again.
    if (isWanted && !files?.length) void readBothVersions(theirVersion(conflict)).then(setFiles, () => setFiles([]));
  }, [isWanted]);
  return files;
}
