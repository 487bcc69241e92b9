import type { PlatformJobEvent } from '../../common/platforms/platform-job.ts';

type Send = (stream: string, payload: unknown) => void;

/** Starts a job for a window that only listens. Answers what was reported, up to the last event. */
export function jobEvents(
  start: (window: { send: Send }) => unknown,
  onEvent: (event: PlatformJobEvent) => void = () => {},
): Promise<PlatformJobEvent[]> {
  return new Promise((resolve, reject) => {
    const events: PlatformJobEvent[] = [];
    const send: Send = (_, payload) => {
      const event = payload as PlatformJobEvent;
      events.push(event);
      onEvent(event);
      if (event.type === 'error' || (event.type === 'status' && event.status === 'success')) resolve(events);
    };
    (async () => start({ send }))().catch(reject);
  });
}
