import { createStore } from '../../store/store.ts';
import { type PanelState, STUDIO_PANEL_IDS, type StudioPanelId } from '../panels.ts';
import {
  type Arrangement,
  arrange,
  clampPanelWidth,
  dockMode,
  type PanelStates,
  SHORT_HEIGHT,
  type StudioSize,
  studioSize,
} from './arrangement.ts';
import { DEFAULT_STUDIO_LAYOUT, loadStudioLayout, type StudioLayout } from './stored-layout.ts';

export interface StudioState {
  layout: StudioLayout;
  panels: PanelStates;
  width: number;
  size: StudioSize;
  short: boolean;
  floatOpen: boolean;
  /** Highlighted, since it was asked for and is already in sight. */
  flashed: StudioPanelId | null;
}

export type StudioModel = ReturnType<typeof createStudioModel>;

/** The layout of one studio and all that changes it. Its functions stay the same for the studio's life. */
export function createStudioModel() {
  const state = createStore<StudioState>({
    layout: loadStudioLayout(),
    panels: Object.fromEntries(STUDIO_PANEL_IDS.map((id) => [id, { available: false, badge: null }])) as PanelStates,
    // Until the first measurement, which comes before the first paint.
    width: 1440,
    size: 'wide',
    short: false,
    floatOpen: false,
    flashed: null,
  });
  const now = (): Arrangement => arrange(state.get());
  const change = (part: Partial<StudioLayout>) => state.set({ layout: { ...state.get().layout, ...part } });

  /** A docked dock's state is kept, a floating one's lasts until the dock changes its place. */
  const setDockOpen = (open: boolean, part: Partial<StudioLayout> = {}) => {
    const { layout, size } = state.get();
    if (dockMode(size) === 'docked') state.set({ layout: { ...layout, ...part, dockOpen: open } });
    else state.set({ layout: { ...layout, ...part }, floatOpen: open });
  };

  const openPanel = (id: StudioPanelId) => {
    if (now().pinned.includes(id)) state.set({ flashed: id });
    else setDockOpen(true, { active: id });
  };

  return {
    state,
    openPanel,
    closeDock: () => setDockOpen(false),
    endFlash: () => state.set({ flashed: null }),

    measure(width: number, height: number) {
      const { size, floatOpen } = state.get();
      const next = studioSize(width);
      const keepsMode = dockMode(next) === dockMode(size);
      state.set({ width, size: next, short: height < SHORT_HEIGHT, floatOpen: keepsMode && floatOpen });
    },

    setPanelState(id: StudioPanelId, { available, badge }: PanelState) {
      const { panels } = state.get();
      if (panels[id].available === available && panels[id].badge === badge) return;
      state.set({ panels: { ...panels, [id]: { available, badge } } });
    },

    /** A press on a panel's tab, which also closes the dock over its own panel. */
    pressTab(id: StudioPanelId) {
      if (now().docked === id) setDockOpen(false);
      else openPanel(id);
    },

    togglePin(id: StudioPanelId) {
      const { pinned } = state.get().layout;
      if (!pinned.includes(id)) change({ pinned: [...pinned, id] });
      else setDockOpen(true, { pinned: pinned.filter((other) => other !== id), active: id });
    },

    setPinnedWidth: (width: number) => change({ pinnedWidth: clampPanelWidth(width, now().room.pinned) }),
    setDockWidth: (width: number) => change({ dockWidth: clampPanelWidth(width, now().room.dock) }),
    resetWidth: (column: 'pinnedWidth' | 'dockWidth') => change({ [column]: DEFAULT_STUDIO_LAYOUT[column] }),
  };
}
