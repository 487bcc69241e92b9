/*
 * Renders a span that holds an optional icon and then the label, with variant, size and inversion
 * turned into class modifiers by memberClass. The icon is hidden from assistive technology, so the
 * children have to carry the whole meaning.
 */
import './badge.css';
import type { ComponentProps, ReactNode } from 'react';
import { memberClass } from '../foundation/class-names.ts';

export type BadgeVariant = 'neutral' | 'info' | 'success' | 'warning' | 'error';

export interface BadgeProps extends ComponentProps<'span'> {
  variant?: BadgeVariant;
  size?: 'xx-small' | 'extra-small' | 'small' | 'medium' | 'large' | 'extra-large';
  inverted?: boolean;
  leadingIcon?: ReactNode;
}

export function Badge({
  variant = 'neutral',
  size = 'medium',
  inverted = false,
  leadingIcon,
  className,
  children,
  ...rest
}: BadgeProps) {
  // Without inversion the list holds false in place of a modifier name.
  return (
    <span {...rest} className={memberClass('badge', [variant, size, inverted && 'inverted'], className)}>
      {leadingIcon && (
        <span className="badge__icon" aria-hidden="true">
          {leadingIcon}
        </span>
      )}
      <span className="badge__label">{children}</span>
    </span>
  );
}
Badge.displayName = 'Badge';
