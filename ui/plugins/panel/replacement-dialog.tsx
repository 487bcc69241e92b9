/*
 * A yes-or-no question in a modal dialog, where each outcome goes through `answer`: the danger
 * button gives true, while Cancel and closing the dialog both give false. Cancel has the focus at
 * first, so that Enter pressed too early replaces nothing.
 */
import type { ReactNode } from 'react';
import { Button, ModalDialog } from '../../kit/kit.ts';

export interface ReplacementDialogProps {
  title: string;
  /** What the button says that agrees. */
  action?: string;
  answer: (isAgreed: boolean) => void;
  children: ReactNode;
}

/** Asks before an install takes the place of something else. */
export function ReplacementDialog({ title, action = 'Replace', answer, children }: ReplacementDialogProps) {
  return (
    <ModalDialog
      title={title}
      width={480}
      onClose={() => answer(false)}
      footer={
        <>
          <Button variant="tertiary" size="small" autoFocus onClick={() => answer(false)}>
            Cancel
          </Button>
          <Button variant="danger" size="small" onClick={() => answer(true)}>
            {action}
          </Button>
        </>
      }
    >
      {children}
    </ModalDialog>
  );
}
