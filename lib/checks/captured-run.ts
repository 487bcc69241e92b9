import { ProcessFailure, type ProcessOutput } from '../process/run-process.ts';

/** Of every program that checks a component, in bytes of either stream. */
export const MOST_OUTPUT = 5 * 1024 * 1024;
/** Unless its platform declares another one. */
export const TIME_LIMIT_MS = 60_000;

/** What a program has written, however it ended. */
export async function captured(run: Promise<ProcessOutput>): Promise<ProcessOutput & { exitCode: number }> {
  try {
    return { ...(await run), exitCode: 0 };
  } catch (error) {
    if (!(error instanceof ProcessFailure)) throw error;
    const { stdout, stderr, code } = error;
    return { stdout, stderr, exitCode: typeof code === 'number' ? code : 1 };
  }
}
