import { useLayoutEffect } from 'react';
import type { PanelRequest } from '../panel-request.ts';
import type { StudioPanelId } from '../panels.ts';

/** Outlives the studio, which goes away with its page: coming back to the page repeats no request. */
let answered: number | null = null;

export function usePanelRequest(request: PanelRequest | null, openPanel: (id: StudioPanelId) => void) {
  useLayoutEffect(() => {
    if (!request || request.nonce === answered) return;
    answered = request.nonce;
    openPanel(request.panel);
  }, [request, openPanel]);
}
