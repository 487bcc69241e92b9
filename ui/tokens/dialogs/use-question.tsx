/*
 * Turns a confirmation dialog into a promise that a handler can await. `ask` stores the question
 * along with a function that settles its promise, and the buttons call that function. The caller
 * has to render `dialog`, or the promise stays open.
 */
import { type ReactNode, useCallback, useState } from 'react';
import { Button, ModalDialog } from '../../kit/kit.ts';

interface Question {
  title: string;
  sentence: ReactNode;
  /** What the button says that goes on. Left out where nothing can. */
  confirm?: string;
}

/** Asks in a dialog, which the caller draws: `if (!(await ask({ … }))) return;` */
export function useQuestion(): { ask: (question: Question) => Promise<boolean>; dialog: ReactNode } {
  const [asked, setAsked] = useState<(Question & { answer: (yes: boolean) => void }) | null>(null);
  // Keeps its identity across renders, so it can stand in the dependencies of an effect or a
  // callback.
  const ask = useCallback(
    (question: Question) =>
      new Promise<boolean>((resolve) => {
        // Closing the dialog counts as a no. One question is held at a time, so await its answer
        // before asking the next.
        const answer = (yes: boolean) => {
          setAsked(null);
          resolve(yes);
        };
        setAsked({ ...question, answer });
      }),
    [],
  );
  const dialog = asked && (
    <ModalDialog
      title={asked.title}
      width={480}
      onClose={() => asked.answer(false)}
      footer={
        <>
          <Button variant="tertiary" size="small" autoFocus onClick={() => asked.answer(false)}>
            {asked.confirm ? 'Cancel' : 'Close'}
          </Button>
          {asked.confirm && (
            <Button variant="danger" size="small" onClick={() => asked.answer(true)}>
              {asked.confirm}
            </Button>
          )}
        </>
      }
    >
      {asked.sentence}
    </ModalDialog>
  );
  return { ask, dialog };
}
