/*
 * Puts a small shell script in the place of the program that opens addresses, by way of an
 * environment variable. The script writes its argument to a file, and the returned function waits
 * for that file.
 */
import { chmod, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished, vi } from 'vitest';

/** Stands in for the system's opener and answers the address that it was given. */
export async function watchOpener(): Promise<() => Promise<string>> {
  const folder = await mkdtemp(join(tmpdir(), 'corvalen-opener-'));
  const [program, opened] = [join(folder, 'open'), join(folder, 'opened')];
  // Written under another name and then moved, so that a reader never gets half an address.
  await writeFile(program, `#!/bin/sh\nprintf %s "$1" > "${opened}.part" && mv "${opened}.part" "${opened}"\n`);
  await chmod(program, 0o755);
  vi.stubEnv('CORVALEN_OPEN_COMMAND', program);
  onTestFinished(async () => {
    vi.unstubAllEnvs();
    await rm(folder, { recursive: true });
  });
  return async () => {
    return vi.waitFor(() => readFile(opened, 'utf8'));
  };
}
