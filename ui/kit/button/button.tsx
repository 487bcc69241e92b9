import './button.css';
import type { ComponentProps, MouseEventHandler, ReactNode, Ref } from 'react';
import { memberClass } from '../foundation/class-names.ts';
import { linkAttributes } from '../foundation/link.ts';

export interface ButtonProps extends Omit<ComponentProps<'button'>, 'ref' | 'onClick'> {
  variant?: 'primary' | 'secondary' | 'tertiary' | 'ghost' | 'danger';
  size?: 'small' | 'medium' | 'large';
  inverted?: boolean;
  fullWidth?: boolean;
  /** Draws the button as a link. */
  href?: string;
  target?: string;
  rel?: string;
  leadingIcon?: ReactNode;
  trailingIcon?: ReactNode;
  loading?: boolean;
  onClick?: MouseEventHandler<HTMLElement>;
  ref?: Ref<HTMLButtonElement | HTMLAnchorElement>;
}

export function Button({
  variant = 'primary',
  size = 'medium',
  inverted = false,
  fullWidth = false,
  loading = false,
  disabled = false,
  type = 'button',
  href,
  leadingIcon,
  trailingIcon,
  tabIndex,
  onClick,
  className,
  children,
  ref,
  ...rest
}: ButtonProps) {
  const inert = disabled || loading;
  const shared = {
    className: memberClass(
      'button',
      [variant, size, inverted && 'inverted', fullWidth && 'full-width', loading && 'loading'],
      className,
    ),
    'aria-busy': loading || undefined,
  };
  const content = (
    <>
      {loading ? <span className="button__spinner" aria-hidden="true" /> : <ButtonIcon>{leadingIcon}</ButtonIcon>}
      <span className="button__label">{children}</span>
      {!loading && <ButtonIcon>{trailingIcon}</ButtonIcon>}
    </>
  );
  if (href !== undefined) {
    return (
      <a
        {...(rest as ComponentProps<'a'>)}
        {...shared}
        {...linkAttributes({ href, disabled: inert, tabIndex, onClick })}
        ref={ref as Ref<HTMLAnchorElement>}
      >
        {content}
      </a>
    );
  }
  return (
    <button
      {...rest}
      {...shared}
      type={type}
      disabled={inert}
      tabIndex={tabIndex}
      onClick={onClick}
      ref={ref as Ref<HTMLButtonElement>}
    >
      {content}
    </button>
  );
}
Button.displayName = 'Button';

function ButtonIcon({ children }: { children: ReactNode }) {
  if (!children) return null;
  return (
    <span className="button__icon" aria-hidden="true">
      {children}
    </span>
  );
}
