import { createStore } from '../store/store.ts';
import type { StudioPanelId } from './panels.ts';

export interface PanelRequest {
  panel: StudioPanelId;
  /** Differs from request to request. */
  nonce: number;
}

/** The panel that the studio was last asked to show. */
export const panelRequest = createStore<{ latest: PanelRequest | null }>({ latest: null });

export function requestPanel(panel: StudioPanelId): void {
  panelRequest.set({ latest: { panel, nonce: (panelRequest.get().latest?.nonce ?? 0) + 1 } });
}
