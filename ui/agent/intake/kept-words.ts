/** What is typed into the intake and not sent yet waits while something else is in front, and outlives the window. */
import { isRecord } from '../../../common/values/records.ts';
import { project } from '../../workspace/project.ts';
import type { IntakeMode } from '../intake-prompt.ts';

export interface IntakeWords {
  mode: IntakeMode | null;
  /** The name of something new, as far as it is typed. */
  name: string;
  description: string;
  focus: string | null;
  /** What shall change, in the designer's words. */
  detail: string;
  why: string;
}

const storageKey = () => `corvalen:intake:v1:${project.get().root}`;

/** By what they are about: an artifact that is to be changed, or "" for whatever is new. */
export function createKeptWords() {
  const all = new Map(Object.entries(stored()));
  let before = '';
  return {
    of: (about: string): Partial<IntakeWords> => all.get(about) ?? {},
    keep(about: string, { mode, name, description, focus, detail, why }: IntakeWords): void {
      const texts = about === '' ? { name, description, why } : { detail, why };
      const now = JSON.stringify([about, texts, focus]);
      // Most changes of the intake are none of its words, which may have been sent by now.
      if (now === before) return;
      before = now;
      if (Object.values(texts).every((text) => text.trim() === '')) all.delete(about);
      else all.set(about, { ...texts, ...(about === '' ? { mode: mode ?? all.get(about)?.mode ?? null } : { focus }) });
      store(all);
    },
    drop(about: string): void {
      all.delete(about);
      store(all);
    },
  };
}

function stored(): Record<string, Partial<IntakeWords>> {
  try {
    const words: unknown = JSON.parse(localStorage.getItem(storageKey()) ?? '{}');
    return isRecord(words) ? (words as Record<string, Partial<IntakeWords>>) : {};
  } catch {
    return {};
  }
}

function store(words: ReadonlyMap<string, Partial<IntakeWords>>): void {
  if (project.get().root === null) return;
  try {
    localStorage.setItem(storageKey(), JSON.stringify(Object.fromEntries(words)));
  } catch {
    // The storage is full: they last as long as the window.
  }
}
