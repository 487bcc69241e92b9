import { join } from 'node:path';
import { gt, inc, rcompare, valid } from 'semver';
import type { ReleaseSuggestion } from '../../common/releases/releases.ts';
import { fieldsOf } from '../../common/values/records.ts';
import { readJsonLeniently } from '../files/json-file.ts';
import { getPlatformContext, listSyncablePlatforms } from '../layout/platform-context.ts';

/**
 * A library may have been published before it came here. The version in its package.json is then taken, and its users
 * would never get a lower one.
 */
export async function suggestFirstVersion(
  projectRoot: string,
  suggestion: ReleaseSuggestion,
): Promise<ReleaseSuggestion> {
  const { previousVersion, suggestedVersion } = suggestion;
  if (previousVersion !== null || !valid(suggestedVersion)) return suggestion;
  const versions = (await listSyncablePlatforms(projectRoot)).map(async (id) => {
    const { dsLibDir } = await getPlatformContext(projectRoot, id);
    const { version } = fieldsOf(await readJsonLeniently(join(dsLibDir, 'package.json')));
    return valid(String(version)) ?? [];
  });
  const [newest] = (await Promise.all(versions)).flat().sort(rcompare);
  const next = newest && inc(newest, 'minor');
  return next && gt(next, suggestedVersion) ? { ...suggestion, suggestedVersion: next } : suggestion;
}
