import { existsSync } from 'node:fs';
import { mkdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { freshHome } from '../../e2e/harness/project.ts';
import {
  crashReportAddress,
  crashReportServer,
  takeUsageEvents,
  type UsageEvent,
  usageEvents,
} from '../../stand-ins/diagnostics.ts';
import { StandInServer } from '../../stand-ins/stand-in-server.ts';
import { writesSettled } from '../files/atomic-file.ts';
import { writeSettings } from '../settings/settings-store.ts';
import { captureRendererCrash, captureRendererError } from './crash-reporting.ts';
import { ProductMetrics } from './product-metrics.ts';

const ALL = { usageEnabled: true, errorsEnabled: true };
const NOTHING = { usageEnabled: false, errorsEnabled: false };
const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;

let home: string;
let file: string;
let server: StandInServer;
let started: ProductMetrics[];

beforeEach(async () => {
  home = (await freshHome()).root;
  file = join(home, 'beta-metrics.json');
  server = await takeUsageEvents(new StandInServer()).start();
  started = [];
  // setTimeout stays real, so that network and file work gets real time, while the upload interval
  // and the age of events follow the faked clock.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] });
  // The address is known once the server has started, and uploads find it through the settings.
  await writeSettings({ controlPlaneUrl: server.address });
});

afterEach(async () => {
  // Stopping comes before the real timers return, because the interval was made by the faked clock
  // and has to be cleared there. It also lets pending records finish while the server still runs.
  await Promise.all(started.map((metrics) => metrics.stop()));
  await writesSettled();
  vi.useRealTimers();
  await server.stop();
});

async function load(version = '1.4.0'): Promise<ProductMetrics> {
  const metrics = await ProductMetrics.load(home, { version, isPackaged: true });
  started.push(metrics);
  return metrics;
}

const stored = async () => JSON.parse(await readFile(file, 'utf8'));
const names = () => usageEvents(server).map(({ name }) => name);
/** Waits until the events have arrived and left the queue, or the next start would send them again. */
const arrived = (expected: string[]) =>
  vi.waitFor(async () => {
    expect(names()).toEqual(expected);
    expect(await stored()).toMatchObject({ queue: [] });
  });

test('a fresh installation keeps and sends nothing, until the user agrees', async () => {
  const crashServer = await crashReportServer().start();
  vi.stubEnv('CORVALEN_SENTRY_DSN', crashReportAddress(crashServer));
  const metrics = await load();
  // Without consent this sets the upload interval going but begins no session, so not even
  // app_opened is recorded.
  metrics.start();
  const report = async () => {
    metrics.track('project_created');
    await captureRendererCrash('oom');
    await captureRendererError({ stack: 'Error: x' });
    await vi.advanceTimersByTimeAsync(MINUTE);
    // Real time, in which a request or a file that shouldn't exist would show up.
    await new Promise((resolve) => setTimeout(resolve, 100));
  };
  await report();

  expect([server.received, crashServer.received, existsSync(file)]).toEqual([[], [], false]);
  expect(await metrics.preferences()).toEqual({
    ...NOTHING,
    chosen: false,
    crashReportingConfigured: true,
    uploadError: false,
    isUnsaved: false,
    queued: 0,
  });

  // Usage goes from off to on here, which begins a session by itself. The project_created tracked
  // before was dropped at once, not held back, so it doesn't arrive now.
  await metrics.configure(ALL);
  await arrived(['first_launch', 'app_opened']);
  await report();
  await vi.waitFor(async () => {
    // A faked minute passes while one upload still goes on.
    await vi.advanceTimersByTimeAsync(MINUTE);
    expect(names()).toEqual(['first_launch', 'app_opened', 'project_created']);
  });
  // One crash and one error, both from the second report; those made before the consent stay
  // unsent.
  await vi.waitFor(() => expect(crashServer.received).toHaveLength(2));
  await crashServer.stop();
});

test('opting out during an upload ends it and leaves no trace', async () => {
  server.mood = { kind: 'silent' };
  const metrics = await load();
  await metrics.configure(ALL);
  // The request has to be under way before the user opts out, or there would be no upload to call
  // off.
  await vi.waitFor(() => expect(server.received).toHaveLength(1));
  const { installationId } = await stored();

  await metrics.configure(NOTHING);

  const text = await readFile(file, 'utf8');
  expect(JSON.parse(text)).toMatchObject({ ...NOTHING, chosen: true, queue: [], firstLaunchRecorded: false });
  expect(JSON.parse(text).installationId).not.toBe(installationId);
  expect(text).toBe(JSON.stringify(JSON.parse(text)));
  expect((await stat(file)).mode & 0o777).toBe(0o600);
  expect(await metrics.preferences()).toMatchObject({ uploadError: false, queued: 0 });

  server.mood = { kind: 'normal' };
  // The request that was called off is still listed here and would count among the names.
  // first_launch is expected again because opting out also resets its record.
  server.received.length = 0;
  await metrics.configure(ALL);
  await arrived(['first_launch', 'app_opened']);
});

test('a choice that cannot be saved fails, holds, and is saved as soon as that is possible', async () => {
  const metrics = await load();
  metrics.start();
  await metrics.configure(ALL);
  await arrived(['first_launch', 'app_opened']);
  await rm(file);
  // A folder in the file's place makes each write fail until it is removed.
  await mkdir(file);

  await expect(metrics.configure(NOTHING)).rejects.toThrow('EISDIR');

  expect(await metrics.preferences()).toMatchObject({ ...NOTHING, isUnsaved: true });
  // The interval tries the save again and fails silently, as the folder is still there.
  await vi.advanceTimersByTimeAsync(MINUTE);
  expect(await metrics.preferences()).toMatchObject({ isUnsaved: true });
  await rm(file, { recursive: true });
  await vi.advanceTimersByTimeAsync(MINUTE);
  await vi.waitFor(async () => expect(await stored()).toMatchObject({ ...NOTHING, chosen: true }));
  await vi.waitFor(async () => expect(await metrics.preferences()).toMatchObject({ isUnsaved: false }));
});

test('an event travels with a session only when it was recorded under it', async () => {
  const metrics = await load();
  server.mood = { kind: 'refusing', answer: { status: 503 } };
  await metrics.configure(ALL);
  // A refused batch stays in the queue, so both events are still there, recorded without a
  // session.
  await vi.waitFor(async () => expect(await metrics.preferences()).toMatchObject({ uploadError: true, queued: 2 }));
  await writeSettings({ corvalenSessionToken: 'session-1' });
  metrics.track('signin_completed');
  server.mood = { kind: 'normal' };
  server.received.length = 0;

  // Each flush sends one batch, and events with and without a session go in separate ones. The
  // first flush also waits until signin_completed has entered the queue.
  await metrics.flush();
  await metrics.flush();

  const requests = server.received.map(({ path, headers, body }) => [
    path,
    headers.authorization,
    (body as { events: { name: string }[] }).events.map(({ name }) => name),
  ]);
  expect(requests).toEqual([
    ['/api/product-events/anonymous', undefined, ['first_launch', 'app_opened']],
    ['/api/product-events', 'Bearer session-1', ['signin_completed']],
  ]);
  expect(JSON.stringify(server.received)).not.toContain('authHash');
  expect(await metrics.preferences()).toMatchObject({ uploadError: false, queued: 0 });
});

test.each([
  [{ durationMs: -5 }, { duration_ms: 0 }],
  [{ durationMs: 90_000_000 }, { duration_ms: 86_400_000 }],
  [
    { durationMs: 12.6, workflow: 'tokens' },
    { duration_ms: 13, workflow: 'tokens' },
  ],
  [{ durationMs: Number.NaN, workflow: 'settings' }, {}],
  [{ durationMs: '5' as never }, {}],
])('the details %j are sent as %j', async (details, expected) => {
  const metrics = await load();
  await metrics.configure(ALL);
  await arrived(['first_launch', 'app_opened']);
  // This name isn't among the accepted ones and is dropped, which makes preview_failed the third
  // event.
  metrics.track('project_opened', details);
  metrics.track('preview_failed', details);
  await vi.waitFor(async () => {
    // Nothing called start, so no interval uploads. A flush that meets another upload returns
    // without sending, hence the repetition.
    await metrics.flush();
    expect(names()).toHaveLength(3);
  });
  // The ids and the time differ from run to run; the rest is compared exactly, so an unexpected
  // field fails the test.
  const { id, installation_id, session_id, occurred_at, ...event } = usageEvents(server)[2] as UsageEvent;
  expect(event).toEqual({
    name: 'preview_failed',
    platform: `${process.platform}-${process.arch}`,
    app_version: '1.4.0',
    source: 'desktop',
    ...expected,
  });
});

test('the newest 500 events are kept for a week, and go 50 at a time every 30 seconds', async () => {
  // One more than the queue holds, so loading drops event-0. Event-3 is eight days old, past the
  // week, and the others are six.
  const queue = Array.from({ length: 501 }, (_, index) => ({
    id: String(index),
    name: `event-${index}`,
    occurred_at: new Date(Date.now() - (index === 3 ? 8 : 6) * DAY).toISOString(),
  }));
  const choice = { ...ALL, chosen: true, firstLaunchRecorded: true };
  await writeFile(file, JSON.stringify({ ...choice, installationId: crypto.randomUUID(), queue }));

  const metrics = await load();
  expect(await metrics.preferences()).toMatchObject({ queued: 500 });
  metrics.start();
  await vi.waitFor(() => expect(names()).toHaveLength(50));
  // The start's own event has pushed out one more.
  expect(names().slice(0, 2)).toEqual(['event-2', 'event-4']);
  // Of the 500 left after app_opened pushed out event-1, the stale event-3 is removed and 50 are
  // accepted: 500 - 1 - 50 = 449.
  await vi.waitFor(async () => expect(await metrics.preferences()).toMatchObject({ queued: 449 }));
  await vi.waitFor(async () => {
    // A tick that falls into a running upload sends nothing, so time is advanced until a second
    // batch has arrived.
    await vi.advanceTimersByTimeAsync(30_000);
    expect(names().length).toBeGreaterThanOrEqual(100);
  });
});

test('an update is recorded by the first start of the new version', async () => {
  // Agreeing begins a session, which stores 1.3.2 as the last version for the next start to
  // compare with.
  await (await load('1.3.2')).configure(ALL);
  await arrived(['first_launch', 'app_opened']);
  (await load('1.4.0')).start();
  await arrived(['first_launch', 'app_opened', 'app_opened', 'update_installed']);
  expect(await stored()).toMatchObject({ lastVersion: '1.4.0' });
  // The stored version now equals the running one, so only app_opened is added.
  (await load('1.4.0')).start();
  await arrived(['first_launch', 'app_opened', 'app_opened', 'update_installed', 'app_opened']);
});
