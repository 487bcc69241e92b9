import { ProcessFailure, type ProcessOutput } from '../process/run-process.ts';

/** Of every program that checks a component, in bytes of either stream. */
export const MOST_OUTPUT = 5 * 1024 * 1024;
/** Unless its platform declares another one. */
export const TIME_LIMIT_MS = 60_000;

export interface CapturedRun {
  output: ProcessOutput & { exitCode: number };
  /** Why it was stopped from here; null when it ended by itself. */
  stopped: string | null;
}

/** What a program has written, however it ended. */
export async function captured(run: Promise<ProcessOutput>): Promise<CapturedRun> {
  try {
    return { output: { ...(await run), exitCode: 0 }, stopped: null };
  } catch (error) {
    if (!(error instanceof ProcessFailure)) throw error;
    const { stdout, stderr, code, killed, message } = error;
    const exitCode = typeof code === 'number' ? code : 1;
    return { output: { stdout, stderr, exitCode }, stopped: killed ? message : null };
  }
}
