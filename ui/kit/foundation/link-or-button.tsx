import type { ComponentProps, MouseEvent, MouseEventHandler, Ref } from 'react';

export interface LinkOrButtonProps extends Omit<ComponentProps<'button'>, 'ref' | 'onClick'> {
  /** Makes it a link. */
  href?: string | undefined;
  target?: string;
  rel?: string;
  onClick?: MouseEventHandler<HTMLElement> | undefined;
  ref?: Ref<HTMLButtonElement | HTMLAnchorElement> | undefined;
}

/** The main element of members that lead somewhere when they have an address, and do something when they have none. */
export function LinkOrButton({
  href,
  type = 'button',
  disabled = false,
  tabIndex,
  onClick,
  ref,
  ...rest
}: LinkOrButtonProps) {
  if (href === undefined) {
    return (
      <button
        {...rest}
        type={type}
        disabled={disabled}
        tabIndex={tabIndex}
        onClick={onClick}
        ref={ref as Ref<HTMLButtonElement>}
      />
    );
  }
  // Links have no `disabled`: a disabled one goes nowhere and can't be reached.
  const state = disabled
    ? { 'aria-disabled': true as const, tabIndex: -1, onClick: swallow }
    : { href, tabIndex, onClick };
  return <a {...(rest as ComponentProps<'a'>)} {...state} ref={ref as Ref<HTMLAnchorElement>} />;
}

function swallow(event: MouseEvent) {
  event.preventDefault();
  event.stopPropagation();
}
