import './pagination-item.css';
import type { ComponentProps, MouseEventHandler, Ref } from 'react';
import { memberClass } from '../foundation/class-names.ts';
import { linkAttributes } from '../foundation/link.ts';

export interface PaginationItemProps extends Omit<ComponentProps<'button'>, 'ref' | 'onClick'> {
  href?: string;
  current?: boolean;
  /** The gap between page numbers: shown, and nothing more. */
  ellipsis?: boolean;
  size?: 'small' | 'medium' | 'large';
  inverted?: boolean;
  onClick?: MouseEventHandler<HTMLElement>;
  ref?: Ref<HTMLButtonElement | HTMLAnchorElement>;
}

export function PaginationItem({
  href,
  current = false,
  disabled = false,
  ellipsis = false,
  size = 'medium',
  inverted = false,
  type = 'button',
  tabIndex,
  onClick,
  className,
  children,
  ref,
  ...rest
}: PaginationItemProps) {
  const modifiers = [
    size,
    current && 'current',
    disabled && 'disabled',
    ellipsis && 'ellipsis',
    inverted && 'inverted',
  ];
  const classes = memberClass('pagination-item', modifiers, className);
  if (ellipsis) {
    return (
      <span className={classes} aria-hidden="true">
        {children}
      </span>
    );
  }
  const shared = { className: classes, 'aria-current': current ? ('page' as const) : undefined };
  if (href !== undefined) {
    return (
      <a
        {...(rest as ComponentProps<'a'>)}
        {...shared}
        {...linkAttributes({ href, disabled, tabIndex, onClick })}
        ref={ref as Ref<HTMLAnchorElement>}
      >
        {children}
      </a>
    );
  }
  return (
    <button
      {...rest}
      {...shared}
      type={type}
      disabled={disabled}
      tabIndex={tabIndex}
      onClick={onClick}
      ref={ref as Ref<HTMLButtonElement>}
    >
      {children}
    </button>
  );
}
PaginationItem.displayName = 'PaginationItem';
