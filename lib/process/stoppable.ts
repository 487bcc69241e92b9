/** Work that whoever asked for it can stop, by a name of its own. */
const stops = new Map<string, AbortController>();

/** Without a name nobody can stop it. */
export async function stoppable<Answer>(
  name: string | undefined,
  work: (signal?: AbortSignal) => Promise<Answer>,
): Promise<Answer> {
  if (name === undefined) return work();
  try {
    return await work(stopOf(name).signal);
  } finally {
    stops.delete(name);
  }
}

/** Ends the work of this name, also where it was asked for and hasn't begun yet. */
export function stopWork(name: string): void {
  stopOf(name).abort();
}

function stopOf(name: string): AbortController {
  const stop = stops.get(name) ?? new AbortController();
  stops.set(name, stop);
  return stop;
}
