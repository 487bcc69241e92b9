/** Where a text can be split, and what has to stay whole. */
const TELLING = /\\.|"(?:[^"\\]|\\.)*"?|'(?:[^'\\]|\\.)*'?|[()[\]{},;]/gs;

/** The parts between the separators that lie outside brackets and quotes. */
export function splitOutside(text: string, separator: ',' | ';'): string[] {
  const parts: string[] = [];
  let start = 0;
  let depth = 0;
  for (const { 0: found, index } of text.matchAll(TELLING)) {
    if (found === separator && depth === 0) {
      parts.push(text.slice(start, index));
      start = index + 1;
    } else if ('([{'.includes(found)) depth += 1;
    else if (')]}'.includes(found)) depth -= 1;
  }
  return [...parts, text.slice(start)].map((part) => part.trim()).filter(Boolean);
}

export const splitSelectors = (list: string): string[] => splitOutside(list, ',');
