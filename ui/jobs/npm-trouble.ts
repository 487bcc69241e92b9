import type { PlatformJobEvent } from '../../common/platforms/platform-job.ts';
import { failureText } from '../../common/text/failure-text.ts';

const UNREACHABLE = /^(ECONN|ENOTFOUND|EAI_|ETIMEDOUT|ENET|EHOST|ERR_SOCKET)/;
/** Often met by a package's own set-up, of which npm says only that it failed. */
const FULL_DISK = /\b(ENOSPC|EDQUOT)\b/;

/** What stopped npm in a job's last step, for someone who can do something about it. Null where only npm can tell. */
export function npmTrouble(events: readonly PlatformJobEvent[]): string | null {
  const lastStep = events.slice(events.findLastIndex(({ type }) => type === 'step') + 1);
  const output = lastStep.flatMap((event) => (event.type === 'log' ? [event.message] : [])).join('\n');
  const told = (what: string) => new RegExp(`^npm error ${what} (.+)$`, 'm').exec(output)?.[1];
  const explain = (code: string, path?: string) =>
    failureText(Object.assign(new Error(), { code, path, syscall: 'open' })) || null;

  const fullDisk = FULL_DISK.exec(output);
  if (fullDisk) return explain(fullDisk[0], 'the packages');
  const code = told('code') ?? '';
  if (UNREACHABLE.test(code)) {
    return "The package registry can't be reached. Check this computer's internet connection, then try again.";
  }
  return explain(code, told('path'));
}
