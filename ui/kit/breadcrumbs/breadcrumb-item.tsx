import './breadcrumb-item.css';
import type { ComponentProps, MouseEventHandler, ReactNode, Ref } from 'react';
import { memberClass } from '../foundation/class-names.ts';

export interface BreadcrumbEntry {
  label: ReactNode;
  href?: string;
  onClick?: MouseEventHandler<HTMLElement>;
}

export interface BreadcrumbItemProps extends Omit<ComponentProps<'button'>, 'ref' | 'onClick'> {
  href?: string;
  /** The page that one is on: text, not a link. */
  current?: boolean;
  icon?: ReactNode;
  onClick?: MouseEventHandler<HTMLElement>;
  ref?: Ref<HTMLElement>;
}

export function BreadcrumbItem({
  href,
  current = false,
  icon,
  type = 'button',
  onClick,
  className,
  children,
  ref,
  ...rest
}: BreadcrumbItemProps) {
  const classes = memberClass('breadcrumb-item', [current && 'current'], className);
  const content = (
    <>
      {icon && (
        <span className="breadcrumb-item__icon" aria-hidden="true">
          {icon}
        </span>
      )}
      <span className="breadcrumb-item__label">{children}</span>
    </>
  );
  if (current) {
    return (
      <span {...(rest as ComponentProps<'span'>)} className={classes} aria-current="page" ref={ref}>
        {content}
      </span>
    );
  }
  if (href !== undefined) {
    return (
      <a
        {...(rest as ComponentProps<'a'>)}
        className={classes}
        href={href}
        onClick={onClick}
        ref={ref as Ref<HTMLAnchorElement>}
      >
        {content}
      </a>
    );
  }
  return (
    <button {...rest} className={classes} type={type} onClick={onClick} ref={ref as Ref<HTMLButtonElement>}>
      {content}
    </button>
  );
}
BreadcrumbItem.displayName = 'BreadcrumbItem';
