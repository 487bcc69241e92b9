/*
 * Shows the pictures that both copies have changed, unit by unit, and hands the choices back
 * through the shared pictureQuestion. Choices are kept in local state until “Go on” answers with
 * all of them; Cancel or closing answers with null, which breaks the merge question off.
 */
import './picture-question-dialog.css';
import { useState } from 'react';
import type { FileChoice } from '../../common/sync/components.ts';
import { Button, Modal } from '../kit/kit.ts';
import { useStore } from '../store/store.ts';
import { FileChoices } from './conflicts/file-choices.tsx';
import { pictureQuestion } from './picture-question.ts';

export function PictureQuestionDialog() {
  const units = useStore(pictureQuestion.state, (now) => now.asked) ?? [];
  // One empty choice for each unit, those without pictures included, so that the answer lines up
  // with the units by index.
  const [choices, setChoices] = useState<readonly FileChoice[]>(() => units.map(() => ({})));
  return (
    <Modal
      open
      title="Which pictures stay?"
      closeLabel="Close"
      onOpenChange={() => pictureQuestion.answer(null)}
      footer={
        <>
          <Button variant="secondary" onClick={() => pictureQuestion.answer(null)}>
            Cancel
          </Button>
          <Button onClick={() => pictureQuestion.answer(choices)}>Go on</Button>
        </>
      }
    >
      <div className="picture-question">
        <p className="picture-question__introduction">
          Both copies have changed these pictures. The AI combines the code only, so choose what goes with it.
        </p>
        {units.map(({ label, files }, index) => {
          // The array’s with() returns a copy with one entry replaced, so the choices made for
          // other units stay.
          const choose = (choice: FileChoice) => setChoices((now) => now.with(index, choice));
          return (
            files.length > 0 && (
              <section key={label} className="picture-question__unit" aria-label={label}>
                <h3 className="picture-question__name">{label}</h3>
                <FileChoices files={files} chosen={choices[index] ?? {}} onChoose={choose} />
              </section>
            )
          );
        })}
      </div>
    </Modal>
  );
}
