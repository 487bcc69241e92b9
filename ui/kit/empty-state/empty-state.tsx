/*
 * Draws a placeholder: a heading with optional icon, text and actions, which can be announced by
 * screen readers. The announcing attributes come after the caller's own props, so they win while
 * announce is on; when it is off, the caller's role and aria-live stand.
 */
import './empty-state.css';
import type { ComponentProps, ReactNode } from 'react';
import { memberClass } from '../foundation/class-names.ts';
import { Heading, type HeadingProps } from '../heading/heading.tsx';
import { Icon, type IconComponent } from '../icon/icon.tsx';

/**
 * The native title is a string for a tooltip; here it is the heading and may be any node.
 */
export interface EmptyStateProps extends Omit<ComponentProps<'div'>, 'title' | 'children'> {
  title: ReactNode;
  /**
   * Left out for null and undefined only: an empty string still draws its box.
   */
  description?: ReactNode;
  icon?: IconComponent;
  actions?: ReactNode;
  size?: 'small' | 'medium' | 'large';
  align?: 'center' | 'start';
  headingLevel?: HeadingProps['level'];
  /** On where the state appears in answer to something the user did. */
  announce?: boolean;
}

export function EmptyState({
  title,
  description,
  icon,
  actions,
  size = 'medium',
  align = 'center',
  headingLevel = 'h2',
  announce = false,
  role,
  className,
  ...rest
}: EmptyStateProps) {
  // When announce is off this is false, and spreading false adds no attributes.
  const live = announce && ({ 'aria-live': 'polite', 'aria-atomic': true } as const);
  return (
    <div
      {...rest}
      {...live}
      role={announce ? 'status' : role}
      className={memberClass('empty-state', [size, `align-${align}`], className)}
    >
      {icon && (
        <div className="empty-state__visual" aria-hidden="true">
          <Icon icon={icon} tone="primary" size={size === 'small' ? 'medium' : 'large'} />
        </div>
      )}
      <div className="empty-state__content">
        <Heading className="empty-state__title" level={headingLevel} size="subsection" align={align}>
          {title}
        </Heading>
        {description != null && <div className="empty-state__description">{description}</div>}
      </div>
      {actions != null && <div className="empty-state__actions">{actions}</div>}
    </div>
  );
}
EmptyState.displayName = 'EmptyState';
