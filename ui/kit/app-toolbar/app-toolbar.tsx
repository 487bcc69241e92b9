/*
 * Draws a bar of slots whose contents, apart from the project, stand behind a button when the
 * toolbar is narrow. The open state is kept whatever the width; here it changes only the class and
 * the button, and the contents stay mounted throughout. It is set by the button, by a followed
 * link in the navigation, and by `useDismissal`, which supplies the reactions to Escape and to
 * leaving. These have to be attached to the header, where events from all controls inside arrive.
 */
import './app-toolbar.css';
import { SlidersHorizontal, X } from 'lucide-react';
import { type ComponentProps, type MouseEvent, type ReactNode, useId, useRef } from 'react';
import { Button } from '../button/button.tsx';
import { memberClass } from '../foundation/class-names.ts';
import { useControlled } from '../foundation/controlled-state.ts';
import { useDismissal } from '../foundation/dropdown.ts';
import { chainHandlers } from '../foundation/handlers.ts';
import { useSharedRef } from '../foundation/refs.ts';
import { Icon } from '../icon/icon.tsx';

/**
 * Content comes in through the named slots alone, so `children` is left out. Most slots get no
 * wrapper when they are empty.
 */
export interface AppToolbarProps extends Omit<ComponentProps<'header'>, 'children'> {
  projectSlot?: ReactNode;
  navigationSlot?: ReactNode;
  platformSlot?: ReactNode;
  componentSlot?: ReactNode;
  actionSlot?: ReactNode;
  statusSlot?: ReactNode;
  accountSlot?: ReactNode;
  settingsSlot?: ReactNode;
  sticky?: boolean;
  /** On, unless told otherwise. */
  inverted?: boolean;
  /**
   * Changes the class of the bar only; the disclosure button stays small at each size.
   */
  size?: 'sm' | 'md' | 'lg';
  /** Whether a narrow toolbar shows more than the project. */
  mobileOpen?: boolean;
  /**
   * The starting value when `mobileOpen` isn't given. With `mobileOpen`, the host has to answer
   * `onMobileOpenChange` with a new value or nothing opens.
   */
  defaultMobileOpen?: boolean;
  onMobileOpenChange?: (open: boolean) => void;
}

export function AppToolbar({
  projectSlot,
  navigationSlot,
  platformSlot,
  componentSlot,
  actionSlot,
  statusSlot,
  accountSlot,
  settingsSlot,
  sticky = true,
  inverted = true,
  size = 'md',
  mobileOpen,
  defaultMobileOpen = false,
  onMobileOpenChange,
  'aria-label': label = 'Application areas',
  className,
  onKeyDown,
  onBlur,
  ref,
  ...rest
}: AppToolbarProps) {
  // Ties the button to the region it controls. The region is always rendered, so the reference
  // holds while it is closed too.
  const disclosureId = useId();
  // The header element is needed here, to tell inside from outside, and perhaps by the host as
  // well, so one ref callback serves both.
  const [toolbar, attachToolbar] = useSharedRef(ref);
  // Handed to `useDismissal` so that Escape inside the toolbar can return the focus to the button
  // instead of losing it with the hidden controls.
  const disclosureButton = useRef<HTMLButtonElement>(null);
  const [open, setOpen] = useControlled(mobileOpen, defaultMobileOpen, onMobileOpenChange);
  const { closeOnEscape, closeWhenLeft } = useDismissal(toolbar, disclosureButton, open, () => setOpen(false));

  // Heard on the navigation only, so links in the other slots don't close the toolbar through it.
  const closeOnFollow = (event: MouseEvent) => {
    // `closest` finds the link even when the press lands on an icon or a span within it; buttons
    // and anchors without `href` leave the toolbar open. Checking `open` first keeps a followed
    // link in a wide, unopened toolbar from reporting a closing to the host.
    if (open && (event.target as Element).closest('a[href]')) setOpen(false);
  };

  // `onKeyDown` and `onBlur` are taken out of `rest` and chained with the toolbar's own, since
  // setting them plainly would replace either the host's handler or the dismissal.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: Escape is heard for all controls inside.
    <header
      {...rest}
      ref={attachToolbar}
      className={memberClass(
        'app-toolbar',
        [size, sticky && 'sticky', inverted ? 'inverted' : 'light', open && 'open'],
        className,
      )}
      onKeyDown={chainHandlers(onKeyDown, closeOnEscape)}
      onBlur={chainHandlers(onBlur, closeWhenLeft)}
    >
      <div className="app-toolbar__bar">
        <div className="app-toolbar__project">{projectSlot}</div>
        <Button
          ref={disclosureButton}
          variant="secondary"
          size="small"
          inverted={inverted}
          className="app-toolbar__disclosure-button"
          leadingIcon={<Icon icon={open ? X : SlidersHorizontal} size="small" />}
          aria-label={open ? 'Close application controls' : 'Open application controls'}
          aria-expanded={open}
          aria-controls={disclosureId}
          onClick={() => setOpen(!open)}
        />
        <div className="app-toolbar__disclosure" id={disclosureId}>
          {/* biome-ignore lint/a11y: the links inside take the keys; the region only hears that one was followed. */}
          <nav className="app-toolbar__navigation" aria-label={label} onClick={closeOnFollow}>
            {navigationSlot}
          </nav>
          {(platformSlot || componentSlot) && (
            <div className="app-toolbar__selectors">
              {platformSlot && <div className="app-toolbar__platform">{platformSlot}</div>}
              {componentSlot && <div className="app-toolbar__component">{componentSlot}</div>}
            </div>
          )}
          {actionSlot && <div className="app-toolbar__action">{actionSlot}</div>}
          <div className="app-toolbar__trailing">
            {statusSlot && <div className="app-toolbar__status">{statusSlot}</div>}
            {accountSlot && <div className="app-toolbar__account">{accountSlot}</div>}
            {settingsSlot && <div className="app-toolbar__settings">{settingsSlot}</div>}
          </div>
        </div>
      </div>
    </header>
  );
}
AppToolbar.displayName = 'AppToolbar';
