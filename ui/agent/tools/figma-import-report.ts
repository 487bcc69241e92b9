/** What an import of Figma's variables has done, each entry a line. */
export interface ReportLines {
  imported: string[];
  /** Tokens of an earlier import whose variable has another value by now. */
  changed: string[];
  reused: string[];
  /** Lengths of an earlier import that are none. */
  corrected: string[];
  skipped: string[];
  unclear: string[];
  /** The tokens of earlier imports that are not among the variables of this one. */
  missing: string[];
  available: string[];
}

export function reportOf(lines: ReportLines): string {
  const listed = (line: string) => `- ${line}`;
  const section = (title: string, entries: string[], about?: string) =>
    entries.length > 0 ? [title, ...(about ? [about] : []), ...entries.map(listed), ''] : [];
  const { imported, changed, reused, corrected, skipped, unclear, missing, available } = lines;
  return [
    '## Figma Token Import Report',
    '',
    ...section(`### Imported (${imported.length} new tokens)`, imported),
    ...section(`### Changed in Figma (${changed.length})`, changed),
    ...section(`### Reused Existing (${reused.length})`, reused),
    ...section(`### Corrected (${corrected.length})`, corrected, 'These numbers are no lengths:'),
    ...section(`### Skipped (${skipped.length})`, skipped),
    ...section(
      `### Unclear Numbers (${unclear.length})`,
      unclear,
      'Neither type nor name says what they measure. Ask the user, and add the unit to the tokens that are lengths:',
    ),
    ...section(
      `### Not Read This Time (${missing.length})`,
      missing,
      'Figma no longer has these variables, or what was read of the file doesn’t use them. Their tokens stay:',
    ),
    '### CSS Variables Available',
    'Use these in your component CSS:',
    ...available.map(listed),
  ].join('\n');
}
