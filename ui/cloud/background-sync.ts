/** Keeps the open project in step with the cloud without being asked, and says how it stands. */
import type { ComponentSyncResult } from '../../common/sync/components.ts';
import { SYNC_OBSTACLES } from '../../common/sync/obstacles.ts';
import type { RealtimeStatus } from '../../common/sync/realtime.ts';
import type { Reason } from '../../common/sync/reasons.ts';
import type { SnapshotPublication } from '../../common/sync/snapshots.ts';
import { listedNames } from '../../common/text/listed-names.ts';
import { agentRun } from '../agent/run.ts';
import { branchesNow, loadAnew, recordOf } from '../branches/branches.ts';
import { cloudFailureText } from '../bridge/cloud-failure.ts';
import { isWindowMinimized, onRealtimeEvent, startRealtime, stopRealtime } from '../bridge/realtime.ts';
import { claimFiles, resumeSync, syncComponents, syncTokens } from '../bridge/sync.ts';
import { createStore } from '../store/store.ts';
import { exchanges, noteCopies, replacedFiles, tellReplacedFiles } from '../workspace/library-files.ts';
import { showNotice } from '../workspace/notice.ts';
import { project } from '../workspace/project.ts';
import { isSignedIn, settings } from '../workspace/settings.ts';
import { decisionsCarriedOut, holdDecisions, isDeciding, reportConflicts } from './cloud-sync.ts';
import { PASS_EVERY_MS, PASS_UNSEEN_MS } from './pass-times.ts';
import { isHeldBack } from './reasons.ts';
import type { Standing, SyncSummary } from './standing.ts';

export type { SyncSummary } from './standing.ts';

const LATE_MS = 10_000;
const MOST_NAMED = 6;

interface PassOptions {
  /** What a pass under way may have missed counts. */
  isAfresh: boolean;
  /** Nobody waits for it, and it may rest where nothing has changed. */
  isBackground: boolean;
}

export interface BackgroundSync extends Standing {
  /** "syncing" while somebody waits for a pass, and not while one runs by itself. */
  status: 'idle' | 'syncing';
  /** In epoch milliseconds. */
  lastSyncedAt: number | null;
  realtimeStatus: RealtimeStatus | 'off';
  /** The pass under way takes so long that nobody may be answering. */
  isLate: boolean;
}

/** Whether teammates' changes come at once, as far as anybody can tell. */
export const isLive = ({ realtimeStatus, error, isLate }: BackgroundSync): boolean =>
  realtimeStatus === 'connected' && error === null && !isLate;

export const backgroundSync = createStore<BackgroundSync>({
  status: 'idle',
  error: null,
  obstacle: null,
  lastSummary: null,
  lastSyncedAt: null,
  realtimeStatus: 'off',
  isLate: false,
});

/** What other areas add to a pass. */
export interface SyncSteps {
  /** Only once nothing is left to settle. */
  publishSnapshot?: (how: PassOptions) => Promise<SnapshotPublication>;
}

let steps: SyncSteps = {};
let running: Promise<SyncSummary | null> | null = null;
let waiting = 0;

const isEnabled = () => isSignedIn(settings.get()) && project.get().root !== null;

/**
 * Brings everything in step, or waits for the pass that is under way. Null when that failed, which the store then
 * tells. A pass in the background gives way to whatever else goes on.
 */
export async function sync({ background = false, isAfresh = false } = {}): Promise<SyncSummary | null> {
  if (!isEnabled()) return null;
  if (background) return running || isDeciding() ? null : startPass({ isAfresh, isBackground: true });
  waiting += 1;
  backgroundSync.set({ status: 'syncing' });
  try {
    await decisionsCarriedOut();
    // The pass that is under way may have read a file before its last change.
    if (isAfresh) await running;
    return await (running ?? startPass({ isAfresh, isBackground: false }));
  } finally {
    waiting -= 1;
    if (waiting === 0) backgroundSync.set({ status: 'idle' });
  }
}

/** For a designer who wants to know: what stood in the way is tried again, and files that git has put back give way. */
export async function checkNow(): Promise<SyncSummary | null> {
  if (backgroundSync.get().obstacle !== null) {
    await resumeSync().catch(() => {});
    await running;
  }
  return sync();
}

/** For a designer who has made the changes that look like older files of git's. */
export async function sendOwnFiles(): Promise<void> {
  await running;
  await claimFiles();
  await sync();
}

function startPass(options: PassOptions): Promise<SyncSummary | null> {
  const alarm = setTimeout(() => backgroundSync.set({ isLate: true }), LATE_MS);
  const pass = runPass(options).finally(() => {
    clearTimeout(alarm);
    if (backgroundSync.get().isLate) backgroundSync.set({ isLate: false });
    running = null;
  });
  running = pass;
  holdDecisions(pass);
  return pass;
}

async function runPass(options: PassOptions): Promise<SyncSummary | null> {
  try {
    const summary = await syncWorkspace(options);
    reportConflicts(summary.components.conflicts);
    const wasHeldUp = backgroundSync.get().error !== null;
    backgroundSync.set({ error: null, obstacle: null, lastSummary: summary, lastSyncedAt: Date.now() });
    if (hasExchanged(summary)) exchanges.set({ count: exchanges.get().count + 1 });
    if (wasHeldUp || (isHeldBack(summary) && takesChanges())) void loadAnew();
    if (wasHeldUp && backgroundSync.get().realtimeStatus === 'off') void connect();
    return summary;
  } catch (error) {
    // The system's failures have codes as well.
    const { code } = error as { code?: string };
    const obstacle = SYNC_OBSTACLES.find((known) => known === code) ?? null;
    backgroundSync.set({ error: cloudFailureText(error), obstacle });
    return null;
  }
}

const hasExchanged = ({ tokens, components }: SyncSummary): boolean =>
  tokens.pushed + tokens.pulled + tokens.texts.length + components.pushed.length + components.pulled.length > 0;

/** As far as is known: a teammate may have protected or merged the branch meanwhile. */
function takesChanges(): boolean {
  const record = recordOf(branchesNow());
  return record?.status === 'open' && record.acceptsDirectPushes;
}

async function syncWorkspace(options: PassOptions): Promise<SyncSummary> {
  const { reasons, ...tokenReply } = await syncTokens();
  const inWords = (reason: Reason) => ({ ...reason, message: cloudFailureText(reason.message) });
  const tokens = { ...tokenReply, ...(reasons && { reasons: reasons.map(inWords) }) };
  noteCopies(tokens.replacedIn);
  const hasWritten = tokens.written.length + tokens.texts.length > 0;
  let components: ComponentSyncResult;
  try {
    components = await syncComponents(options.isBackground);
    noteCopies(components.replacedIn);
  } catch (error) {
    tellRefilled(tokens.refilled);
    // Others than the one that failed may have been written. One that fails each time would load the preview each time.
    if (hasWritten || cloudFailureText(error) !== backgroundSync.get().error) tellReplacedFiles();
    throw error;
  }
  tellRefilled([...(tokens.refilled ?? []), ...(components.refilled ?? [])]);
  // What was only sent is here as it was. Each save would otherwise load the preview anew.
  if (hasWritten || components.pulled.length > 0) tellReplacedFiles();
  const isSettled = components.conflicts.length === 0 && !components.invalidSpecs && !tokens.reasons;
  if (!isSettled || !steps.publishSnapshot) return { tokens, components };
  try {
    return { tokens, components, snapshot: await steps.publishSnapshot(options) };
  } catch (error) {
    return { tokens, components, snapshotFailure: cloudFailureText(error) };
  }
}

/** The designer may have changed them just before the power went. */
function tellRefilled(files: readonly string[] = []): void {
  if (files.length === 0) return;
  showNotice(
    `A power cut had left these files empty, so they were taken from the cloud again: ${listedNames(files, MOST_NAMED)}. Look whether your latest changes are in them.`,
    'Files are back',
  );
}

/** While a project is open and somebody is signed in. Answers how to end that. */
export function followCloud(more: SyncSteps = {}): () => void {
  steps = more;
  let session: string | null = null;
  let end = () => {};
  const update = () => {
    const { corvalenTeamSlug, controlPlaneUrl } = settings.get();
    const now = isEnabled() ? JSON.stringify([project.get().root, corvalenTeamSlug, controlPlaneUrl]) : null;
    if (now === session) return;
    session = now;
    end();
    end = now === null ? () => {} : keepInStep();
  };
  const stops = [settings.subscribe(update), project.subscribe(update)];
  update();
  return () => {
    for (const stop of stops) stop();
    end();
  };
}

function keepInStep(): () => void {
  const isAgentAtWork = () => agentRun.get().isRunning;
  let lastPass = 0;
  const tick = () => {
    if (isAgentAtWork()) return;
    lastPass = Date.now();
    void sync({ background: true });
  };
  const tickInTime = async () => {
    const isDue = Date.now() - lastPass >= PASS_UNSEEN_MS;
    if (isDue || !(await isWindowMinimized().catch(() => false))) tick();
  };
  let timer: ReturnType<typeof setInterval>;
  const begin = () => {
    clearInterval(timer);
    timer = setInterval(tickInTime, PASS_EVERY_MS);
    tick();
  };
  let wasAtWork = isAgentAtWork();
  const stops = [
    agentRun.subscribe(() => {
      const isOver = wasAtWork && !isAgentAtWork();
      wasAtWork = isAgentAtWork();
      if (isOver) begin();
    }),
    replacedFiles.subscribe(() => void loadAnew()),
    onRealtimeEvent((event) => {
      if (event.type === 'status') backgroundSync.set({ realtimeStatus: event.status });
      else tick();
    }),
  ];
  // First, since it also lets the first pass ask what was refused before.
  void connect();
  begin();
  void loadAnew();
  return () => {
    clearInterval(timer);
    for (const stop of stops) stop();
    connection += 1;
    void stopRealtime().catch(() => {});
    backgroundSync.set({ realtimeStatus: 'off' });
  };
}

let connection = 0;

/** It only makes a sync faster, so nobody has to hear why there is none. */
async function connect(): Promise<void> {
  connection += 1;
  const own = connection;
  const { enabled } = await startRealtime().catch(() => ({ enabled: false }));
  if (own === connection && !enabled) backgroundSync.set({ realtimeStatus: 'off' });
}
