import { StandInServer } from './stand-in-server.ts';

export interface UsageEvent {
  id: string;
  name: string;
  installation_id: string;
  [field: string]: unknown;
}

/** Lets a control plane take usage events, signed in and anonymous, and confirm them all. */
export function takeUsageEvents(server: StandInServer): StandInServer {
  return server.on('POST', /^\/api\/product-events(?:\/anonymous)?$/, ({ body }) => ({
    body: { accepted: (body as { events: UsageEvent[] }).events.map(({ id }) => id) },
  }));
}

/** The usage events that arrived, in their order. */
export function usageEvents(server: StandInServer): UsageEvent[] {
  return server.received
    .filter(({ path }) => path.startsWith('/api/product-events'))
    .flatMap(({ body }) => (body as { events: UsageEvent[] }).events);
}

/** Takes the envelopes of crash reports. Its reporting address is `crashReportAddress`. */
export function crashReportServer(): StandInServer {
  return new StandInServer().on('POST', '/api/1/envelope/', () => ({ body: {} }));
}

export function crashReportAddress(server: StandInServer): string {
  return `${server.address.replace('//', '//0123456789abcdef0123456789abcdef@')}/1`;
}

/** What the envelopes held beside their own headers: a header and a payload for each item. */
export function crashReportItems(server: StandInServer): { type: string; payload: Record<string, unknown> }[] {
  return server.received.flatMap(({ body }) => {
    const [, ...lines] = String(body).trimEnd().split('\n');
    return lines.flatMap((line, index) =>
      index % 2 === 0 ? [{ type: JSON.parse(line).type, payload: JSON.parse(lines[index + 1] ?? '{}') }] : [],
    );
  });
}
