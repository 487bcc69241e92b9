import {
  type ComponentProps,
  type MouseEvent,
  type MouseEventHandler,
  type Ref,
  useLayoutEffect,
  useState,
} from 'react';
import { useSharedRef } from './refs.ts';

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
    const button = { ...rest, type, disabled, tabIndex, onClick, ref: ref as Ref<HTMLButtonElement> };
    return <SteadyButton {...button} />;
  }
  // Links have no `disabled`: a disabled one goes nowhere and can't be reached.
  const state = disabled
    ? { 'aria-disabled': true as const, tabIndex: -1, onClick: swallow }
    : { href, tabIndex, onClick };
  return <a {...(rest as ComponentProps<'a'>)} {...state} ref={ref as Ref<HTMLAnchorElement>} />;
}

/**
 * A browser takes the focus from a button that is disabled, and whoever pressed it by keyboard stands nowhere. So the one that
 * had it then only says that it is disabled, until it can be pressed again: a dialog may open meanwhile, and gives it the
 * focus back.
 */
function SteadyButton({ disabled, onClick, ref, ...rest }: ComponentProps<'button'>) {
  const [isHeld, setIsHeld] = useState(false);
  const [button, setButton] = useSharedRef(ref);
  // The browser acts only when it draws. No event tells of a focus that is given while React changes the page.
  useLayoutEffect(() => {
    setIsHeld((before) => Boolean(disabled) && (before || document.activeElement === button.current));
  }, [disabled, button]);
  const state = disabled && isHeld ? { 'aria-disabled': true, onClick: swallow } : { disabled, onClick };
  return <button {...rest} {...state} ref={setButton} />;
}

function swallow(event: MouseEvent) {
  event.preventDefault();
  event.stopPropagation();
}
