/*
 * Draws one step of a trail, with an optional decorative icon before the label. The same content
 * goes either into a plain span, for the current page, or into a LinkOrButton that gets the
 * address and the click handler.
 */
import './breadcrumb-item.css';
import type { ComponentProps, MouseEventHandler, ReactNode, Ref } from 'react';
import { memberClass } from '../foundation/class-names.ts';
import { LinkOrButton, type LinkOrButtonProps } from '../foundation/link-or-button.tsx';

export interface BreadcrumbEntry {
  label: ReactNode;
  href?: string;
  onClick?: MouseEventHandler<HTMLElement>;
}

export interface BreadcrumbItemProps extends Omit<LinkOrButtonProps, 'ref'> {
  /** The page that one is on: text, not a link. */
  current?: boolean;
  icon?: ReactNode;
  ref?: Ref<HTMLElement>;
}

/**
 * href, type and onClick are taken out of the rest so that the span of a current item does not
 * receive them.
 */
export function BreadcrumbItem({
  href,
  current = false,
  icon,
  type,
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
  // A current item ignores its href and onClick even when they are given; aria-current tells
  // assistive technology where the reader is.
  if (current) {
    return (
      <span {...(rest as ComponentProps<'span'>)} className={classes} aria-current="page" ref={ref}>
        {content}
      </span>
    );
  }
  return (
    <LinkOrButton
      {...rest}
      href={href}
      type={type}
      className={classes}
      onClick={onClick}
      ref={ref as LinkOrButtonProps['ref']}
    >
      {content}
    </LinkOrButton>
  );
}
BreadcrumbItem.displayName = 'BreadcrumbItem';
