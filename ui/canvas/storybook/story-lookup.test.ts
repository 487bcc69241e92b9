/*
 * Checks the order in which findEntry prefers the entries of an index. From case to case the last
 * winner is taken away, so that the next rule has to decide. Where several entries compete, the
 * expected one stands last, so simply taking the first match of any kind would fail.
 */
import { expect, test } from 'vitest';
import { expectedDocsId, findEntry } from './story-lookup.ts';

/**
 * Keyed by id, so that cases can be put together by spreading; two entries with the same id would
 * overwrite each other.
 */
const entry = (id: string, type: string, title?: string, importPath?: string) => ({
  [id]: { id, type, title, importPath },
});
const expected = entry('components-datepicker--docs', 'docs', 'Components/DatePicker');
const named = entry('forms-datepicker--docs', 'docs', 'Forms/DatePicker');
const alike = entry('forms-date-picker--docs', 'docs', 'Forms/Date Picker');
const byFile = entry('dates--one', 'story', 'Dates', './src/DatePicker.stories.tsx');
const storyAlike = entry('x-date-picker--one', 'story', 'X/Date picker');
const inFolder = entry('dates--all', 'story', 'Dates', './src/date-picker/stories/index.story.tsx');

// The last case has only a component called Date, which shows that part of a name isn't enough.
test.each([
  ['the docs with the expected id', { ...byFile, ...alike, ...named, ...expected }, 'docs components-datepicker--docs'],
  ['then docs of that name', { ...byFile, ...alike, ...named }, 'docs forms-datepicker--docs'],
  ['then docs of a name alike', { ...storyAlike, ...byFile, ...alike }, 'docs forms-date-picker--docs'],
  ['then a story of that name or file', { ...storyAlike, ...byFile }, 'story dates--one'],
  ['then a story of a name alike', storyAlike, 'story x-date-picker--one'],
  ['then a story in its folder', inFolder, 'story dates--all'],
  ['and nothing else', entry('components-date--docs', 'docs', 'Components/Date'), null],
])('a component is shown by %s', (_, entries, shown) => {
  const found = findEntry({ entries }, 'DatePicker', expectedDocsId('components', 'DatePicker'));
  expect(found && `${found.viewMode} ${found.id}`).toBe(shown);
});
