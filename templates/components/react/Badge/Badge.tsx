import { forwardRef, type HTMLAttributes } from 'react';
import './Badge.css';

export interface BadgeProps extends HTMLAttributes<HTMLSpanElement> {
  variant?: 'default' | 'primary' | 'success' | 'warning' | 'error' | 'info' | undefined;
  appearance?: 'solid' | 'outline' | undefined;
  size?: 'sm' | 'md' | 'lg' | undefined;
  /** Pill corners. */
  rounded?: boolean | undefined;
  /** A small dot without text. */
  dot?: boolean | undefined;
  /** Shown in place of the children. */
  count?: number | undefined;
  /** The largest count that is shown; above it stands this number and "+". */
  max?: number | undefined;
  /** Hides the badge and keeps its space. */
  invisible?: boolean | undefined;
  /** The whole of it for screen readers, such as "3 unread messages". */
  srText?: string | undefined;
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
    const content = number ?? children;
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
        {!dot &&
          (srText ? (
            <span className="badge__content" aria-hidden="true">
              {content}
            </span>
          ) : (
            content
          ))}
        {srText && <span className="badge__sr-only">{srText}</span>}
      </span>
    );
  },
);

Badge.displayName = 'Badge';
