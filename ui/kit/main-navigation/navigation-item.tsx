import './navigation-item.css';
import { ChevronDown } from 'lucide-react';
import type { ComponentProps, MouseEventHandler, Ref } from 'react';
import { memberClass } from '../foundation/class-names.ts';
import { Icon } from '../icon/icon.tsx';

export interface NavigationItemProps extends Omit<ComponentProps<'button'>, 'ref' | 'onClick'> {
  /** Without an address the item is a button that opens the panel named by `controls`. */
  href?: string | undefined;
  active?: boolean | undefined;
  expanded?: boolean;
  controls?: string;
  onClick?: MouseEventHandler<HTMLElement>;
  ref?: Ref<HTMLButtonElement | HTMLAnchorElement>;
}

export function NavigationItem({
  href,
  active = false,
  expanded = false,
  controls,
  type = 'button',
  className,
  children,
  ref,
  ...rest
}: NavigationItemProps) {
  const classes = memberClass('navigation-item', [active && 'active', expanded && 'expanded'], className);
  const label = <span className="navigation-item__label">{children}</span>;
  if (href !== undefined) {
    return (
      <a
        {...(rest as ComponentProps<'a'>)}
        href={href}
        className={classes}
        aria-current={active ? 'page' : undefined}
        ref={ref as Ref<HTMLAnchorElement>}
      >
        {label}
      </a>
    );
  }
  return (
    <button
      {...rest}
      type={type}
      className={classes}
      aria-expanded={expanded}
      aria-controls={controls}
      ref={ref as Ref<HTMLButtonElement>}
    >
      {label}
      <Icon icon={ChevronDown} size="small" className="navigation-item__indicator" />
    </button>
  );
}
NavigationItem.displayName = 'NavigationItem';
