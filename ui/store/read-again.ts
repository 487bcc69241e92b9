import { useEffect, useRef, useState } from 'react';

/**
 * One read at a time, so that a late answer never overwrites a newer one. Whoever asks during one waits for the next,
 * which sees what has changed meanwhile.
 */
export function oneAtATime(read: () => Promise<unknown>): () => Promise<void> {
  let running: Promise<void> | null = null;
  let next: Promise<void> | null = null;
  const begin = (): Promise<void> => {
    next = null;
    running = read().then(end, end);
    return running;
  };
  const end = () => {
    running = null;
  };
  return () => {
    if (!running) return begin();
    next ??= running.then(begin);
    return next;
  };
}

/**
 * Keeps what a screen shows true: `read` is called again whenever one of the occasions changes, and when the user comes
 * back to the window. The first time is the caller's. Answers how to read it now.
 */
export function useReadAgain(read: () => Promise<unknown>, ...occasions: unknown[]): () => Promise<void> {
  const newest = useRef(read);
  useEffect(() => {
    newest.current = read;
  });
  const [readNow] = useState(() => oneAtATime(() => newest.current()));
  const isFirst = useRef(true);
  useEffect(() => {
    if (!isFirst.current) void readNow();
    isFirst.current = false;
  }, [readNow, ...occasions]);
  useEffect(() => {
    window.addEventListener('focus', readNow);
    return () => window.removeEventListener('focus', readNow);
  }, [readNow]);
  return readNow;
}
