/*
 * Renders a native checkbox with the role of a switch, in a `Label` that also holds the drawn
 * track and the text.
 */
import './toggle.css';
import type { ComponentProps } from 'react';
import { memberClass } from '../foundation/class-names.ts';
import { Label } from '../label/label.tsx';

export interface ToggleProps extends Omit<ComponentProps<'input'>, 'size' | 'type' | 'role'> {
  size?: 'small' | 'medium' | 'large';
  inverted?: boolean;
}

export function Toggle({
  size = 'medium',
  inverted = false,
  disabled = false,
  className,
  children,
  ...rest
}: ToggleProps) {
  // `className` goes to the label, while `checked`, `onChange`, `ref` and the other remaining
  // props reach the input. Its `type` and `role` stand after the spread, so those props can't
  // replace them.
  return (
    <Label
      size={size}
      inverted={inverted}
      className={memberClass('toggle', [size, inverted && 'inverted', disabled && 'disabled'], className)}
    >
      {/* biome-ignore lint/a11y/useAriaPropsForRole: a native checkbox tells by itself whether it is on. */}
      <input {...rest} type="checkbox" role="switch" className="toggle__input" disabled={disabled} />
      <span className="toggle__track" aria-hidden="true">
        <span className="toggle__thumb" />
      </span>
      <span className="toggle__label">{children}</span>
    </Label>
  );
}
Toggle.displayName = 'Toggle';
