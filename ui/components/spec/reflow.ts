/** Narrower lines were broken by their author, not by an editor. */
const NARROWEST_COLUMN = 60;

const LIST_ITEM = /^(?:[-*+•]|\d+[.)]) /;

/**
 * Joins lines that only end because the column of the source was full; every other line break stays. Each character
 * keeps its place.
 */
export function reflow(text: string): string {
  const lines = text.split('\n');
  const column = Math.max(...lines.map((line) => line.length));
  if (column < NARROWEST_COLUMN) return text;
  return lines.reduce((joined, line, index) => {
    const before = lines[index - 1] as string;
    const [firstWord = ''] = line.split(' ', 1);
    const goesOn = before !== '' && firstWord !== '' && !LIST_ITEM.test(line);
    const wasFull = before.length + 1 + firstWord.length > column;
    return joined + (goesOn && wasFull ? ' ' : '\n') + line;
  });
}
