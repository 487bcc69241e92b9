import { STUDIO_PANEL_IDS, type StudioPanelId } from '../panels.ts';

export type PanelHosts = ReturnType<typeof createPanelHosts>;

/**
 * One element per panel, made once, which holds the panel's content wherever it stands. Those that aren't on screen wait
 * in a hidden part of the page rather than outside it, so that the focus can move along.
 */
export function createPanelHosts() {
  const waiting = document.createElement('div');
  waiting.hidden = true;
  const hosts = {} as Record<StudioPanelId, { host: HTMLElement; restorePlaces: () => void }>;
  for (const id of STUDIO_PANEL_IDS) {
    const host = document.createElement('div');
    host.className = `studio-panel__host studio-panel__host--${id}`;
    waiting.append(host);
    hosts[id] = { host, restorePlaces: rememberPlaces(host, waiting) };
  }

  return {
    panelHost: (id: StudioPanelId) => hosts[id].host,

    /** Brings the waiting hosts into the page, under `parent`. */
    attach(parent: HTMLElement) {
      parent.append(waiting);
      return () => waiting.remove();
    },

    /** Shows a panel's content in a frame until the returned function is called. */
    show(id: StudioPanelId, frame: HTMLElement) {
      const { host, restorePlaces } = hosts[id];
      move(host, frame);
      restorePlaces();
      return () => move(host, waiting);
    },
  };
}

function move(host: HTMLElement, parent: HTMLElement) {
  // Keeps the focus. Browsers before 2025 don't know it.
  const canKeepState = 'moveBefore' in parent && host.isConnected && parent.isConnected;
  if (canKeepState) parent.moveBefore(host, null);
  else parent.append(host);
}

/** How far everything inside is scrolled, which an element forgets while it is hidden. */
function rememberPlaces(host: HTMLElement, waiting: HTMLElement) {
  const places = new Map<Element, { left: number; top: number }>();
  const onScroll = ({ target }: Event) => {
    if (host.parentElement === waiting || !(target instanceof Element)) return;
    places.set(target, { left: target.scrollLeft, top: target.scrollTop });
  };
  host.addEventListener('scroll', onScroll, { capture: true, passive: true });
  return () => {
    for (const [element, place] of places) {
      if (host.contains(element)) element.scrollTo({ ...place, behavior: 'instant' });
      else places.delete(element);
    }
  };
}
