/**
 * The changes to one file, each of which can be taken back while the later ones stay. What others write in between is
 * found when the file is next changed, and counts as a change like any other.
 */
export interface EditHistory {
  note(before: string, after: string): Change;
  /** `restore` writes the new text over the expected one. False when a later change has taken the place of this one. */
  takeBack(change: Change, restore: (expected: string, content: string) => Promise<void>): Promise<boolean>;
}

interface Change {
  /** In the text as it was right after this change, with all before it. */
  at: number;
  removed: string;
  added: string;
}

export function createEditHistory(): EditHistory {
  let text: string | null = null;
  let changes: Change[] = [];
  const add = (before: string, after: string): Change => {
    const change = difference(before, after);
    changes.push(change);
    text = after;
    return change;
  };
  return {
    note(before, after) {
      if (text !== null && text !== before) add(text, before);
      return add(before, after);
    },
    async takeBack(change, restore) {
      // Where several changes go together, one may have been taken back before another failed.
      if (!changes.includes(change)) return true;
      const { removed, added } = change;
      let { at } = change;
      const later = changes.slice(changes.indexOf(change) + 1);
      const behind: Change[] = [];
      for (const other of later) {
        if (other.at >= at + added.length) behind.push(other);
        else if (other.at + other.removed.length <= at) at += other.added.length - other.removed.length;
        else return false;
      }
      const expected = text ?? '';
      const content = expected.slice(0, at) + removed + expected.slice(at + added.length);
      await restore(expected, content);
      text = content;
      changes = changes.filter((other) => other !== change);
      for (const other of behind) other.at += removed.length - added.length;
      return true;
    },
  };
}

const isInWord = (character = '') => /[^\s(),;:{}]/.test(character);

/** In whole words: of two changes to one name, none can be taken back without the other. */
function difference(before: string, after: string): Change {
  const shorter = Math.min(before.length, after.length);
  let at = 0;
  while (at < shorter && before[at] === after[at]) at += 1;
  let tail = 0;
  while (tail < shorter - at && before.at(-1 - tail) === after.at(-1 - tail)) tail += 1;
  while (at > 0 && isInWord(before[at - 1])) at -= 1;
  while (tail > 0 && isInWord(before.at(-tail))) tail -= 1;
  return { at, removed: before.slice(at, before.length - tail), added: after.slice(at, after.length - tail) };
}
