/** A line of a text that was changed. */
export type DiffRow =
  | { kind: 'context'; text: string; oldLine: number; newLine: number }
  | { kind: 'removed'; text: string; oldLine: number }
  | { kind: 'added'; text: string; newLine: number };

/** In place of unchanged lines that are left out. */
export interface SkippedRows {
  kind: 'skip';
  count: number;
}

/** Line numbers begin at 1. Where a block was replaced, its old lines come first. */
export function diffLines(before: string, after: string): DiffRow[] {
  const [olds, news] = [linesOf(before), linesOf(after)];
  // Most texts differ in a few lines only, and the search grows with the square of what it looks through.
  const most = Math.min(olds.length, news.length);
  let start = 0;
  while (start < most && olds[start] === news[start]) start += 1;
  let end = 0;
  while (end < most - start && olds.at(-1 - end) === news.at(-1 - end)) end += 1;
  const [oldEnd, newEnd] = [olds.length - end, news.length - end];
  const unchanged = (old: number, next: number, count: number) =>
    olds.slice(old, old + count).map((text, place): DiffRow => {
      return { kind: 'context', text, oldLine: old + place + 1, newLine: next + place + 1 };
    });
  return [
    ...unchanged(0, 0, start),
    ...diffBetween(olds.slice(start, oldEnd), news.slice(start, newEnd), start),
    ...unchanged(oldEnd, newEnd, end),
  ];
}

const linesOf = (text: string) => (text === '' ? [] : text.split('\n'));

/** Beyond them, two long texts have nothing in common that anybody would look for. */
const MOST_PAIRS = 16 * 1024 * 1024;

function diffBetween(olds: string[], news: string[], linesBefore: number): DiffRow[] {
  const common = olds.length * news.length > MOST_PAIRS ? () => 0 : longestCommon(olds, news);
  const rows: DiffRow[] = [];
  let [old, next] = [0, 0];
  while (old < olds.length || next < news.length) {
    const [oldText, newText] = [olds[old], news[next]];
    if (oldText !== undefined && oldText === newText) {
      rows.push({ kind: 'context', text: oldText, oldLine: linesBefore + ++old, newLine: linesBefore + ++next });
    } else if (oldText !== undefined && (newText === undefined || common(old + 1, next) >= common(old, next + 1))) {
      rows.push({ kind: 'removed', text: oldText, oldLine: linesBefore + ++old });
    } else {
      rows.push({ kind: 'added', text: newText as string, newLine: linesBefore + ++next });
    }
  }
  return rows;
}

/** Tells how many lines the texts still have in common, in order, from a line of each on. */
function longestCommon(olds: string[], news: string[]): (old: number, next: number) => number {
  const width = news.length + 1;
  const lengths = new Uint32Array((olds.length + 1) * width);
  const at = (old: number, next: number) => lengths[old * width + next] as number;
  for (let old = olds.length - 1; old >= 0; old--) {
    for (let next = news.length - 1; next >= 0; next--) {
      lengths[old * width + next] =
        olds[old] === news[next] ? at(old + 1, next + 1) + 1 : Math.max(at(old + 1, next), at(old, next + 1));
    }
  }
  return at;
}

/** Only the changes, with some lines around them. */
export function withContext(rows: DiffRow[], lines = 3): (DiffRow | SkippedRows)[] {
  const kept = new Set<number>();
  for (const [place, { kind }] of rows.entries()) {
    if (kind === 'context') continue;
    for (let near = place - lines; near <= place + lines; near++) kept.add(near);
  }
  const shown: (DiffRow | SkippedRows)[] = [];
  for (const [place, row] of rows.entries()) {
    const last = shown.at(-1);
    if (kept.has(place)) shown.push(row);
    else if (last?.kind === 'skip') last.count += 1;
    else shown.push({ kind: 'skip', count: 1 });
  }
  return shown;
}
