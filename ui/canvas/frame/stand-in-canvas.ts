import type { CanvasHostMessage, CanvasRuntimeMessage, CanvasStoryEntry } from '../../../common/canvas/protocol.ts';

declare global {
  interface Window {
    /** In the stand-in's page: what the studio said, and how to answer. */
    heard?: CanvasHostMessage[];
    say?: (message: unknown) => void;
    isBusy?: boolean;
  }
}

const PAGE = `<!doctype html><title>Canvas</title><p>A story</p><script>
  window.heard = [];
  window.addEventListener('message', ({ data }) => {
    if (data.type !== 'ping') window.heard.push(data);
    else if (!window.isBusy) window.say({ type: 'pong', shown: null });
  });
  window.say = (message) => window.parent.postMessage({ source: 'corvalen-canvas', ...message }, '*');
</script>`;

/** For browser tests: a page that speaks the canvas's language and does nothing by itself. */
export function standInCanvas(frame: () => HTMLIFrameElement | null) {
  const page = () => frame()?.contentWindow;
  return {
    url: URL.createObjectURL(new Blob([PAGE], { type: 'text/html' })),
    /** As a story with an endless loop does. */
    hang: () => Object.assign(page() ?? {}, { isBusy: true }),
    isOpen: () => page()?.say !== undefined,
    say: (message: CanvasRuntimeMessage | { type: string }) => page()?.say?.(message),
    /** Everything since the last call, without what only the order of events decides. */
    heard: () =>
      page()
        ?.heard?.splice(0)
        .map(({ ...message }) => message) ?? [],
  };
}

export const indexOf = (
  stories: CanvasStoryEntry[],
  more: Partial<Extract<CanvasRuntimeMessage, { type: 'index' }>> = {},
): CanvasRuntimeMessage => ({
  type: 'index',
  stories,
  failures: [],
  toolbar: [],
  initialGlobals: {},
  components: [],
  error: null,
  ...more,
});
