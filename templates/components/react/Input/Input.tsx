import { forwardRef, type InputHTMLAttributes, type MouseEvent, type ReactNode, useId } from 'react';
import './Input.css';

export interface InputProps extends Omit<InputHTMLAttributes<HTMLInputElement>, 'prefix' | 'children'> {
  type?: 'text' | 'email' | 'password' | 'tel' | 'url' | 'search' | 'number' | undefined;
  label?: string | undefined;
  /** Takes the place of the helper text. */
  error?: string | undefined;
  helperText?: string | undefined;
  /** Before the text, inside the frame. */
  prefix?: ReactNode;
  /** After the text, inside the frame. */
  suffix?: ReactNode;
}

/** `className` goes to the frame around label, field and message, everything else to the input. */
export const Input = forwardRef<HTMLInputElement, InputProps>(
  (
    {
      type = 'text',
      label,
      error,
      helperText,
      prefix,
      suffix,
      disabled = false,
      readOnly = false,
      id,
      className,
      'aria-describedby': describedBy,
      ...rest
    },
    ref,
  ) => {
    const generatedId = useId();
    const inputId = id ?? generatedId;
    const messageId = `${inputId}-message`;
    const message = error || helperText;
    const classes = [
      'input',
      error && 'input--error',
      disabled && 'input--disabled',
      readOnly && 'input--readonly',
      className,
    ];
    return (
      <div className={classes.filter(Boolean).join(' ')}>
        {label && (
          <label className="input__label" htmlFor={inputId}>
            {label}
          </label>
        )}
        <div className="input__wrapper" onMouseDown={focusField}>
          {prefix && <span className="input__prefix">{prefix}</span>}
          <input
            {...rest}
            ref={ref}
            id={inputId}
            className="input__field"
            type={type}
            disabled={disabled}
            readOnly={readOnly}
            aria-invalid={error ? 'true' : rest['aria-invalid']}
            aria-describedby={[message && messageId, describedBy].filter(Boolean).join(' ') || undefined}
          />
          {suffix && <span className="input__suffix">{suffix}</span>}
        </div>
        {message && (
          <span id={messageId} className={`input__message input__message--${error ? 'error' : 'helper'}`}>
            {message}
          </span>
        )}
      </div>
    );
  },
);

Input.displayName = 'Input';

/** To the eye, the whole frame is the field, apart from the controls that stand in it. */
function focusField(event: MouseEvent<HTMLDivElement>) {
  if (event.defaultPrevented || (event.target as Element).closest('input, button, a')) return;
  event.preventDefault();
  event.currentTarget.querySelector('input')?.focus();
}
