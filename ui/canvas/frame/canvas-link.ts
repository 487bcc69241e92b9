import {
  CANVAS_MESSAGE_SOURCE,
  type CanvasHostMessage,
  type CanvasRuntimeMessage,
  isCanvasRuntimeMessage,
} from '../../../common/canvas/protocol.ts';

/** The frame that is there now: there is a new one for each address. */
export interface CanvasFrame {
  readonly current: HTMLIFrameElement | null;
}

export interface CanvasLink {
  /** Lost while the frame has no page. */
  send(message: CanvasHostMessage): void;
  close(): void;
}

/**
 * Speaks with the page at `url` inside the frame. A story can lead that page elsewhere or hold frames of its own, and any
 * window may send a message: whoever isn't the frame's own page at this address is neither heard nor told anything.
 */
export function linkToCanvas(
  frame: CanvasFrame,
  url: string,
  receive: (message: CanvasRuntimeMessage) => void,
): CanvasLink {
  const { origin } = new URL(url);
  const onMessage = ({ origin: sender, source, data }: MessageEvent) => {
    const canvas = frame.current?.contentWindow;
    if (canvas && source === canvas && sender === origin && isCanvasRuntimeMessage(data)) receive(data);
  };
  window.addEventListener('message', onMessage);
  return {
    send: (message) => frame.current?.contentWindow?.postMessage({ source: CANVAS_MESSAGE_SOURCE, ...message }, origin),
    close: () => window.removeEventListener('message', onMessage),
  };
}
