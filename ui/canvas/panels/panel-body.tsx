import './panel-body.css';
import { type KeyboardEvent, type MouseEvent, type ReactNode, useRef } from 'react';
import { hasOwnUndo, isCommand } from '../../studio/shortcuts.ts';
import { canUndo } from '../frame/bridge-state.ts';
import type { CanvasBridge } from '../frame/canvas-bridge.ts';

interface PanelBodyProps {
  bridge: CanvasBridge;
  children: ReactNode;
}

/** What stands around the content of each of the canvas's panels. The undo keys take back changes of args in it. */
export function PanelBody({ bridge, children }: PanelBodyProps) {
  const body = useRef<HTMLDivElement>(null);
  const undo = (event: KeyboardEvent) => {
    if (!isCommand(event, 'z') || hasOwnUndo(event.target) || !canUndo(bridge.state.get())) return;
    event.preventDefault();
    bridge.undo();
  };
  /** A button that went with what it did would take the undo keys along. */
  const keepFocus = ({ target }: MouseEvent) => {
    const around = (target as Element).parentElement?.closest<HTMLElement>('[tabindex="-1"]');
    requestAnimationFrame(() => {
      if (document.activeElement !== document.body) return;
      (around?.isConnected ? around : body.current)?.focus({ preventScroll: true });
    });
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only hears what its controls leave.
    <div ref={body} className="canvas-panel" tabIndex={-1} onKeyDown={undo} onClick={keepFocus}>
      {children}
    </div>
  );
}
