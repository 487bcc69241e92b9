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

/** Tells once a Storybook that runs without an index has one, as after its broken story was mended. */
export function useReturningIndex(root: string, isMissing: boolean, onReturn: () => void) {
  const tell = useEffectEvent(onReturn);
  useEffect(() => {
    if (!isMissing) return;
    const cancel = new AbortController();
    // Storybook keeps the failure until a file changes, so that asking again costs it nothing.
    const timer = setInterval(async () => {
      const response = await fetch(`${root}/index.json`, { signal: cancel.signal }).catch(() => null);
      if (response?.ok && !cancel.signal.aborted) tell();
    }, NEXT_LOOK);
    return () => {
      clearInterval(timer);
      cancel.abort();
    };
  }, [root, isMissing]);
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
