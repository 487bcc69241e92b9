/**
 * Does the work on every entry, at most `limit` at once, and answers the results in the order of the entries. The first
 * failure is the whole call's; nothing further is begun after it.
 */
export async function inParallel<Entry, Result>(
  limit: number,
  entries: readonly Entry[],
  work: (entry: Entry, index: number) => Promise<Result>,
): Promise<Result[]> {
  const results: Result[] = [];
  let next = 0;
  let hasFailed = false;
  const workers = Array.from({ length: Math.min(limit, entries.length) }, async () => {
    while (next < entries.length && !hasFailed) {
      const index = next;
      next += 1;
      try {
        results[index] = await work(entries[index] as Entry, index);
      } catch (error) {
        hasFailed = true;
        throw error;
      }
    }
  });
  await Promise.all(workers);
  return results;
}
