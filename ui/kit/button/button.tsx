/*
 * Dresses a LinkOrButton with class modifiers, a label and optional icons, and leaves the choice
 * of element and the handling of presses to it. Loading is passed down as disabled, so a waiting
 * button is blocked in the same way as a disabled one, with aria-busy on top.
 */
import './button.css';
import type { ReactNode } from 'react';
import { memberClass } from '../foundation/class-names.ts';
import { LinkOrButton, type LinkOrButtonProps } from '../foundation/link-or-button.tsx';

export interface ButtonProps extends LinkOrButtonProps {
  variant?: 'primary' | 'secondary' | 'tertiary' | 'ghost' | 'danger';
  size?: 'small' | 'medium' | 'large';
  inverted?: boolean;
  fullWidth?: boolean;
  leadingIcon?: ReactNode;
  trailingIcon?: ReactNode;
  loading?: boolean;
}

export function Button({
  variant = 'primary',
  size = 'medium',
  inverted = false,
  fullWidth = false,
  loading = false,
  disabled = false,
  leadingIcon,
  trailingIcon,
  className,
  children,
  ...rest
}: ButtonProps) {
  // While loading, the spinner takes the leading place whether or not there was an icon, and the
  // trailing icon is left out; the label stays.
  return (
    <LinkOrButton
      {...rest}
      className={memberClass(
        'button',
        [variant, size, inverted && 'inverted', fullWidth && 'full-width', loading && 'loading'],
        className,
      )}
      disabled={disabled || loading}
      aria-busy={loading || undefined}
    >
      {loading ? <span className="button__spinner" aria-hidden="true" /> : <ButtonIcon>{leadingIcon}</ButtonIcon>}
      <span className="button__label">{children}</span>
      {!loading && <ButtonIcon>{trailingIcon}</ButtonIcon>}
    </LinkOrButton>
  );
}
Button.displayName = 'Button';

function ButtonIcon({ children }: { children: ReactNode }) {
  // Without an icon there is no empty wrapper beside the label.
  if (!children) return null;
  return (
    <span className="button__icon" aria-hidden="true">
      {children}
    </span>
  );
}
