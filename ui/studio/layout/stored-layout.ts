import { jsonRecord } from '../../../common/text/json-text.ts';
import { isStudioPanelId, type StudioPanelId } from '../panels.ts';

export const STUDIO_LAYOUT_KEY = 'corvalen.studio.layout';

/** How the user has arranged the panels. It outlives the window; widths are in pixels, before the studio's size bounds them. */
export interface StudioLayout {
  /** Open beside the canvas, in the order in which they were pinned. */
  pinned: StudioPanelId[];
  /** What the dock shows. */
  active: StudioPanelId;
  /** Whether the dock is open where it stands beside the canvas. A floating dock always starts closed. */
  dockOpen: boolean;
  dockWidth: number;
  pinnedWidth: number;
}

export const DEFAULT_STUDIO_LAYOUT: StudioLayout = {
  pinned: ['library'],
  active: 'agent',
  dockOpen: true,
  dockWidth: 340,
  pinnedWidth: 260,
};

export function loadStudioLayout(): StudioLayout {
  try {
    return parseStudioLayout(localStorage.getItem(STUDIO_LAYOUT_KEY));
  } catch {
    return DEFAULT_STUDIO_LAYOUT;
  }
}

/** A field that holds nonsense takes its default and leaves the others alone. */
export function parseStudioLayout(text: string | null): StudioLayout {
  const { pinned, active, dockOpen, dockWidth, pinnedWidth } = jsonRecord(text ?? '') ?? {};
  const defaults = DEFAULT_STUDIO_LAYOUT;
  return {
    pinned: Array.isArray(pinned) ? [...new Set(pinned.filter(isStudioPanelId))] : defaults.pinned,
    active: isStudioPanelId(active) ? active : defaults.active,
    dockOpen: typeof dockOpen === 'boolean' ? dockOpen : defaults.dockOpen,
    dockWidth: Number.isFinite(dockWidth) ? (dockWidth as number) : defaults.dockWidth,
    pinnedWidth: Number.isFinite(pinnedWidth) ? (pinnedWidth as number) : defaults.pinnedWidth,
  };
}

export function saveStudioLayout(layout: StudioLayout): void {
  try {
    localStorage.setItem(STUDIO_LAYOUT_KEY, JSON.stringify(layout));
  } catch {
    // Full or closed to us: the layout lasts as long as the window.
  }
}
