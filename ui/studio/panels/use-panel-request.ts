import { useLayoutEffect } from 'react';
import type { PanelRequest } from '../panel-request.ts';
import type { StudioPanelId } from '../panels.ts';
import { panelFrameId } from './panel-frame.tsx';

/** Outlives the studio, which goes away with its page: coming back to the page repeats no request. */
let answered: number | null = null;

export function usePanelRequest(request: PanelRequest | null, openPanel: (id: StudioPanelId) => void) {
  useLayoutEffect(() => {
    if (!request || request.nonce === answered) return;
    answered = request.nonce;
    openPanel(request.panel);
    // Once it stands there.
    if (request.takesFocus) setTimeout(() => document.getElementById(panelFrameId(request.panel))?.focus());
  }, [request, openPanel]);
}
