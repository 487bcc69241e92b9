import type { FontConfig } from '../../../common/tokens/font-config.ts';
import { isSameValue } from '../../../common/values/records.ts';
import type { EditorStore, PendingChanges } from './editor-state.ts';
import type { PendingTokenEdit } from './pending-edits.ts';

/** The change of the fonts, among the keys of the edits. */
export const FONTS = '';

type Change = PendingTokenEdit | FontConfig | undefined;

/** What was pending for one token before and after somebody changed it. */
interface Step {
  key: string;
  before: Change;
  after: Change;
  at: number;
}

/** A colour that is dragged through the picker is one change. */
const DRAGGING = 60;

/** Takes unsaved changes back, the last one first, and up again. `replace` shows what is pending instead. */
export function editHistory({ get }: EditorStore, replace: (changes: Partial<PendingChanges>) => Promise<void>) {
  let done: Step[] = [];
  let undone: Step[] = [];

  const pendingAt = (key: string): Change => {
    const { edits, fontsChanged, fontConfig } = get();
    return key === FONTS ? (fontsChanged ? fontConfig : undefined) : edits.get(key);
  };

  function put(key: string, change: Change): Promise<void> {
    if (key === FONTS) {
      return replace(change ? { fontConfig: change as FontConfig, fontsChanged: true } : { fontsChanged: false });
    }
    const edits = new Map(get().edits);
    if (change) edits.set(key, { ...(change as PendingTokenEdit), ...baseOf(edits.get(key)) });
    else edits.delete(key);
    return replace({ edits });
  }

  async function step(from: Step[], to: Step[], there: 'before' | 'after', back: 'before' | 'after'): Promise<void> {
    for (let last = from.pop(); last; last = from.pop()) {
      // What has been saved since is no unsaved change any more.
      if (!isSame(pendingAt(last.key), last[there])) continue;
      to.push(last);
      return put(last.key, last[back]);
    }
  }

  /** Remembers what `change` does to one entry. */
  function follow(key: string, change: () => void): void {
    const before = pendingAt(key);
    change();
    const after = pendingAt(key);
    if (isSame(before, after)) return;
    const last = done.at(-1);
    const at = Date.now();
    if (last?.key === key && at - last.at < DRAGGING) done = done.with(-1, { ...last, after, at });
    else done.push({ key, before, after, at });
    undone = [];
  }

  return {
    follow,
    undo: () => step(done, undone, 'after', 'before'),
    redo: () => step(undone, done, 'before', 'after'),
    /** Takes all of a token's changes back at once. That can be undone, too. */
    drop(key: string): Promise<void> {
      const before = pendingAt(key);
      done.push({ key, before, after: undefined, at: 0 });
      undone = [];
      return put(key, undefined);
    },
  };
}

/** The file may have been read again since. */
function baseOf(edit: PendingTokenEdit | undefined): Partial<PendingTokenEdit> {
  return edit?.before ? { before: edit.before } : {};
}

function isSame(one: Change, other: Change): boolean {
  const told = (change: Change) => (change && 'token' in change ? [change.kind, change.token] : change);
  return isSameValue(told(one), told(other));
}
