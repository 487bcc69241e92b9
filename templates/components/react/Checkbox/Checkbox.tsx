import { forwardRef, type InputHTMLAttributes, useEffect, useId, useImperativeHandle, useRef } from 'react';
import './Checkbox.css';

export interface CheckboxProps extends Omit<InputHTMLAttributes<HTMLInputElement>, 'type' | 'children'> {
  /** Neither on nor off, such as for a group of which a part is ticked. */
  indeterminate?: boolean | undefined;
  label?: string | undefined;
  error?: string | undefined;
}

/** `className` goes to the whole row, everything else to the input. */
export const Checkbox = forwardRef<HTMLInputElement, CheckboxProps>(
  (
    { indeterminate = false, label, error, disabled = false, id, className, 'aria-describedby': describedBy, ...rest },
    ref,
  ) => {
    const input = useRef<HTMLInputElement>(null);
    useImperativeHandle(ref, () => input.current as HTMLInputElement, []);
    // HTML has no attribute for it, and a click ends it even if the owner keeps it.
    useEffect(() => {
      if (input.current) input.current.indeterminate = indeterminate;
    });

    const generatedId = useId();
    const inputId = id ?? generatedId;
    const labelId = `${inputId}-label`;
    const errorId = `${inputId}-error`;
    const classes = ['checkbox', disabled && 'checkbox--disabled', error && 'checkbox--error', className];
    return (
      <label htmlFor={inputId} className={classes.filter(Boolean).join(' ')}>
        <span className="checkbox__control">
          <input
            // The row around it holds the error as well, which is read as the description.
            aria-labelledby={label && error && !rest['aria-label'] ? labelId : undefined}
            {...rest}
            ref={input}
            id={inputId}
            className="checkbox__input"
            type="checkbox"
            disabled={disabled}
            aria-invalid={error ? 'true' : rest['aria-invalid']}
            aria-describedby={[error && errorId, describedBy].filter(Boolean).join(' ') || undefined}
          />
          <span className="checkbox__indicator" aria-hidden="true">
            <svg className="checkbox__icon checkbox__icon--check" viewBox="0 0 12 10" {...stroke}>
              <path d="M1.5 5.5l3 3 6-7" />
            </svg>
            <svg className="checkbox__icon checkbox__icon--dash" viewBox="0 0 12 10" {...stroke}>
              <path d="M2 5h8" />
            </svg>
          </span>
        </span>
        {label && (
          <span id={labelId} className="checkbox__label">
            {label}
          </span>
        )}
        {error && (
          <span id={errorId} className="checkbox__error">
            {error}
          </span>
        )}
      </label>
    );
  },
);

Checkbox.displayName = 'Checkbox';

const stroke = {
  fill: 'none',
  stroke: 'currentColor',
  strokeWidth: 2,
  strokeLinecap: 'round',
  strokeLinejoin: 'round',
} as const;
