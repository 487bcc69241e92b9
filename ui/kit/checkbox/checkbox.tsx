/*
 * Wraps a native checkbox in a Label, so a click on the drawn box or the caption reaches the
 * input, which takes the remaining props. The mixed state belongs to the owner: it is written to
 * the element after a render that changes it and again on each change event.
 */
import './checkbox.css';
import { Check } from 'lucide-react';
import { type ComponentProps, useEffect } from 'react';
import { memberClass } from '../foundation/class-names.ts';
import { isInvalid } from '../foundation/invalid.ts';
import { useSharedRef } from '../foundation/refs.ts';
import { Icon } from '../icon/icon.tsx';
import { Label } from '../label/label.tsx';

export interface CheckboxProps extends Omit<ComponentProps<'input'>, 'size' | 'type'> {
  size?: 'small' | 'medium' | 'large';
  inverted?: boolean;
  indeterminate?: boolean;
  invalid?: boolean;
}

export function Checkbox({
  size = 'medium',
  inverted = false,
  indeterminate = false,
  invalid,
  disabled = false,
  onChange,
  className,
  children,
  ref,
  ...rest
}: CheckboxProps) {
  // The result is set after the spread of rest, so it replaces the caller's own aria-invalid.
  const wrong = isInvalid(invalid, rest['aria-invalid']);
  const [input, attachInput] = useSharedRef(ref);
  // The mixed state exists only as a property of the element, not as an HTML attribute, so it
  // can't be set in the markup.
  useEffect(() => {
    if (input.current) input.current.indeterminate = indeterminate;
  }, [input, indeterminate]);
  return (
    <Label
      size={size}
      inverted={inverted}
      className={memberClass(
        'checkbox',
        [size, inverted && 'inverted', wrong && 'invalid', disabled && 'disabled'],
        className,
      )}
    >
      <input
        {...rest}
        ref={attachInput}
        type="checkbox"
        className="checkbox__input"
        disabled={disabled}
        aria-invalid={wrong || undefined}
        aria-checked={indeterminate ? 'mixed' : undefined}
        onChange={(event) => {
          // The browser takes a click as the end of the mixed state; here its owner decides.
          event.currentTarget.indeterminate = indeterminate;
          // Runs after the reset, so the caller reads the mixed state it asked for.
          onChange?.(event);
        }}
      />
      <span className="checkbox__control" aria-hidden="true">
        <Icon icon={Check} size={size} strokeWidth={3} className="checkbox__indicator" />
      </span>
      <span className="checkbox__label">{children}</span>
    </Label>
  );
}
Checkbox.displayName = 'Checkbox';
