import { type PanelState, STUDIO_PANEL_IDS, type StudioPanelId } from '../panels.ts';
import type { StudioLayout } from './stored-layout.ts';

/** In pixels of the studio itself, which the window's other parts leave it. */
export const STUDIO_WIDE_MIN = 1280;
export const STUDIO_MEDIUM_MIN = 1000;
export const SHORT_HEIGHT = 600;
export const PANEL_WIDTH_MIN = 240;
export const PANEL_WIDTH_MAX = 560;

export type StudioSize = 'wide' | 'medium' | 'narrow';
/** Beside the stage, or over it. */
export type DockMode = 'docked' | 'float';
export type PanelStates = Record<StudioPanelId, PanelState>;

export function studioSize(width: number): StudioSize {
  if (width >= STUDIO_WIDE_MIN) return 'wide';
  return width >= STUDIO_MEDIUM_MIN ? 'medium' : 'narrow';
}

export const dockMode = (size: StudioSize): DockMode => (size === 'wide' ? 'docked' : 'float');

/** The widest that a column may be: a third of its room, within what suits a panel. */
export function widestPanel(room: number): number {
  return Math.min(PANEL_WIDTH_MAX, Math.max(PANEL_WIDTH_MIN, Math.round(room / 3)));
}

export function clampPanelWidth(width: number, room: number): number {
  return Math.round(Math.min(widestPanel(room), Math.max(PANEL_WIDTH_MIN, width)));
}

export interface Arrangement {
  available: StudioPanelId[];
  /** The pinned panels on screen. */
  pinned: StudioPanelId[];
  /** The dock's panel while the dock shows. */
  docked: StudioPanelId | null;
  pinnedWidth: number;
  dockWidth: number;
  /** What a column's width is bounded against. */
  room: { pinned: number; dock: number };
}

interface Situation {
  layout: StudioLayout;
  panels: PanelStates;
  width: number;
  size: StudioSize;
  floatOpen: boolean;
}

/** What stands where, from what the user has arranged and the space there is. */
export function arrange({ layout, panels, width, size, floatOpen }: Situation): Arrangement {
  const available = STUDIO_PANEL_IDS.filter((id) => panels[id].available);
  const pinned = size === 'narrow' ? [] : layout.pinned.filter((id) => panels[id].available);
  const isOpen = dockMode(size) === 'docked' ? layout.dockOpen : floatOpen;
  const pinnedWidth = clampPanelWidth(layout.pinnedWidth, width);
  const room = { pinned: width, dock: pinned.length > 0 ? width - pinnedWidth : width };
  return {
    available,
    pinned,
    docked: isOpen ? fallbackActivePanel(layout.active, available, pinned) : null,
    pinnedWidth,
    dockWidth: clampPanelWidth(layout.dockWidth, room.dock),
    room,
  };
}

/** The wanted panel, unless it is missing or already stands in the pinned column. */
export function fallbackActivePanel(
  active: StudioPanelId,
  available: StudioPanelId[],
  pinned: StudioPanelId[],
): StudioPanelId | null {
  const candidates = available.filter((id) => !pinned.includes(id));
  return candidates.includes(active) ? active : (candidates[0] ?? null);
}
