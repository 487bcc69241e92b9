import { isRecord } from '../../common/values/records.ts';
import { project } from '../workspace/project.ts';

/** An edit on its way to a spec's file: the whole text, and what it was made in. */
export interface SpecEdit {
  text: string;
  base: string;
}

/** Keeps an edit beyond the window until it is saved; null once it is. */
export function keepSpecEdit(name: string, edit: SpecEdit | null): void {
  try {
    if (edit) localStorage.setItem(keyOf(name), JSON.stringify({ text: edit.text, base: edit.base }));
    else localStorage.removeItem(keyOf(name));
  } catch {
    // The storage is full: the edit lasts as long as the window.
  }
}

export function keptSpecEdit(name: string): SpecEdit | null {
  try {
    const edit: unknown = JSON.parse(localStorage.getItem(keyOf(name)) ?? 'null');
    return isRecord(edit) ? (edit as unknown as SpecEdit) : null;
  } catch {
    return null;
  }
}

const keyOf = (name: string) => `corvalen:unsaved-spec:v1:${project.get().root}:${name}`;
