/*
 * Renders a label element with its text in a span of its own, so that the "(optional)" mark can
 * follow as a separate part; htmlFor and other attributes pass through to the element.
 */
import './label.css';
import type { ComponentProps } from 'react';
import { memberClass } from '../foundation/class-names.ts';

export interface LabelProps extends ComponentProps<'label'> {
  size?: 'small' | 'medium' | 'large';
  inverted?: boolean;
  /**
   * Adds the visible mark only; the control itself isn't told.
   */
  optional?: boolean;
}

export function Label({
  size = 'medium',
  inverted = false,
  optional = false,
  className,
  children,
  ...rest
}: LabelProps) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the caller names the control, or puts it among the children.
    <label {...rest} className={memberClass('label', [size, inverted && 'inverted'], className)}>
      <span className="label__content">{children}</span>
      {optional && <span className="label__optional">(optional)</span>}
    </label>
  );
}
Label.displayName = 'Label';
