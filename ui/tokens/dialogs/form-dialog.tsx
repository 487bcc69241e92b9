/*
 * Wraps fields in a dialog with a cancel and a submit button. It does not close itself after a
 * submit: `onSubmit` has to see to that.
 */
import { type FormEvent, type ReactNode, useId } from 'react';
import { Button, type ButtonProps, ModalDialog } from '../../kit/kit.ts';

interface FormDialogProps extends Pick<ButtonProps, 'variant'> {
  title: string;
  /** What the button says that submits. */
  action: string;
  canSubmit: boolean;
  onSubmit: () => void;
  onClose: () => void;
  /** The fields. Enter in one of them submits too. */
  children: ReactNode;
}

export function FormDialog({ title, action, variant, canSubmit, onSubmit, onClose, children }: FormDialogProps) {
  // The submit button stands in the footer, outside the form element. This id ties the two
  // together through the button's `form` attribute.
  const form = useId();
  const submit = (event: FormEvent) => {
    // Without this the browser would send the form and load the page anew.
    event.preventDefault();
    if (canSubmit) onSubmit();
  };
  return (
    <ModalDialog
      title={title}
      width={480}
      onClose={onClose}
      footer={
        <>
          <Button variant="tertiary" size="small" onClick={onClose}>
            Cancel
          </Button>
          <Button type="submit" form={form} variant={variant} size="small" disabled={!canSubmit}>
            {action}
          </Button>
        </>
      }
    >
      <form id={form} className="token-dialog" onSubmit={submit}>
        {children}
      </form>
    </ModalDialog>
  );
}
