/** The set-up of a platform or a whole project, which takes minutes and reports as it goes. */

export type PlatformJobStatus = 'queued' | 'running' | 'success' | 'failed';

export interface PlatformJob {
  id: string;
  platformId: string;
  status: PlatformJobStatus;
  /** Everything reported so far, in order. */
  logs: PlatformJobEvent[];
  /** Why the job failed. */
  error?: string;
}

/** `ts` is in epoch milliseconds. */
export type PlatformJobEvent = PlatformJobNews & { ts: number };

export type PlatformJobNews =
  | { type: 'step'; step: string }
  | { type: 'log'; stream: 'stdout' | 'stderr'; message: string }
  | { type: 'status'; status: PlatformJobStatus; message?: string }
  | { type: 'error'; message: string };
