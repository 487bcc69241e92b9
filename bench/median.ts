export function median(times: number[]): number {
  return times.toSorted((one, other) => one - other)[Math.floor(times.length / 2)] ?? 0;
}

/** The median time of each, in milliseconds. Each prepares what it then runs. They take turns, so that a busy moment of the machine meets them all. */
export async function measureInTurns(
  rounds: number,
  cases: Record<string, () => Promise<() => Promise<unknown>>>,
): Promise<Record<string, number>> {
  const samples = new Map<string, number[]>();
  for (let round = 0; round <= rounds; round += 1) {
    for (const [name, prepare] of Object.entries(cases)) {
      const run = await prepare();
      const start = performance.now();
      await run();
      // The first round only warms the file cache.
      if (round > 0) samples.set(name, [...(samples.get(name) ?? []), performance.now() - start]);
    }
  }
  return Object.fromEntries([...samples].map(([name, all]) => [name, median(all)]));
}
