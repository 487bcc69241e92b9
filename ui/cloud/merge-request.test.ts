/*
 * These tests call buildMergePrompt with small maps of file texts and compare parts of the
 * resulting string. The first gives it differing, equal and one-sided files; the second gives it
 * one side only, one file above the limit up to which texts are shown.
 */
import { expect, test } from 'vitest';
import { buildMergePrompt } from './merge-request.ts';

/**
 * Numbering from 10 gives each key two digits for the counts used here, so the sorted keys stay in
 * numeric order.
 */
const many = (count: number) =>
  Object.fromEntries(Array.from({ length: count }, (_, index) => [`icons/${index + 10}.ts`, `icon ${index}`]));

test('the request shows what differs, and names what doesn’t', () => {
  const prompt = buildMergePrompt({
    componentName: 'Button',
    theirs: { 'Button.module.scss': 'their style', 'Button.vue': '```\ntheirs', 'same.ts': 'unchanged', ...many(20) },
    mine: { 'Button.module.scss': 'my style', 'Button.vue': 'mine', 'same.ts': 'unchanged', 'notes.md': 'my notes' },
  });
  expect(prompt).toContain(
    '(build on this)\n\n**Button.module.scss**\n```css\ntheir style\n```\n\n**Button.vue**\n````\n```\ntheirs\n````\n\n## This',
  );
  // Twenty one-sided files are still shown in full; 21 are only listed.
  expect(prompt).toContain(
    "## Files only in the teammate's version (keep them)\n\n**icons/10.ts**\n```tsx\nicon 0\n```",
  );
  expect(prompt).toContain("## Files only in this user's version\n\n**notes.md**\n```\nmy notes\n```\n\n## Unchanged");
  expect(prompt).toContain('(leave as they are)\n\n- same.ts\n\n## What to do\n\n1. ');
  // The match is case-sensitive, so the heading “Unchanged on both sides” doesn’t trip it.
  expect(prompt).not.toContain('unchanged');
  expect(prompt).toContain('4. Write the single reconciled **Button** with write_component, then run');
});

test('many files that only one side has are listed, and a recipe is written as one', () => {
  const prompt = buildMergePrompt({ componentName: 'Checkout', kind: 'recipe', theirs: many(21), mine: {} });
  expect(prompt).toContain(
    '21 files, listed by name — read any you need with read_file:\n\n- icons/10.ts\n- icons/11.ts',
  );
  expect(prompt).not.toContain('icon 0');
  // With nothing on one side no file can differ, so both sections of differing files are empty.
  expect(prompt.match(/_\(no files\)_/g)).toHaveLength(2);
  expect(prompt).toContain('write_recipe');
  expect(prompt).not.toContain('component');
});
