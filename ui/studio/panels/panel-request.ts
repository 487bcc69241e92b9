import { useLayoutEffect } from 'react';
import type { StudioPanelId } from './panels.ts';

export interface PanelRequest {
  panel: StudioPanelId;
  /** Differs from request to request. */
  nonce: number;
}

/** Outlives the studio, which goes away with its page: coming back to the page repeats no request. */
let answered: number | null = null;

export function usePanelRequest(request: PanelRequest | null, openPanel: (id: StudioPanelId) => void) {
  useLayoutEffect(() => {
    if (!request || request.nonce === answered) return;
    answered = request.nonce;
    openPanel(request.panel);
  }, [request, openPanel]);
}
