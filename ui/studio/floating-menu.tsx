import './floating-menu.css';
import {
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
} from 'react';
import { createPortal } from 'react-dom';
import { stepFocus } from './rails/rail-keys.ts';

/** Between the menu and the window's edges. */
const MARGIN = 8;

interface FloatingMenuProps {
  role: 'menu' | 'listbox';
  label: string;
  /** Where the menu's corner goes, in the window, if there is room. */
  at: { x: number; y: number };
  /** A press on it is its own business. */
  trigger?: RefObject<HTMLElement | null>;
  /** Who shows the menu takes it away and moves the focus on. */
  onDismiss: () => void;
  /** Buttons. The selected one has the focus first. */
  children: ReactNode;
}

/** Buttons in a column over everything else. */
export function FloatingMenu({ role, label, at, trigger, onDismiss, children }: FloatingMenuProps) {
  const menu = useRef<HTMLDivElement>(null);
  useDismissal(menu, trigger, onDismiss);
  useLayoutEffect(() => {
    const element = menu.current as HTMLElement;
    const { width, height } = element.getBoundingClientRect();
    element.style.left = `${Math.max(MARGIN, Math.min(at.x, window.innerWidth - width - MARGIN))}px`;
    element.style.top = `${Math.max(MARGIN, Math.min(at.y, window.innerHeight - height - MARGIN))}px`;
    const selected = element.querySelector<HTMLElement>('[aria-selected="true"]');
    (selected ?? element.querySelector<HTMLElement>('button:enabled'))?.focus();
  }, [at]);

  const onKeyDown = (event: KeyboardEvent) => {
    const buttons = menu.current?.querySelectorAll('button') ?? [];
    if (event.key === 'ArrowDown') stepFocus(buttons, 1);
    else if (event.key === 'ArrowUp') stepFocus(buttons, -1);
    else if (event.key === 'Escape' || event.key === 'Tab') onDismiss();
    else return;
    event.preventDefault();
  };

  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: it has the role that it is given
    <div
      ref={menu}
      className="floating-menu"
      {...{ role, 'aria-label': label }}
      data-surface="inverse"
      onKeyDown={onKeyDown}
      onContextMenu={(event) => event.preventDefault()}
    >
      {children}
    </div>,
    document.body,
  );
}
FloatingMenu.displayName = 'FloatingMenu';

function useDismissal(
  menu: RefObject<HTMLElement | null>,
  trigger: RefObject<HTMLElement | null> | undefined,
  onDismiss: () => void,
) {
  const dismiss = useEffectEvent(onDismiss);
  useEffect(() => {
    const onMouseDown = ({ target }: MouseEvent) => {
      if (![menu, trigger].some((one) => one?.current?.contains(target as Node))) dismiss();
    };
    const onWindow = () => dismiss();
    document.addEventListener('mousedown', onMouseDown, { capture: true });
    window.addEventListener('blur', onWindow);
    window.addEventListener('resize', onWindow);
    return () => {
      document.removeEventListener('mousedown', onMouseDown, { capture: true });
      window.removeEventListener('blur', onWindow);
      window.removeEventListener('resize', onWindow);
    };
  }, [menu, trigger]);
}
