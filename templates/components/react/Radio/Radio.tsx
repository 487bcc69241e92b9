/*
 * Renders a native radio input in a clickable label row, beside a decorative indicator. It holds
 * no state: name, value, checked and handlers pass through to the input, and the browser keeps one
 * choice per name.
 */
import { forwardRef, type InputHTMLAttributes, useId } from 'react';
import './Radio.css';

/**
 * The type is left out because it is fixed, while value and name, optional in HTML, become
 * required.
 */
export interface RadioProps extends Omit<InputHTMLAttributes<HTMLInputElement>, 'type' | 'children'> {
  value: string;
  /** Shared by the radios of a group. */
  name: string;
  label?: string | undefined;
  error?: string | undefined;
}

/** `className` goes to the whole row, everything else to the input. */
export const Radio = forwardRef<HTMLInputElement, RadioProps>(
  ({ label, error, disabled = false, id, className, 'aria-describedby': describedBy, ...rest }, ref) => {
    const generatedId = useId();
    // The other ids derive from this one: "plan-free" gives "plan-free-label" and
    // "plan-free-error".
    const inputId = id ?? generatedId;
    const labelId = `${inputId}-label`;
    const errorId = `${inputId}-error`;
    const classes = ['radio', disabled && 'radio--disabled', error && 'radio--error', className];
    // The label reference stands before the spread, so a caller can override it; what follows the
    // spread can't be replaced. With an error and a caller's "hint", the description is
    // "plan-free-error hint"; with neither, the attribute is omitted.
    return (
      <label htmlFor={inputId} className={classes.filter(Boolean).join(' ')}>
        <span className="radio__control">
          <input
            // The row around it holds the error as well, which is read as the description.
            aria-labelledby={label && error && !rest['aria-label'] ? labelId : undefined}
            {...rest}
            ref={ref}
            id={inputId}
            className="radio__input"
            type="radio"
            disabled={disabled}
            aria-invalid={error ? 'true' : rest['aria-invalid']}
            aria-describedby={[error && errorId, describedBy].filter(Boolean).join(' ') || undefined}
          />
          <span className="radio__indicator" aria-hidden="true" />
        </span>
        {label && (
          <span id={labelId} className="radio__label">
            {label}
          </span>
        )}
        {error && (
          <span id={errorId} className="radio__error">
            {error}
          </span>
        )}
      </label>
    );
  },
);

Radio.displayName = 'Radio';
