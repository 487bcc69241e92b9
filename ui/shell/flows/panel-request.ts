import { createStore } from '../../store/store.ts';
import type { PanelRequest, StudioPanelId } from '../../studio/studio.tsx';

/** The panel that the studio was last asked to show. */
export const panelRequest = createStore<{ latest: PanelRequest | null }>({ latest: null });

export function requestPanel(panel: StudioPanelId): void {
  panelRequest.set({ latest: { panel, nonce: (panelRequest.get().latest?.nonce ?? 0) + 1 } });
}
