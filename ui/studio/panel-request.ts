import { createStore } from '../store/store.ts';
import type { StudioPanelId } from './panels.ts';

export interface PanelRequest {
  panel: StudioPanelId;
  /** Differs from request to request. */
  nonce: number;
  /** Whoever asked goes on in the panel. */
  takesFocus: boolean;
}

/** The panel that the studio was last asked to show. */
export const panelRequest = createStore<{ latest: PanelRequest | null }>({ latest: null });

export function requestPanel(panel: StudioPanelId, takesFocus = false): void {
  const nonce = (panelRequest.get().latest?.nonce ?? 0) + 1;
  panelRequest.set({ latest: { panel, nonce, takesFocus } });
}
