/*
 * Draws one entry of a pagination: a link or button, or a hidden span for the gap between numbers.
 * Both forms share the class names, which are put together first.
 */
import './pagination-item.css';
import { memberClass } from '../foundation/class-names.ts';
import { LinkOrButton, type LinkOrButtonProps } from '../foundation/link-or-button.tsx';

export interface PaginationItemProps extends LinkOrButtonProps {
  current?: boolean;
  /** The gap between page numbers: shown, and nothing more. */
  ellipsis?: boolean;
  size?: 'small' | 'medium' | 'large';
  inverted?: boolean;
}

export function PaginationItem({
  current = false,
  disabled = false,
  ellipsis = false,
  size = 'medium',
  inverted = false,
  className,
  children,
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
  // A gap leaves here, so the `rest` props, address and handlers included, never reach the page.
  // `current` and `disabled` then change nothing but its classes.
  if (ellipsis) {
    return (
      <span className={classes} aria-hidden="true">
        {children}
      </span>
    );
  }
  return (
    <LinkOrButton {...rest} className={classes} disabled={disabled} aria-current={current ? 'page' : undefined}>
      {children}
    </LinkOrButton>
  );
}
PaginationItem.displayName = 'PaginationItem';
