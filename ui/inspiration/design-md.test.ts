/*
 * Checks the way of a DESIGN.md through parser, brief and prompts. Parsed results are compared
 * with exact values and warnings, a brief is written out and parsed again, and the first request
 * is searched for what the designer gave.
 */
import { expect, test } from 'vitest';
import { designMdExcerpt, designMdFontFamilies, hasDesignMdContent, parseDesignMd } from './design-md.ts';
import { capDesignMdText } from './design-md-prompts.ts';
import { briefLines, designMdFromBrief, isEmptyBrief, newSystemPrompt } from './system-brief.ts';

/**
 * These two repeat the parser's wording, so a change there has to be made here as well.
 */
const NO_MATTER = 'No YAML front matter, so there are no exact token values. The prose is still used.';
const NO_VALUES = 'The front matter defines no colors or typography.';

test('reads exact values from the front matter and the prose below it', () => {
  // Puts many edge cases into one file: a byte order mark, a space after the opening fence,
  // Windows line ends and closing hashes on a heading.
  const text = `\uFEFF--- \r
name: Harbour\r
colors: { ink: "#0b1f33", gap: { x: 1 }, level: 3 }\r
typography: { body: { fontFamily: Inter, fontSize: 16 }, code: [], title: { fontFamily: Inter } }\r
spacing: { sm: 8 }\r
components: { button: {} }\r
---\r
Not in a section.\r
## Overview ##\r
Calm.\r
### Detail\r
More.\r
`;
  const parsed = parseDesignMd(text);
  // `gap` is a map, so it is dropped, while the number 3 becomes text. `code` is an empty list,
  // which still counts as an object and keeps its name. The line above the first heading is in no
  // section, and `###` stays in the body.
  expect(parsed).toEqual({
    name: 'Harbour',
    colors: [
      { name: 'ink', value: '#0b1f33' },
      { name: 'level', value: '3' },
    ],
    typography: [
      { name: 'body', fontFamily: 'Inter', fontSize: '16' },
      { name: 'code' },
      { name: 'title', fontFamily: 'Inter' },
    ],
    rounded: [],
    spacing: [{ name: 'sm', value: '8' }],
    components: ['button'],
    sections: [{ heading: 'Overview', body: 'Calm.\n### Detail\nMore.' }],
    warnings: [],
  });
  expect(designMdFontFamilies(parsed)).toEqual(['Inter']);
  expect(designMdExcerpt(text)).toBe('Calm.\n### Detail\nMore.');
});

test.each([
  ['', [NO_MATTER, 'The file is empty.']],
  ['Just prose.', [NO_MATTER]],
  ['---\n- a\n---\n', ['The front matter is not a YAML map.', NO_VALUES]],
  ['---\n---', ['The front matter is not a YAML map.', NO_VALUES]],
  [
    '---\ncolors: {a: [\n---\n',
    ['The front matter has a mistake in line 1. A bracket is opened here and never closed.', NO_VALUES],
  ],
])('%j is read with warnings', (text, warnings) => {
  const parsed = parseDesignMd(text);
  expect(parsed.warnings).toEqual(warnings);
  expect(hasDesignMdContent(parsed)).toBe(false);
});

/**
 * The blank in `references` has to count as empty, since the brief functions trim it.
 */
const nothing = { purposes: [], moods: [], references: ' ', description: '', imageCount: 0 };
const brief = { ...nothing, purposes: ['Dashboard'], moods: ['Minimal', 'Warm'], references: 'Harbour' };

test('a described look becomes a DESIGN.md that reads back', () => {
  // The colon and quotes in the name would break plain YAML, so this also proves that the name is
  // quoted when written.
  const parsed = parseDesignMd(designMdFromBrief('Mira: "Blue"', brief));
  expect(parsed).toMatchObject({
    name: 'Mira: "Blue"',
    description: 'A design system for dashboard that feels minimal, warm.',
    sections: [{ body: 'Mood: Minimal, Warm.\n\nBuilt for: Dashboard.\n\nInspired by: Harbour.' }],
  });
  expect(parseDesignMd(designMdFromBrief('Mira', nothing))).toMatchObject({
    sections: [{ body: 'The Mira design system.' }],
  });
});

test('the first request tells the agent what the designer gave, and asks nothing again', () => {
  expect(briefLines(brief)).toHaveLength(3);
  const described = newSystemPrompt({ ...brief, imageCount: 2 });
  expect(described).toContain('They attached 2 reference images — treat them as the visual inspiration.');
  expect(described.split('\n').at(-1)).toContain('present_questionnaire');
  // With its heading this is 60,007 characters, seven over the cap, so the text has to be cut.
  const long = `# Look\n${'x'.repeat(60_000)}`;
  const imported = newSystemPrompt({ ...nothing, designMd: { fileName: 'DESIGN.md', text: long } });
  expect(imported).toContain(`--- DESIGN.md ---\n${capDesignMdText(long)}\n--- end DESIGN.md ---`);
  expect(capDesignMdText(long)).toMatch(/x\n…\(truncated\)$/);
  expect([isEmptyBrief(nothing), isEmptyBrief({ ...nothing, imageCount: 1 })]).toEqual([true, false]);
});
