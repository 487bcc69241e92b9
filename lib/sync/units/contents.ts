/** Fetches the cloud's contents, several at once, and none that was here already. */
import type { CopyProgress } from '../../../common/sync/branches.ts';
import { inParallel } from '../../../common/values/in-parallel.ts';
import type { Content } from '../../files/content.ts';
import { holds, isSentAs, type Reading } from '../../library/unit-content.ts';
import type { FoundSpec } from '../../library/unit-specs.ts';
import type { Head } from './unit-decision.ts';

type Download = (sha: string) => Promise<Content>;

const AT_ONCE = 40;
const MOST_KEPT = 64 * 1024 * 1024;

/** What a folder has fetched, or has given way there, the newest last: the way back to a branch needs it again. */
const kept = new Map<string, Content>();
let size = 0;

export function keepContent(projectRoot: string, sha: string, content: Content): void {
  const key = placeOf(projectRoot, sha);
  size += content.length - (kept.get(key)?.length ?? 0);
  kept.delete(key);
  kept.set(key, content);
  for (const [oldest, { length }] of kept) {
    if (size <= MOST_KEPT) return;
    kept.delete(oldest);
    size -= length;
  }
}

export function sparing(projectRoot: string, download: Download): Download {
  return async (sha) => {
    const content = kept.get(placeOf(projectRoot, sha)) ?? (await download(sha));
    keepContent(projectRoot, sha, content);
    return content;
  };
}

const placeOf = (projectRoot: string, sha: string) => `${sha} ${projectRoot}`;

/** What a version has and this disk hasn't, or has otherwise. */
export function lackingHere(
  { manifest, specSha }: Pick<Head, 'manifest' | 'specSha'>,
  here: Reading | undefined,
  spec: FoundSpec | null | undefined,
): string[] {
  const files = Object.entries(manifest).flatMap(([key, sha]) => (isSentAs(here?.get(key), sha) ? [] : [sha]));
  return specSha === null || holds(spec ?? undefined, specSha) ? files : [...files, specSha];
}

/** Each once. */
export async function fetchContents(
  shas: Iterable<string>,
  download: Download,
  onProgress: (progress: CopyProgress) => void = () => {},
): Promise<Map<string, Content>> {
  const needed = [...new Set(shas)];
  let done = 0;
  const contents = await inParallel(AT_ONCE, needed, async (sha) => {
    const content = await download(sha);
    done += 1;
    onProgress({ step: 'fetching', done, total: needed.length });
    return [sha, content] as const;
  });
  return new Map(contents);
}
