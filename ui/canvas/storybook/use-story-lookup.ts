import { useEffect, useEffectEvent, useState } from 'react';
import { findEntry, type ShownEntry } from './story-lookup.ts';

export type StoryLookup =
  | { kind: 'loading' }
  | { kind: 'missing' }
  | { kind: 'not ours' }
  /** Without an index the entry is a guess. */
  | { kind: 'ready'; entry: ShownEntry; hasIndex: boolean };

/** Looks a component up in a Storybook's index, again whenever one of the arguments changes. */
export function useStoryLookup(root: string, componentName: string, docsId: string, ...occasions: unknown[]) {
  const [lookup, setLookup] = useState<StoryLookup>({ kind: 'loading' });
  useEffect(() => {
    if (!componentName) return;
    setLookup({ kind: 'loading' });
    const cancel = new AbortController();
    lookUp(root, componentName, docsId, cancel.signal).then((found) => {
      if (!cancel.signal.aborted) setLookup(found);
    });
    return () => cancel.abort();
  }, [root, componentName, docsId, ...occasions]);
  return lookup;
}

const NEXT_LOOK = 2000;

/**
 * Tells once a Storybook has what it lacked: its index, as after a broken story was mended, or the component's entry,
 * which follows the component's file a while later. Null for what lacks nothing.
 */
export function useLaterIndex(root: string, lacks: ((index: unknown) => boolean) | null, onThere: () => void) {
  const look = useEffectEvent(async (signal: AbortSignal) => {
    const response = await fetch(`${root}/index.json`, { signal });
    if (response.ok && !lacks?.(await response.json()) && !signal.aborted) onThere();
  });
  const isAwaited = lacks !== null;
  useEffect(() => {
    if (!isAwaited) return;
    const cancel = new AbortController();
    // Storybook keeps its index, or the failure, until a file changes, so that asking again costs it nothing.
    const timer = setInterval(() => look(cancel.signal).catch(() => {}), NEXT_LOOK);
    return () => {
      clearInterval(timer);
      cancel.abort();
    };
  }, [isAwaited]);
}

async function lookUp(root: string, componentName: string, docsId: string, signal: AbortSignal): Promise<StoryLookup> {
  try {
    const response = await fetch(`${root}/index.json`, { signal });
    if (!response.ok) throw new Error(response.statusText);
    const entry = findEntry(await response.json(), componentName, docsId);
    return entry ? { kind: 'ready', entry, hasIndex: true } : { kind: 'missing' };
  } catch {
    return { kind: 'ready', entry: { viewMode: 'docs', id: docsId }, hasIndex: false };
  }
}
