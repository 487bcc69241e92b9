/** The parts between the separators that lie outside brackets and quotes. */
export function splitOutside(text: string, separator: string): string[] {
  const parts = [''];
  let depth = 0;
  let quote = '';
  let isEscaped = false;
  for (const character of text) {
    if (!isEscaped && !quote && depth === 0 && character === separator) {
      parts.push('');
      continue;
    }
    parts[parts.length - 1] += character;
    if (isEscaped) isEscaped = false;
    else if (character === '\\') isEscaped = true;
    else if (quote) quote = character === quote ? '' : quote;
    else if (character === '"' || character === "'") quote = character;
    else if ('([{'.includes(character)) depth += 1;
    else if (')]}'.includes(character)) depth -= 1;
  }
  return parts.map((part) => part.trim()).filter(Boolean);
}

export const splitSelectors = (list: string): string[] => splitOutside(list, ',');
