import type { FontConfig } from '../../../common/tokens/font-config.ts';
import type { TokenLeaf } from '../../../common/tokens/token-tree.ts';
import { mergeChange } from '../../../common/values/merge-change.ts';
import { isSameValue } from '../../../common/values/records.ts';
import type { EditorStore, PendingChanges, TokenEditorSource } from './editor-state.ts';
import { applyEdit, type PendingTokenEdit } from './pending-edits.ts';

/** The change of the fonts, among the keys of the edits. */
export const FONTS = '';

/** With what it was made from, so that others' changes since are seen when it comes back. */
type Change = PendingTokenEdit | FontsChange;
type FontsChange = Pick<PendingChanges, 'fontConfig' | 'fontsBefore' | 'fontsContested'>;

/** What was pending for one entry before and after somebody changed it. */
interface Step {
  brand: string;
  key: string;
  before: Change | undefined;
  after: Change | undefined;
  at: number;
}

export type EditHistory = ReturnType<typeof editHistory>;

/** A colour that is dragged through the picker is one change. */
const DRAGGING = 60;

/** Takes unsaved changes back, the last one first, and up again. `replace` shows what is pending instead. */
export function editHistory({ get }: EditorStore, replace: (changes: Partial<TokenEditorSource>) => Promise<void>) {
  let done: Step[] = [];
  let undone: Step[] = [];

  function pendingAt(key: string): Change | undefined {
    const { edits, fontsChanged, fontConfig, fontsBefore, fontsContested } = get();
    if (key !== FONTS) return edits.get(key);
    return fontsChanged ? { fontConfig, fontsBefore, fontsContested } : undefined;
  }

  function put(key: string, change: Change | undefined): Promise<void> {
    if (key === FONTS) return replace({ ...(change as FontsChange | undefined), fontsChanged: change !== undefined });
    const { documents } = get();
    const edits = new Map(get().edits);
    const now = edits.get(key);
    if (change) edits.set(key, change as PendingTokenEdit);
    else edits.delete(key);
    // At once, since the next change may be made before the files are read again.
    const shown = (change as PendingTokenEdit | undefined) ?? (now && withoutEdit(now));
    return replace({ edits, ...(shown && { documents: applyEdit(documents, shown) }) });
  }

  async function step(from: Step[], to: Step[], there: 'before' | 'after', back: 'before' | 'after'): Promise<void> {
    for (let last = from.pop(); last; last = from.pop()) {
      const now = pendingAt(last.key);
      const made = last[there];
      // What has been saved since is no unsaved change any more.
      if (last.brand !== get().activeBrand || !made !== !now) continue;
      // What goes altogether comes back with what it was made from by then.
      to.push(last[back] ? last : { ...last, [there]: now });
      return put(last.key, made && now ? inPlaceOf(now, made, last[back]) : last[back]);
    }
  }

  /** Remembers what `change` does to one entry. */
  function follow(key: string, change: () => void): void {
    const before = pendingAt(key);
    change();
    const after = pendingAt(key);
    if (isSameValue(before, after)) return;
    const last = done.at(-1);
    const at = Date.now();
    if (last?.key === key && at - last.at < DRAGGING) done = done.with(-1, { ...last, after, at });
    else done.push({ brand: get().activeBrand, key, before, after, at });
    undone = [];
  }

  return {
    follow,
    undo: () => step(done, undone, 'after', 'before'),
    redo: () => step(undone, done, 'before', 'after'),
    /** Takes all of a token's changes back at once. That can be undone, too. */
    drop(key: string): Promise<void> {
      done.push({ brand: get().activeBrand, key, before: pendingAt(key), after: undefined, at: 0 });
      undone = [];
      return put(key, undefined);
    },
  };
}

/** What gives the token back what the file had. */
function withoutEdit({ before, ...edit }: PendingTokenEdit): PendingTokenEdit {
  return before ? { ...edit, kind: 'update', token: before } : { ...edit, kind: 'delete' };
}

/**
 * `other` in the place of what is pending now, which was `made` before others' changes joined it. These stay, and so does
 * what has been decided about them, or hasn't yet.
 */
function inPlaceOf(now: Change, made: Change, other: Change | undefined): Change | undefined {
  if (!other) return undefined;
  const [was, wanted, is] = [made, other, now].map((change) => ('token' in change ? change.token : change.fontConfig));
  const content = mergeChange(was, wanted, is);
  return 'kind' in other
    ? { ...(now as PendingTokenEdit), kind: other.kind, token: content as TokenLeaf }
    : { ...(now as FontsChange), fontConfig: content as FontConfig };
}
