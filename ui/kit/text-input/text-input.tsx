/*
 * Renders a native input whose classes tell its size, inversion, validity and read-only state, and
 * hands it the other props.
 */
import './text-input.css';
import type { ComponentProps } from 'react';
import { memberClass } from '../foundation/class-names.ts';
import { isInvalid } from '../foundation/invalid.ts';

export interface TextInputProps extends Omit<ComponentProps<'input'>, 'size'> {
  size?: 'small' | 'medium' | 'large';
  inverted?: boolean;
  invalid?: boolean;
}

export function TextInput({
  size = 'medium',
  inverted = false,
  invalid,
  readOnly = false,
  className,
  ...rest
}: TextInputProps) {
  // The caller's `aria-invalid` is part of the decision, so class and attribute agree; `undefined`
  // leaves the attribute out.
  const wrong = isInvalid(invalid, rest['aria-invalid']);
  return (
    <input
      {...rest}
      className={memberClass(
        'text-input',
        [size, inverted && 'inverted', wrong && 'invalid', readOnly && 'read-only'],
        className,
      )}
      readOnly={readOnly}
      aria-invalid={wrong || undefined}
    />
  );
}
TextInput.displayName = 'TextInput';
