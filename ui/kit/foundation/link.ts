import type { MouseEvent, MouseEventHandler } from 'react';

interface LinkState {
  href: string | undefined;
  disabled: boolean;
  tabIndex?: number | undefined;
  onClick?: MouseEventHandler<HTMLAnchorElement> | undefined;
}

/** The attributes of a member drawn as a link. Links have no `disabled`, so a disabled one goes nowhere and can't be reached. */
export function linkAttributes({ href, disabled, tabIndex, onClick }: LinkState) {
  if (!disabled) return { href, tabIndex, onClick };
  return { href: undefined, 'aria-disabled': true as const, tabIndex: -1, onClick: swallow };
}

function swallow(event: MouseEvent) {
  event.preventDefault();
  event.stopPropagation();
}
