/** The system guidance as it is being edited. The file changes only by a save. */

import { useEffect } from 'react';
import { SYSTEM_GUIDANCE_FILENAME, type SystemGuidance } from '../../common/project/system-guidance.ts';
import { failureText } from '../../common/text/failure-text.ts';
import { mergeChange } from '../../common/values/merge-change.ts';
import { deleteSystemGuidance, readSystemGuidance, writeSystemGuidance } from '../bridge/guidance.ts';
import { createStore, createTurns, useStore } from '../store/store.ts';
import { replacedFiles } from '../workspace/library-files.ts';

export interface GuidanceDraft {
  /** Null while the project has none. */
  draft: SystemGuidance | null;
  /** What the file held when it was last read or saved. */
  stored: SystemGuidance | null;
  /** Why a file that is there can't be read. */
  fault: string | null;
  isLoading: boolean;
  isSaving: boolean;
  isDirty: boolean;
  /** The last save that went well; another object each time. */
  saved: object | null;
  error: string | null;
}

export const UNREAD_GUIDANCE: GuidanceDraft = {
  draft: null,
  stored: null,
  fault: null,
  isLoading: true,
  isSaving: false,
  isDirty: false,
  saved: null,
  error: null,
};

export const guidanceDraft = createStore(UNREAD_GUIDANCE);

type RowList = 'principles' | 'decisions';

/** Rows that the file still has, the one that was removed last at the end. */
let removed: { list: RowList; place: number; row: unknown }[] = [];

const STARTING_DOCUMENT: SystemGuidance = {
  specVersion: 1,
  intent: '',
  principles: [],
  conventions: {
    sizes: ['sm', 'md', 'lg'],
    events: 'past-tense — changed, dismissed; never onChanging',
    controlled: 'controlled-with-uncontrolled-fallback',
    naming: 'PascalCase nouns; sub-components ParentChild (AccordionItem)',
  },
  accessibility: { conformance: 'WCAG 2.2 AA' },
  decisions: [],
};

const turn = createTurns();

/** Takes the file's text in place of the draft. */
export async function refreshGuidance(): Promise<void> {
  const isNewest = turn();
  const before = guidanceDraft.get().draft;
  guidanceDraft.set({ isLoading: true, error: null });
  try {
    const { guidance, fault = null } = await readSystemGuidance();
    if (!isNewest()) return;
    // What was typed meanwhile stays, and is compared with the newer file.
    const isUntouched = guidanceDraft.get().draft === before;
    guidanceDraft.set({ stored: guidance, fault, ...(isUntouched && { draft: guidance, isDirty: false }) });
    if (isUntouched) removed = [];
  } catch (reason) {
    if (isNewest()) guidanceDraft.set({ error: failureText(reason) });
  }
  if (isNewest()) guidanceDraft.set({ isLoading: false });
}

/** Reads the file now, and whenever others may have changed it. An edit stays. Answers how to end that. */
export function followGuidance(): () => void {
  const read = () => {
    if (!guidanceDraft.get().isDirty) void refreshGuidance();
  };
  const comeBack = () => {
    const { error, stored } = guidanceDraft.get();
    // What failed here may be what the user comes back for.
    if (!error || !stored) read();
  };
  read();
  const stop = replacedFiles.subscribe(read);
  window.addEventListener('focus', comeBack);
  return () => {
    stop();
    window.removeEventListener('focus', comeBack);
  };
}

/** The sizes that the design system allows, for as long as a screen asks. */
export function useSizeScale(): string[] | undefined {
  useEffect(followGuidance, []);
  return useStore(guidanceDraft, (now) => now.stored?.conventions?.sizes);
}

export function updateGuidance(change: Partial<SystemGuidance>): void {
  const { draft } = guidanceDraft.get();
  if (draft) guidanceDraft.set({ draft: { ...draft, ...change }, isDirty: true });
}

export function removeRow(list: RowList, place: number): void {
  const rows = guidanceDraft.get().draft?.[list] ?? [];
  removed.push({ list, place, row: rows[place] });
  updateGuidance({ [list]: rows.toSpliced(place, 1) });
}

/** The one that was removed last comes back to its place. */
export function restoreRow(): void {
  const last = removed.pop();
  if (!last) return;
  const rows: unknown[] = guidanceDraft.get().draft?.[last.list] ?? [];
  updateGuidance({ [last.list]: rows.toSpliced(last.place, 0, last.row) });
}

export function createGuidance(): void {
  guidanceDraft.set({ draft: STARTING_DOCUMENT, isDirty: true });
}

export async function saveGuidance(): Promise<void> {
  const { draft: sent, stored } = guidanceDraft.get();
  if (!sent) return;
  const dropped = removed.length;
  guidanceDraft.set({ isSaving: true, error: null });
  try {
    const answer = await writeSystemGuidance(sent, stored);
    const { draft } = guidanceDraft.get();
    /** What was edited here since then goes on top of what the file holds. */
    const joined = (before: SystemGuidance | null) =>
      answer.now ? (mergeChange(before, draft, answer.now) as SystemGuidance) : draft;
    if (answer.ok) {
      guidanceDraft.set({ stored: answer.now ?? sent, draft: joined(sent), isDirty: draft !== sent, saved: {} });
      removed = removed.slice(dropped);
    } else {
      guidanceDraft.set({
        stored: answer.now,
        draft: joined(stored),
        error: `${SYSTEM_GUIDANCE_FILENAME} was changed elsewhere${placesOf(answer.clashes)}. Nothing was saved. Save again to replace what stands there, or discard to take it over.`,
      });
    }
  } catch (reason) {
    guidanceDraft.set({ error: failureText(reason) });
  }
  guidanceDraft.set({ isSaving: false });
}

export async function removeGuidance(): Promise<void> {
  guidanceDraft.set({ error: null });
  try {
    await deleteSystemGuidance();
    guidanceDraft.set({ draft: null, stored: null, fault: null, isDirty: false });
    removed = [];
  } catch (reason) {
    guidanceDraft.set({ error: failureText(reason) });
  }
}

/** Runs on every keystroke, so it guesses what the summary adds instead of building it. */
export function estimateDraftGuidanceTokens(draft: SystemGuidance): number {
  const { intent, principles = [], conventions, accessibility, decisions = [] } = draft;
  const texts = [
    intent,
    ...principles.flatMap((item) => [item.principle, item.guidance]),
    ...(conventions
      ? [conventions.sizes?.join(', '), conventions.events, conventions.controlled, conventions.naming]
      : []),
    ...(accessibility ? [accessibility.conformance, accessibility.focus, accessibility.announcements] : []),
    ...decisions.flatMap((item) => [item.decision, item.rationale]),
  ];
  return 60 + Math.ceil(texts.join(' ').length / 4);
}

/** Names the places of the clashes; there are none when the file can't be read any more. */
function placesOf(clashes: string[]): string {
  return clashes.length > 0
    ? ` in the same place (${clashes.map(placeName).join(', ')})`
    : ' and can’t be read any more, as after a merge with conflicts';
}

/** "conventions.sizes" as the page calls it. */
function placeName(place: string): string {
  const name = place.split('.').at(-1) ?? place;
  return name === 'sizes' ? 'size scale' : name;
}
