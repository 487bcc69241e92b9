import { forwardRef, type HTMLAttributes } from 'react';
import './Badge.css';

export interface BadgeProps extends HTMLAttributes<HTMLSpanElement> {
  variant?: 'default' | 'primary' | 'success' | 'warning' | 'error' | 'info';
  appearance?: 'solid' | 'outline';
  size?: 'sm' | 'md' | 'lg';
  /** Pill corners. */
  rounded?: boolean;
  /** A small dot without text. */
  dot?: boolean;
  /** Shown in place of the children. */
  count?: number;
  /** The largest count that is shown; above it stands this number and "+". */
  max?: number;
  /** Hides the badge and keeps its space. */
  invisible?: boolean;
  /** The whole of it for screen readers, such as "3 unread messages". */
  srText?: string;
}

export const Badge = forwardRef<HTMLSpanElement, BadgeProps>(
  (
    {
      variant = 'default',
      appearance = 'solid',
      size = 'md',
      rounded = false,
      dot = false,
      count,
      max,
      invisible = false,
      srText,
      className,
      children,
      'aria-label': ariaLabel,
      ...rest
    },
    ref,
  ) => {
    const classes = [
      'badge',
      `badge--${variant}`,
      `badge--${appearance}`,
      `badge--${size}`,
      rounded && 'badge--rounded',
      dot && 'badge--dot',
      invisible && 'badge--invisible',
      className,
    ];
    const label = [srText, ariaLabel].filter(Boolean).join(', ') || undefined;
    const number = max !== undefined && count !== undefined && count > max ? `${max}+` : count;
    return (
      <span
        // A dot has no text that it could be named by.
        role={dot && label ? 'img' : undefined}
        {...rest}
        ref={ref}
        className={classes.filter(Boolean).join(' ')}
        aria-label={label}
        aria-hidden={invisible ? 'true' : rest['aria-hidden']}
      >
        {!dot && (number ?? children)}
        {srText && <span className="badge__sr-only">{srText}</span>}
      </span>
    );
  },
);

Badge.displayName = 'Badge';
