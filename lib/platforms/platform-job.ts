import { once } from 'node:events';
import type { Readable } from 'node:stream';
import type { EventWindow } from '../../common/desktop/desktop-shell.ts';
import type { PlatformJob, PlatformJobNews, PlatformJobStatus } from '../../common/platforms/platform-job.ts';
import { failureText } from '../../common/text/failure-text.ts';
import { checkedInstall } from '../process/checked-install.ts';
import { spawnNpm, spawnNpx } from '../process/spawn-utils.ts';
import { followOutput } from './command-log.ts';

export interface RunningJob extends PlatformJob {
  /** Hears of the job. */
  readonly window: EventWindow;
}

/** Every job of this process. */
const platformJobs = new Map<string, RunningJob>();

/** Nobody can answer a question, and no browser is needed to set a library up. */
const ENVIRONMENT = {
  FORCE_COLOR: '0',
  CI: '1',
  PLAYWRIGHT_SKIP_BROWSER_DOWNLOAD: '1',
  STORYBOOK_DISABLE_TELEMETRY: '1',
  npm_config_loglevel: 'http',
  npm_config_audit: 'false',
  npm_config_fund: 'false',
  npm_config_update_notifier: 'false',
};

/**
 * Creates a job and answers it before its work begins: the caller's reply, with the job's id, then reaches the page
 * before the first event. `work` answers the message that the job closes with.
 */
export function startPlatformJob(
  platformId: string,
  window: EventWindow,
  work: (job: RunningJob) => Promise<string>,
): RunningJob {
  const job = createPlatformJob(platformId, window);
  // The reply leaves in microtasks.
  setImmediate(async () => {
    try {
      setJobStatus(job, 'success', await work(job));
    } catch (error) {
      const message = failureText(error);
      job.error = message;
      setJobStatus(job, 'failed', message);
      pushJobEvent(job, { type: 'error', message });
    }
  });
  return job;
}

export function createPlatformJob(platformId: string, window: EventWindow): RunningJob {
  const id = `job-${Date.now()}-${Math.random().toString(36).slice(2, 8).padEnd(6, '0')}`;
  const job: RunningJob = { id, platformId, status: 'queued', logs: [], window };
  platformJobs.set(id, job);
  return job;
}

export function pushJobEvent(job: RunningJob, news: PlatformJobNews): void {
  const event = { ...news, ts: Date.now() };
  job.logs.push(event);
  job.window.send(`platform-job:${job.id}`, event);
}

export function setJobStatus(job: RunningJob, status: PlatformJobStatus, message?: string): void {
  job.status = status;
  pushJobEvent(job, { type: 'status', status, ...(message && { message }) });
}

/** Runs a step of the job, however long it takes, and shows its output in the job's log. */
export async function runCommand(
  job: RunningJob,
  step: string,
  command: 'npm' | 'npx',
  args: readonly string[],
  options: { cwd: string; env?: Record<string, string> },
): Promise<void> {
  pushJobEvent(job, { type: 'step', step });
  const run = async () => {
    const child = { npm: spawnNpm, npx: spawnNpx }[command](args, {
      cwd: options.cwd,
      env: { ...process.env, ...ENVIRONMENT, ...options.env },
      stdio: ['ignore', 'pipe', 'pipe'],
    });
    const written = { stdout: '', stderr: '' };
    for (const stream of ['stdout', 'stderr'] as const) {
      followOutput(child[stream] as Readable, (message) => {
        written[stream] += `${message}\n`;
        pushJobEvent(job, { type: 'log', stream, message });
      });
    }
    const [code, signal] = await once(child, 'close');
    if (code === 0) return written;
    const end = signal ? `was ended by ${signal}` : `exited with code ${code}`;
    throw new Error(`${command} ${args.join(' ')} ${end}`);
  };
  await (command === 'npm' && args[0] === 'install' ? checkedInstall(options.cwd, run) : run());
}
