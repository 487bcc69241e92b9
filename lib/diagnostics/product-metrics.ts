import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import {
  type DiagnosticsChoice,
  type DiagnosticsPreferences,
  NAMES,
  type ProductEventName,
  WORKFLOWS,
} from '../../common/account/product-metrics-types.ts';
import { isRecord } from '../../common/values/records.ts';
import { writeFileAtomic } from '../files/atomic-file.ts';
import { readJsonLeniently } from '../files/json-file.ts';
import { closeAtQuit } from '../process/quitting.ts';
import { configureCrashReporting, crashReportingConfigured, type RunningRelease } from './crash-reporting.ts';
import { isFresh, type ProductEvent, sessionHash, uploadBatch } from './event-upload.ts';

const MAX_QUEUE = 500;
const UPLOAD_INTERVAL_MS = 30_000;
const MAX_DURATION_MS = 24 * 60 * 60 * 1000;

/** Kept in `beta-metrics.json`. Nothing is written before the user has chosen. */
interface DiagnosticsState extends DiagnosticsChoice {
  chosen: boolean;
  /** Renewed whenever usage sharing is turned off, so that later events can't be linked to earlier ones. */
  installationId: string;
  /** For the current installation id. */
  firstLaunchRecorded: boolean;
  /** Oldest first. */
  queue: ProductEvent[];
  /** The version that ran in the last session that shared usage. */
  lastVersion?: string;
}

export interface EventDetails {
  durationMs?: number;
  workflow?: string;
}

/** The user's choice about diagnostics, and the usage events that it allows. */
export class ProductMetrics {
  private readonly file: string;
  private readonly release: RunningRelease;
  private readonly state: DiagnosticsState;
  private readonly sessionId = randomUUID();
  private uploadError = false;
  /** The last write of the state failed: the file may still hold a choice that the user took back. */
  private isUnsaved = false;
  /** Events enter the queue in the order in which they happened, though each waits for the settings. */
  private recording: Promise<void> = Promise.resolve();
  private upload: AbortController | null = null;
  private timer: NodeJS.Timeout | undefined;

  /** Reads the kept state, and applies the choice about error reports. */
  static async load(folder: string, release: RunningRelease): Promise<ProductMetrics> {
    const file = join(folder, 'beta-metrics.json');
    const state = acceptedState(await readJsonLeniently(file)) ?? {
      chosen: false,
      usageEnabled: false,
      errorsEnabled: false,
      installationId: randomUUID(),
      firstLaunchRecorded: false,
      queue: [],
    };
    await configureCrashReporting(state.errorsEnabled, release);
    return new ProductMetrics(file, release, state);
  }

  private constructor(file: string, release: RunningRelease, state: DiagnosticsState) {
    this.file = file;
    this.release = release;
    this.state = state;
  }

  /** Begins a session and uploads from then on. */
  start(): void {
    this.startSession();
    this.timer = setInterval(() => {
      void this.saveAgain();
      void this.flush();
    }, UPLOAD_INTERVAL_MS).unref();
    closeAtQuit(() => this.stop());
    void this.flush();
  }

  /** What is queued waits for the next start. Resolves once everything recorded is. */
  async stop(): Promise<void> {
    clearInterval(this.timer);
    this.upload?.abort();
    await this.recording;
    await this.saveAgain();
  }

  async preferences(): Promise<DiagnosticsPreferences> {
    const isConfigured = await crashReportingConfigured();
    const { chosen, usageEnabled, errorsEnabled, queue } = this.state;
    return {
      chosen,
      usageEnabled,
      errorsEnabled,
      crashReportingConfigured: isConfigured,
      uploadError: this.uploadError,
      isUnsaved: this.isUnsaved,
      queued: queue.length,
    };
  }

  /** Fails when the choice can't be saved. It holds all the same, and is saved as soon as that is possible. */
  async configure({ usageEnabled, errorsEnabled }: DiagnosticsChoice): Promise<void> {
    const begins = usageEnabled && !this.state.usageEnabled;
    Object.assign(this.state, { chosen: true, usageEnabled, errorsEnabled });
    if (!usageEnabled) this.forget();
    await configureCrashReporting(errorsEnabled, this.release);
    const saved = this.save();
    if (begins) this.startSession();
    void this.flush();
    await saved;
  }

  /** Returns at once. */
  track(name: string, { durationMs, workflow }: EventDetails = {}): void {
    if (!this.state.usageEnabled || !isOneOf(NAMES, name)) return;
    const occurredAt = new Date().toISOString();
    const { installationId } = this.state;
    this.record(async () => {
      const authHash = await sessionHash();
      if (!this.isConsentOf(installationId)) return;
      const event: ProductEvent = {
        id: randomUUID(),
        installation_id: installationId,
        session_id: this.sessionId,
        name,
        platform: `${process.platform}-${process.arch}`,
        app_version: this.release.version,
        occurred_at: occurredAt,
        source: 'desktop',
        ...(authHash && { authHash }),
        ...(Number.isFinite(durationMs) && { duration_ms: wholeMilliseconds(durationMs as number) }),
        ...(isOneOf(WORKFLOWS, workflow) && { workflow }),
      };
      this.state.queue = [...this.state.queue, event].slice(-MAX_QUEUE);
      await this.save();
    });
  }

  /** Uploads one batch. Never fails. */
  async flush(): Promise<void> {
    if (this.upload || !this.state.usageEnabled) return;
    const upload = new AbortController();
    this.upload = upload;
    try {
      await this.recording;
      this.state.queue = this.state.queue.filter(isFresh);
      if (this.state.queue.length === 0) return;
      const accepted = await uploadBatch(this.state.queue, upload.signal);
      this.state.queue = this.state.queue.filter(({ id }) => !accepted.has(id));
      this.uploadError = false;
      await this.save();
    } catch {
      // An upload that was called off has nothing left to wait for.
      this.uploadError = !upload.signal.aborted;
    } finally {
      this.upload = null;
    }
  }

  private startSession(): void {
    const { usageEnabled, firstLaunchRecorded, lastVersion, installationId } = this.state;
    if (!usageEnabled) return;
    const { version } = this.release;
    if (!firstLaunchRecorded) this.track('first_launch');
    this.track('app_opened');
    if (lastVersion && lastVersion !== version) this.track('update_installed', { workflow: 'update' });
    this.record(async () => {
      if (!this.isConsentOf(installationId)) return;
      Object.assign(this.state, { firstLaunchRecorded: true, lastVersion: version });
      await this.save();
    });
  }

  private record(step: () => Promise<void>): void {
    this.recording = this.recording.then(step).catch(() => {
      this.uploadError = true;
    });
  }

  /** Whether the user still shares usage, without a break since then. */
  private isConsentOf(installationId: string): boolean {
    return this.state.usageEnabled && this.state.installationId === installationId;
  }

  private forget(): void {
    this.upload?.abort();
    this.uploadError = false;
    Object.assign(this.state, { queue: [], installationId: randomUUID(), firstLaunchRecorded: false });
  }

  private async save(): Promise<void> {
    try {
      await writeFileAtomic(this.file, JSON.stringify(this.state), { mode: 0o600 });
      this.isUnsaved = false;
    } catch (error) {
      this.isUnsaved = true;
      throw error;
    }
  }

  private async saveAgain(): Promise<void> {
    if (this.isUnsaved) await this.save().catch(() => {});
  }
}

let current: ProductMetrics | null = null;

/** Before anything else of the application, so that its first failure is treated as the user chose. */
export async function setUpDiagnostics(folder: string, release: RunningRelease): Promise<ProductMetrics> {
  current = await ProductMetrics.load(folder, release);
  return current;
}

export function productMetrics(): ProductMetrics {
  if (!current) throw new Error('The diagnostics are not set up yet.');
  return current;
}

/** Records a usage event if the user shares them. Never fails and never waits. */
export function trackProductEvent(name: ProductEventName, details?: EventDetails): void {
  current?.track(name, details);
}

function acceptedState(stored: unknown): DiagnosticsState | null {
  if (!isRecord(stored)) return null;
  const { chosen, usageEnabled, errorsEnabled, installationId, queue } = stored;
  const isAccepted =
    [chosen, usageEnabled, errorsEnabled].every((value) => typeof value === 'boolean') &&
    typeof installationId === 'string' &&
    /^[\da-f-]{36}$/i.test(installationId) &&
    Array.isArray(queue);
  if (!isAccepted) return null;
  return { ...stored, queue: queue.filter(isRecord).slice(-MAX_QUEUE) } as unknown as DiagnosticsState;
}

function wholeMilliseconds(duration: number): number {
  return Math.min(MAX_DURATION_MS, Math.max(0, Math.round(duration)));
}

function isOneOf<Value>(list: readonly Value[], value: unknown): value is Value {
  return list.includes(value as Value);
}
