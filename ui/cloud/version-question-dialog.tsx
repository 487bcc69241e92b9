/*
 * Asks which copy’s version of a unit stays once the agent has failed to combine them. The outer
 * component follows the shared versionQuestion and shows the dialog while something is asked; the
 * inner one reads both versions for viewing. The answer is the side that was pressed, or null when
 * the dialog is cancelled or closed.
 */
import './version-question-dialog.css';
import { useState } from 'react';
import type { FileSide } from '../../common/sync/components.ts';
import { unitLabel } from '../../common/sync/unit-names.ts';
import { Button, Modal } from '../kit/kit.ts';
import { useAnswer } from '../store/answer.ts';
import { useStore } from '../store/store.ts';
import { readBothVersions } from './conflicts/both-versions.ts';
import { VersionViews } from './conflicts/version-views.tsx';
import { type VersionQuestion, versionQuestion } from './version-question.ts';

const SIDES = ['theirs', 'mine'] as const;

export function VersionQuestionDialog() {
  const asked = useStore(versionQuestion.state, (now) => now.asked);
  // The key gives a question about another unit a fresh state, so the view opened for the one
  // before doesn’t carry over.
  return asked && <Question key={asked.conflict.name} {...asked} />;
}

function Question({ conflict, why, copies }: VersionQuestion) {
  const name = unitLabel(conflict.name);
  const [shown, setShown] = useState<FileSide | null>(null);
  // A failed read becomes an empty list instead of an error, and the buttons don’t depend on it: a
  // side can be chosen even when its files can’t be shown.
  const files = useAnswer(() => readBothVersions(conflict).catch(() => []), null, conflict.name);
  return (
    <Modal
      open
      title={`Which version of ${name} stays?`}
      closeLabel="Close"
      onOpenChange={() => versionQuestion.answer(null)}
      footer={
        <>
          <Button variant="tertiary" onClick={() => versionQuestion.answer(null)}>
            Cancel
          </Button>
          {SIDES.map((side) => (
            <Button key={side} variant="secondary" onClick={() => versionQuestion.answer(side)}>
              Use {copies[side]}
            </Button>
          ))}
        </>
      }
    >
      <div className="version-question">
        <p className="version-question__text">The agent couldn’t combine what both copies have changed. {why}</p>
        <p className="version-question__text">
          You can use the version of one copy. What the other one has changed in {name} is left out then.
        </p>
        <VersionViews
          files={files}
          shown={shown}
          onShow={setShown}
          labels={{ theirs: `View ${copies.theirs}`, mine: `View ${copies.mine}` }}
        />
      </div>
    </Modal>
  );
}
