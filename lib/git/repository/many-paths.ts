/** Thousands of paths don't fit into one command. */
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { inTemporaryFolder } from '../../files/folders.ts';

const MOST_AT_ONCE = 500;

/** For commands that take a list on the disk. `run` gets the options that name it. */
export function withPathList<Answer>(paths: string[], run: (options: string[]) => Promise<Answer>): Promise<Answer> {
  return inTemporaryFolder('corvalen-git-', async (folder) => {
    const list = join(folder, 'paths');
    await writeFile(list, paths.join('\0'));
    return run([`--pathspec-from-file=${list}`, '--pathspec-file-nul']);
  });
}

/** For all others. Answers what git says of all paths, one after the other. */
export async function inBatches(paths: string[], ask: (batch: string[]) => Promise<string[]>): Promise<string[]> {
  const said: string[] = [];
  for (let start = 0; start < paths.length; start += MOST_AT_ONCE) {
    said.push(...(await ask(paths.slice(start, start + MOST_AT_ONCE))));
  }
  return said;
}
