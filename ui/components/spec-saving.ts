import { mergeSpec } from '../../common/specs/merge-spec.ts';
import { failureText } from '../../common/text/failure-text.ts';
import { writeSpec } from '../bridge/components.ts';
import { createStore, useStore } from '../store/store.ts';
import { keepSpecEdit, keptSpecEdit, type SpecEdit } from './kept-spec-edits.ts';

const LEFT_BEHIND = 'The window was closed before it could be.';

/** A text with edits that the spec's file doesn't hold. */
export interface UnsavedSpec extends SpecEdit {
  reason: string;
  /** Others have changed the same. Trying again puts these edits in the place of theirs. */
  hasClash: boolean;
}

/** By component name. */
const unsaved = createStore<Record<string, UnsavedSpec | undefined>>({});

let lastSave: Promise<unknown> = Promise.resolve();

/**
 * Takes what `text` changes in `before` to the file, whatever that holds by now, one edit after the other. Answers the
 * text to show from then on. Never fails: what couldn't be saved stays in it, and `useUnsavedSpec` tells why.
 */
export function saveSpec(name: string, text: string, before: string): Promise<string> {
  const saving = lastSave.then(() => save(name, text, before));
  lastSave = saving;
  return saving;
}

/** Tries again what couldn't be saved of a spec, also in the place of what others have written there. */
export async function saveAgain(name: string): Promise<string | null> {
  const open = unsaved.get()[name];
  return open ? saveSpec(name, open.text, open.text) : null;
}

export function dropUnsaved(name: string): void {
  unsaved.set({ [name]: undefined });
  keepSpecEdit(name, null);
}

/** What to show of a spec as it was just read, once everything on its way to the file has arrived. */
export async function withUnsaved(name: string, read: () => Promise<string>): Promise<string> {
  await lastSave;
  const inFile = await read();
  const kept = unsaved.get()[name] ?? keptSpecEdit(name);
  if (!kept) return inFile;
  const text = join(kept.base, kept.text, inFile);
  // It was saved after all, only nobody was there to hear of it.
  if (text === inFile) dropUnsaved(name);
  else unsaved.set({ [name]: { reason: LEFT_BEHIND, hasClash: false, ...kept, text } });
  return text;
}

export function useUnsavedSpec(name: string): UnsavedSpec | null {
  return useStore(unsaved, (now) => now[name] ?? null);
}

async function save(name: string, edited: string, before: string): Promise<string> {
  const open = unsaved.get()[name];
  const base = open?.base ?? before;
  const text = open ? join(before, edited, open.text) : edited;
  const keep = (more: Omit<UnsavedSpec, 'text'>, kept = text) => {
    unsaved.set({ [name]: { text: kept, ...more } });
    keepSpecEdit(name, { text: kept, base: more.base });
    return kept;
  };
  // The window may close before the answer comes.
  keepSpecEdit(name, { text, base });
  try {
    const saved = await writeSpec(name, text, base);
    if (!saved.ok) {
      const { now, clashes } = saved;
      return keep({ base: now, reason: clashes.join('\n'), hasClash: true }, join(base, text, now));
    }
    dropUnsaved(name);
    return saved.now ?? text;
  } catch (error) {
    return keep({ base, reason: failureText(error), hasClash: false });
  }
}

/** The newer text with an edit of an older one. One that is no YAML can't take it, and gives way. */
function join(base: string, edited: string, newer: string): string {
  try {
    return mergeSpec(base, edited, newer).text;
  } catch {
    return edited;
  }
}
