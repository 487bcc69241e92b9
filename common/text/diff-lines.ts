import { diffArrays } from 'diff';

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

/** By then, two long texts have nothing in common that anybody would look for. */
const SEARCH_MS = 200;

/** Line numbers begin at 1. Where a block was replaced, its old lines come first. */
export function diffLines(before: string, after: string): DiffRow[] {
  const [olds, news] = [linesOf(before), linesOf(after)];
  const parts = diffArrays(olds, news, { timeout: SEARCH_MS }) ?? [
    { value: olds, removed: true, added: false },
    { value: news, removed: false, added: true },
  ];
  let [oldLine, newLine] = [0, 0];
  return parts.flatMap(({ value, removed, added }) =>
    value.map((text): DiffRow => {
      if (removed) return { kind: 'removed', text, oldLine: ++oldLine };
      if (added) return { kind: 'added', text, newLine: ++newLine };
      return { kind: 'context', text, oldLine: ++oldLine, newLine: ++newLine };
    }),
  );
}

const linesOf = (text: string) => (text === '' ? [] : text.split('\n'));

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
