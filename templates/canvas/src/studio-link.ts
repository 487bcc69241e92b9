import {
  CANVAS_MESSAGE_SOURCE,
  type CanvasHostMessage,
  type CanvasRuntimeMessage,
  isCanvasHostMessage,
} from './protocol.ts';

const STUDIO_HOST = 'corvalen.localhost';

/**
 * Any page on the web can put the canvas into a frame and would learn of the library's stories and files. So it only
 * speaks with the studio, and with pages that this machine serves itself.
 */
function studioOrigin(): string | null {
  const [origin] = location.ancestorOrigins;
  if (window.parent === window || !origin || !URL.canParse(origin)) return null;
  const { hostname } = new URL(origin);
  const isOwnMachine = hostname === 'localhost' || hostname === '[::1]' || /^127(\.\d+){3}$/.test(hostname);
  return isOwnMachine || hostname === STUDIO_HOST ? origin : null;
}

/** Answers how to send to the studio; what comes from there goes to `receive`. */
export function linkToStudio(receive: (message: CanvasHostMessage) => void): (message: CanvasRuntimeMessage) => void {
  const origin = studioOrigin();
  if (!origin) return () => {};
  window.addEventListener('message', (event) => {
    if (event.source === window.parent && event.origin === origin && isCanvasHostMessage(event.data)) {
      receive(event.data);
    }
  });
  return (message) => window.parent.postMessage({ source: CANVAS_MESSAGE_SOURCE, ...message }, origin);
}
