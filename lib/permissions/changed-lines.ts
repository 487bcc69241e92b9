/** What differs between two texts, from the first line that does to the last, as a reader of patches knows it. */
export function changedLines(before: string, after: string): string {
  const [old, next] = [before, after].map((text) => (text === '' ? [] : text.trimEnd().split(/\r?\n/))) as [
    string[],
    string[],
  ];
  let start = 0;
  while (start < old.length && start < next.length && old[start] === next[start]) start += 1;
  let end = 0;
  while (end < Math.min(old.length, next.length) - start && old.at(-1 - end) === next.at(-1 - end)) end += 1;
  return [
    ...old.slice(start, old.length - end).map((line) => `- ${line}`),
    ...next.slice(start, next.length - end).map((line) => `+ ${line}`),
  ]
    .map(withoutDisguise)
    .join('\n');
}

/** Some characters don't show, or make others appear elsewhere in their line. */
function withoutDisguise(line: string): string {
  return line.replace(/[^\P{C}\t]|[\u2028\u2029\u115f\u1160\u3164\uffa0]/gu, (character) => {
    const code = character.codePointAt(0) ?? 0;
    return `\\u{${code.toString(16)}}`;
  });
}
