import { ProcessFailure, type ProcessOutput } from '../process/run-process.ts';

/** As many bytes are kept of either stream of a program that checks a component. */
export const MOST_OUTPUT = 5 * 1024 * 1024;
/** Unless its platform declares another one. */
export const TIME_LIMIT_MS = 60_000;

interface CapturedRun {
  output: ProcessOutput & { exitCode: number };
  /** Why it could not be started or was stopped; null when it ended by itself. */
  stopped: string | null;
}

/** What a program has written, however it ended. */
export async function captured(run: Promise<ProcessOutput>): Promise<CapturedRun> {
  try {
    return { output: { ...(await run), exitCode: 0 }, stopped: null };
  } catch (error) {
    if (!(error instanceof ProcessFailure)) throw error;
    const { stdout, stderr, code, message } = error;
    return typeof code === 'number'
      ? { output: { stdout, stderr, exitCode: code }, stopped: null }
      : { output: { stdout, stderr, exitCode: 1 }, stopped: message };
  }
}
