/*
 * Gives the interface's page one frozen object through which it calls the application and hears
 * its events over a single WebSocket. A call gets a number and goes out as JSON; its promise waits
 * in a map until a message with the same number settles it. A message with a stream name goes to
 * that stream's listeners instead. Calls made before the socket opens are queued, and once it
 * closes, open and later calls fail, as nothing here connects again.
 */
import type { BridgeObject, Listener, StreamName, Streams } from '../../common/desktop/bridge-object.ts';
import type { BridgeSetting } from '../page-protocol.ts';

interface PendingCall {
  resolve(value: unknown): void;
  reject(error: Error): void;
}

type Incoming =
  | { id: number; value?: unknown }
  | { id: number; failure: string; code?: string }
  | { stream: string; payload?: unknown };

/** Puts the bridge object into the interface's page, before the page's first script. */
export function installBridge({ origin, address, platform, allowed }: BridgeSetting): void {
  if (window.top !== window || location.origin !== origin) return;

  const names = new Set(allowed);
  const pending = new Map<number, PendingCall>();
  const listeners = new Map<string, Set<{ listener: Listener<never> }>>();
  /** Calls made before the socket is open. */
  const waiting: string[] = [];
  let lastId = 0;
  let isLost = false;

  const socket = new WebSocket(address);
  socket.onopen = () => {
    for (const message of waiting.splice(0)) socket.send(message);
  };
  socket.onmessage = ({ data }) => receive(JSON.parse(data) as Incoming);
  socket.onclose = () => {
    // Without this flag a later call would be queued for a socket that never opens again, and its
    // promise would never settle.
    isLost = true;
    for (const call of pending.values()) call.reject(lost());
    pending.clear();
  };

  const lost = () => new Error('The connection to the application was lost. Reload the window to restore it.');

  function receive(message: Incoming): void {
    if ('stream' in message) {
      // Goes through a copy, so a listener that removes itself or adds another does not change who
      // gets this event.
      for (const { listener } of [...(listeners.get(message.stream) ?? [])]) {
        // One listener's failure must not keep the event from the others.
        try {
          listener(message.payload as never);
        } catch (error) {
          reportError(error);
        }
      }
      return;
    }
    const call = pending.get(message.id);
    pending.delete(message.id);
    if ('failure' in message) call?.reject(Object.assign(new Error(message.failure), { code: message.code }));
    else call?.resolve(message.value);
  }

  const invoke = (name: string, ...argumentList: unknown[]) =>
    new Promise<unknown>((resolve, reject) => {
      // Thrown inside the promise's executor, so the caller gets a rejected promise and not an
      // exception.
      if (!names.has(name)) throw new Error(`IPC channel "${name}" is not allowed`);
      if (isLost) throw lost();
      // JSON would turn an argument that was left out into null.
      while (argumentList.length > 0 && argumentList.at(-1) === undefined) argumentList.pop();
      const id = ++lastId;
      // Comes before the entry in `pending`: arguments that JSON cannot hold reject the call and
      // leave nothing behind.
      const message = JSON.stringify({ id, name, argumentList });
      pending.set(id, { resolve, reject });
      if (socket.readyState === socket.OPEN) socket.send(message);
      else waiting.push(message);
    });

  const onStream = <Name extends StreamName>(stream: Name, listener: Listener<Streams[Name]>) => {
    // The wrapper gives each subscription its own identity: a function added twice is called
    // twice, and each returned function removes only its own entry.
    const entry = { listener };
    const entries = listeners.get(stream) ?? new Set();
    listeners.set(stream, entries.add(entry));
    return () => {
      entries.delete(entry);
    };
  };

  const bridge: BridgeObject = {
    isDesktop: true,
    platform,
    invoke,
    onStream,
    onPlatformJobEvent: (jobId, listener) => onStream(`platform-job:${jobId}`, listener),
    selectDirectory: (options) => invoke('selectDirectory', options) as Promise<string | null>,
    onStorybookEvent: (listener) => onStream('storybook', listener),
    onCanvasEvent: (listener) => onStream('canvas', listener),
    onUpdaterEvent: (listener) => onStream('updater', listener),
    onMenuEvent: (listener) => onStream('menu', listener),
  };
  Object.defineProperty(window, 'loomDesk', { value: Object.freeze(bridge), enumerable: true });
}
