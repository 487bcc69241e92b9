/** What is half written to the agent outlives the window. Each document has a text of its own, and so has the empty studio. */
import { fieldsOf, isRecord } from '../../common/values/records.ts';
import { documents, hasTab, keyOf, type OpenDoc } from './documents.ts';
import { project } from './project.ts';
import { EMPTY_DRAFT, type RequestDraft, requestDraft } from './request-draft.ts';

/** By document, for those that aren't in front. */
const waiting = new Map<string, RequestDraft>();

const storageKey = () => `corvalen:unsent-requests:v1:${project.get().root}`;

const isFilled = ({ text, images }: RequestDraft) => text.trim() !== '' || images.length > 0;

function inField(): RequestDraft {
  const { text, images, addition } = requestDraft.get();
  return { text, images, addition };
}

function store(): void {
  if (project.get().root === null) return;
  const all = [...new Map(waiting).set(keyOf(documents.get().current), inField())];
  const filled = all.filter(([, draft]) => isFilled(draft));
  try {
    write(filled);
  } catch {
    // A few pictures fill the storage.
    try {
      write(filled.map(([key, draft]) => [key, { ...draft, images: [] }]));
    } catch {
      // Then it lasts as long as the window.
    }
  }
}

function write(drafts: [string, RequestDraft][]): void {
  if (drafts.length > 0) localStorage.setItem(storageKey(), JSON.stringify(Object.fromEntries(drafts)));
  else localStorage.removeItem(storageKey());
}

/** Once, when the project is known. */
export function bringBackRequests(): void {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(storageKey()) ?? '{}');
    for (const [key, draft] of Object.entries(fieldsOf(stored))) {
      if (isRecord(draft)) waiting.set(key, { ...EMPTY_DRAFT, ...draft });
    }
  } catch {
    // There is nothing that could be read.
  }
  requestDraft.set(takeOf(null) ?? EMPTY_DRAFT);
}

function takeOf(doc: OpenDoc | null): RequestDraft | undefined {
  const own = waiting.get(keyOf(doc));
  waiting.delete(keyOf(doc));
  return own && isFilled(own) ? own : undefined;
}

/**
 * Another document has come in front, in the place of `left`. What is in the field waits there for the next time, or is
 * about this one, too, when it `carriesOver`. A request that has come back to its field stays what it was.
 */
export function changeRequest(left: OpenDoc | null, { carriesOver = false } = {}): void {
  const before = inField();
  const own = takeOf(documents.get().current);
  const isCarried = carriesOver && !own && before.addition === '';
  if (!isCarried && (!left || hasTab(left))) waiting.set(keyOf(left), before);
  requestDraft.set(own ?? (isCarried ? before : EMPTY_DRAFT));
}

let tabs = new Set<string>();
documents.subscribe(() => {
  const open = new Set(documents.get().open.map(keyOf));
  for (const key of tabs) if (!open.has(key)) waiting.delete(key);
  tabs = open;
  store();
});
requestDraft.subscribe(store);
