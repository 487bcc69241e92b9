/*
 * Stores for each project whether git is switched on, in `.corvalen/git.json`, and reads it back.
 * Null means that no valid choice is stored, which is not the same as `disabled`.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { GitAnswer, GitMode } from '../../common/project/git.ts';
import { isRecord } from '../../common/values/records.ts';
import { readJsonLeniently, writeJson } from '../files/json-file.ts';
import { ensureCorvalenIgnored } from '../layout/ignored-folders.ts';
import { readSettings } from '../settings/settings-store.ts';
import { attempt, type Repository } from './git-command.ts';
import { keepOwnFilesOut } from './repository/own-files.ts';
import { isInWorkTree } from './status.ts';

export async function readProjectMode(projectRoot: string): Promise<GitMode | null> {
  const stored = await readJsonLeniently(modeFile(projectRoot));
  const mode = isRecord(stored) ? stored.mode : null;
  return mode === 'enabled' || mode === 'disabled' ? mode : null;
}

/** As the project says, else as the settings of an older release said for every project. */
export async function projectMode(projectRoot: string): Promise<GitMode | null> {
  // A file that exists decides alone: if its mode is neither of the two, the answer is null and
  // the old settings aren't asked.
  if (existsSync(modeFile(projectRoot))) return readProjectMode(projectRoot);
  // An old `false` also gives null, so it doesn't count as a choice against git.
  return (await readSettings()).gitEnabled === true ? 'enabled' : null;
}

export function writeProjectMode(repository: Repository, mode: GitMode): Promise<GitAnswer> {
  return attempt(async () => {
    // The ignore rules come before the file is written, so git doesn't see it as new in between.
    if (mode === 'enabled' && (await isInWorkTree(repository))) {
      await ensureCorvalenIgnored(repository.folder);
      await keepOwnFilesOut(repository);
    }
    await writeJson(modeFile(repository.folder), { mode });
    return { ok: true };
  });
}

function modeFile(projectRoot: string): string {
  return join(projectRoot, '.corvalen', 'git.json');
}
