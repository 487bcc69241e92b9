import { type ReactNode, useEffect, useState } from 'react';
import { createPortal } from 'react-dom';

/**
 * Shows its children above everything, modal dialogs included. An open dialog makes all that lies outside of it
 * unreachable, so the layer moves into the dialog for as long as that is open.
 */
export function TopLayer({ className, children }: { className: string; children: ReactNode }) {
  const [layer] = useState(() => document.createElement('div'));
  useEffect(() => {
    layer.className = className;
    layer.popover = 'manual';
    const showIn = (parent: Element = document.body) => {
      parent.append(layer);
      layer.showPopover();
    };
    const onToggle = ({ target, newState }: ToggleEvent) => {
      if (target instanceof HTMLDialogElement && newState === 'open') showIn(modalDialogs().at(-1));
    };
    // A dialog may leave the page as soon as it is closed, and would take the layer with it.
    const onBeforeToggle = ({ target, newState }: ToggleEvent) => {
      if (target !== layer.parentElement || newState !== 'closed') return;
      showIn(modalDialogs().findLast((dialog) => dialog !== target));
    };
    showIn(modalDialogs().at(-1));
    document.addEventListener('toggle', onToggle, { capture: true });
    document.addEventListener('beforetoggle', onBeforeToggle, { capture: true });
    return () => {
      document.removeEventListener('toggle', onToggle, { capture: true });
      document.removeEventListener('beforetoggle', onBeforeToggle, { capture: true });
      layer.remove();
    };
  }, [layer, className]);
  return createPortal(children, layer);
}

/** In the order of the page, which is that of their opening: each is added at its end. */
const modalDialogs = () => [...document.querySelectorAll<HTMLDialogElement>('dialog:modal')];
