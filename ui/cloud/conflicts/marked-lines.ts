import { diffLines, type SkippedRows, withContext } from '../../../common/text/diff-lines.ts';

export type MarkedLine =
  | { kind: 'same' | 'own'; text: string }
  /** Lines that only the other version has, and nothing stands in their place. */
  | { kind: 'lacking'; count: number }
  | SkippedRows;

/** One of two versions of a text, with what the other has otherwise. Far from that, lines are only counted. */
export function markedLines(own: string, other: string, isWhole = false): MarkedLine[] {
  const rows = diffLines(other, own);
  const lines: MarkedLine[] = [];
  let [hasOwn, lacking] = [false, 0];
  const endChange = () => {
    if (lacking > 0 && !hasOwn) lines.push({ kind: 'lacking', count: lacking });
    [hasOwn, lacking] = [false, 0];
  };
  for (const row of isWhole ? rows : withContext(rows)) {
    if (row.kind === 'removed') lacking += 1;
    else if (row.kind === 'added') {
      hasOwn = true;
      lines.push({ kind: 'own', text: row.text });
    } else {
      endChange();
      lines.push(row.kind === 'skip' ? row : { kind: 'same', text: row.text });
    }
  }
  endChange();
  return lines;
}
