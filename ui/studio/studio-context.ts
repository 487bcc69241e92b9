import { createContext, useContext, useEffect } from 'react';
import type { StudioSize } from './layout/arrangement.ts';
import { requestPanel } from './panel-request.ts';
import type { PanelState, StudioPanelId } from './panels.ts';

/** What the studio hands to everything inside it. */
export interface StudioContext {
  /** Takes the canvas's tools. Buttons in it, or one level down, are reached with the arrow keys. */
  railEl: HTMLElement | null;
  /**
   * Takes the current tool's settings. What carries `data-priority="3"` leaves first when the bar runs out of room,
   * then what carries `"2"`.
   */
  optionsEl: HTMLElement | null;
  /** Where a panel's content is rendered, on screen or not. The same element for the studio's life. */
  panelHost: (id: StudioPanelId) => HTMLElement;
  setPanelState: (id: StudioPanelId, state: PanelState) => void;
  /** Shows a panel, or points it out where it already stands. */
  openPanel: (id: StudioPanelId) => void;
  /** The panels on screen. */
  visible: readonly StudioPanelId[];
  size: StudioSize;
  short: boolean;
}

export const StudioProvider = createContext<StudioContext | null>(null);

/** Null outside a studio. */
export const useStudio = (): StudioContext | null => useContext(StudioProvider);

/** Shows a panel in which the designer is waited for, again when a narrower window has folded it away. */
export function usePanelInSight(id: StudioPanelId, isAwaited: boolean): void {
  const size = useStudio()?.size;
  useEffect(() => {
    if (isAwaited && size) requestPanel(id);
  }, [id, isAwaited, size]);
}
