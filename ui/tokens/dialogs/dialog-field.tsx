import './dialog-field.css';
import { type ReactNode, useId } from 'react';
import { Label } from '../../kit/kit.ts';

interface DialogFieldProps {
  label: string;
  hint?: ReactNode;
  /** The hint tells what is wrong with the value. */
  isWrong?: boolean;
  /** Gets the attributes that tie the control to its label and hint. */
  children: (control: { id: string; 'aria-describedby': string | undefined }) => ReactNode;
}

export function DialogField({ label, hint, isWrong = false, children }: DialogFieldProps) {
  const id = useId();
  return (
    <div className="dialog-field">
      <Label htmlFor={id} size="small">
        {label}
      </Label>
      {children({ id, 'aria-describedby': hint ? `${id}-hint` : undefined })}
      {hint && (
        <p
          id={`${id}-hint`}
          className={`dialog-field__hint${isWrong ? ' dialog-field__hint--wrong' : ''}`}
          role={isWrong ? 'alert' : undefined}
        >
          {hint}
        </p>
      )}
    </div>
  );
}
