/*
 * Drives a RealtimeClient through a hand-made socket, with no network. The tests play the server:
 * they hand messages to the newest socket and look at what the client sent back, which statuses it
 * told and which nudges it passed on. Time is steered too, by a recorded setTimeoutFn in one test
 * and by fake timers in another.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import type { RealtimeStatus } from '../../common/sync/realtime.ts';
import { RealtimeClient, type RealtimeOptions, type WebSocketLike } from './realtime.ts';

class Socket extends EventTarget {
  readonly address: string;
  readonly sent: { event: string; data: Record<string, unknown> }[] = [];
  isClosed = false;
  /** A dead peer never answers the farewell. */
  isDead = false;

  constructor(address: string) {
    super();
    this.address = address;
  }

  send(text: string): void {
    this.sent.push(JSON.parse(text));
  }

  close(): void {
    this.isClosed = true;
    // The event comes at once, within close(), so a reconnect is already scheduled when close()
    // returns.
    if (!this.isDead) this.dispatchEvent(new Event('close'));
  }

  receive(event: string, data?: unknown): void {
    // An undefined data is left out by JSON.stringify, which gives a message without that member.
    this.dispatchEvent(new MessageEvent('message', { data: JSON.stringify({ event, data }) }));
  }
}

function open(options: Partial<RealtimeOptions> = {}) {
  const sockets: Socket[] = [];
  const statuses: RealtimeStatus[] = [];
  const nudges: unknown[] = [];
  const client = new RealtimeClient({
    connection: { key: 'the-key', host: 'live.example', port: 8080, scheme: 'http' },
    channel: 'project.7',
    controlPlaneUrl: 'https://plane.example/',
    token: 'session',
    onNudge: (payload) => nudges.push(payload),
    onStatus: (status) => statuses.push(status),
    createWebSocket: (address) => {
      sockets.push(new Socket(address));
      return sockets.at(-1) as unknown as WebSocketLike;
    },
    http: { fetch: async () => Response.json({ auth: 'signed' }) },
    ...options,
  });
  client.start();
  // Runs after a failed expectation as well, so that no client goes on reconnecting into the next
  // test.
  onTestFinished(() => client.stop());
  // A function, since each reconnect adds a socket and the tests mean the latest.
  const socket = () => sockets.at(-1) as Socket;
  return { client, sockets, statuses, nudges, socket };
}

/**
 * The data of a message is itself JSON text here, so the client has to parse twice. Without
 * seconds the member is missing, and the client keeps its own limit of 60 seconds.
 */
const greeting = (seconds?: number) => JSON.stringify({ socket_id: '1.2', activity_timeout: seconds });

test('a channel is joined with the control plane’s consent, and its changes are told', async () => {
  const asked: [string, RequestInit][] = [];
  const fetch = async (address: string, init: RequestInit) => {
    asked.push([address, init]);
    return Response.json({ auth: 'signed' });
  };
  const { socket, statuses, nudges } = open({ http: { fetch } });
  expect(socket().address).toMatch(
    /^ws:\/\/live\.example:8080\/app\/the-key\?protocol=7&client=[^&]+&version=[^&]+&flash=false$/,
  );
  socket().receive('pusher:connection_established', greeting());
  // The subscription follows only after the consent has been fetched, hence the waiting.
  await vi.waitFor(() =>
    expect(socket().sent).toEqual([
      { event: 'pusher:subscribe', data: { auth: 'signed', channel: 'private-project.7' } },
    ]),
  );
  expect(asked).toMatchObject([
    [
      'https://plane.example/api/broadcasting/auth',
      { method: 'POST', headers: { authorization: 'Bearer session' }, body: expect.stringContaining('"1.2"') },
    ],
  ]);
  socket().receive('pusher_internal:subscription_succeeded', '{}');
  socket().dispatchEvent(new MessageEvent('message', { data: 'no JSON' }));
  socket().receive('project.changed', '{"hint":{"branch":"main"}}');
  // No data at all still counts as a change, and is told as kind "unknown".
  socket().receive('project.changed');
  socket().receive('pusher:ping');
  expect(nudges).toEqual([{ hint: { branch: 'main' } }, { kind: 'unknown' }]);
  // The first message sent was the subscription.
  expect(socket().sent.slice(1)).toEqual([{ event: 'pusher:pong', data: {} }]);
  expect(statuses).toEqual(['connecting', 'connected']);
});

test('whoever is refused waits longer each time, until a channel was joined', async () => {
  const delays: number[] = [];
  const later: (() => void)[] = [];
  let isRefused = true;
  const { client, sockets, socket } = open({
    http: {
      fetch: async () => (isRefused ? new Response('{}', { status: 403 }) : Response.json({ auth: 'signed' })),
    },
    setTimeoutFn: (work, delay) => {
      delays.push(delay);
      later.push(work);
    },
  });
  for (let attempt = 1; attempt <= 5; attempt += 1) {
    socket().receive('pusher:connection_established', greeting());
    await vi.waitFor(() => expect(delays).toHaveLength(attempt));
    // Runs the scheduled reconnect by hand, which opens the socket for the next round.
    later.at(-1)?.();
  }
  isRefused = false;
  // Sets the count of attempts back to 0, so the close that follows waits 1000 again and not
  // 10,000.
  socket().receive('pusher_internal:subscription_succeeded');
  socket().close();
  expect(delays).toEqual([1000, 2000, 5000, 10_000, 10_000, 1000]);
  client.stop();
  // A reconnect that was scheduled before the stop must open nothing: one socket from the start
  // and five from the loop make 6.
  later.at(-1)?.();
  expect(sockets).toHaveLength(6);
});

test('a silent server is asked, and left when it is dead', async () => {
  // Has to come before open(), as the client starts its silence timer when it connects.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { socket, sockets, statuses } = open();
  socket().receive('pusher:connection_established', greeting(30));
  await vi.advanceTimersByTimeAsync(30_000);
  expect(socket().sent.at(-1)?.event).toBe('pusher:ping');
  socket().receive('pusher:pong');
  // The pong at 30 s restarts the count. Another ping goes out at 60 s, and the client gives up at
  // 90 s, after twice the limit of 30; this is second 89.
  await vi.advanceTimersByTimeAsync(59_000);
  expect(socket().isClosed).toBe(false);
  socket().isDead = true;
  await vi.advanceTimersByTimeAsync(1000);
  expect(socket().isClosed).toBe(true);
  // Told although the dead socket sent no close event: giving up ends the connection by itself.
  expect(statuses.at(-1)).toBe('disconnected');
  // The first pause is 1000 ms, after which the second socket is opened.
  await vi.advanceTimersByTimeAsync(1000);
  expect(sockets).toHaveLength(2);
});
