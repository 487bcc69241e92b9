import { useEffect, useState } from 'react';
import { findEntry, type ShownEntry } from './story-lookup.ts';
import { failureReason } from './storybook-log.ts';

export type StoryLookup =
  | { kind: 'loading' }
  | { kind: 'missing' }
  /** Without an index the entry is a guess; `complaint` is what Storybook answered in place of it. */
  | { kind: 'ready'; entry: ShownEntry; hasIndex: boolean; complaint: string | null };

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

async function lookUp(root: string, componentName: string, docsId: string, signal: AbortSignal): Promise<StoryLookup> {
  const guess = (complaint: string | null): StoryLookup => ({
    kind: 'ready',
    entry: { viewMode: 'docs', id: docsId },
    hasIndex: false,
    complaint,
  });
  try {
    const response = await fetch(`${root}/index.json`, { signal });
    // A story that can't be parsed takes the whole index with it.
    if (response.status === 500) return guess(failureReason([await response.text()]));
    if (!response.ok) return guess(null);
    const entry = findEntry(await response.json(), componentName, docsId);
    return entry ? { kind: 'ready', entry, hasIndex: true, complaint: null } : { kind: 'missing' };
  } catch {
    return guess(null);
  }
}
