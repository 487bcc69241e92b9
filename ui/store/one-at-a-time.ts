/**
 * One read at a time, so that a late answer never overwrites a newer one. Whoever asks during one waits for the next,
 * which sees what has changed meanwhile.
 */
export function oneAtATime(read: () => Promise<unknown>): () => Promise<void> {
  let running: Promise<void> | null = null;
  let next: Promise<void> | null = null;
  const end = () => {
    running = null;
  };
  const begin = (): Promise<void> => {
    next = null;
    running = read().then(end, end);
    return running;
  };
  return () => {
    if (!running) return begin();
    next ??= running.then(begin);
    return next;
  };
}
