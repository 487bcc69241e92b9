/*
 * Checks that a component name finds its stories by title or story file, in list order, and never
 * by part of a name.
 */
import { expect, test } from 'vitest';
import { type CanvasStoryEntry, matchComponentStories } from './canvas-stories.ts';

const story = (id: string, componentName: string, importPath = ''): CanvasStoryEntry => ({
  id,
  name: id,
  componentName,
  importPath,
  argsLive: true,
});

/**
 * `d` fits `Date` by title and by file yet comes once; `e` would answer to an empty name.
 */
const stories = [
  story('a', 'Date Picker'),
  story('b', 'Forms', 'src/components/DatePicker/DatePicker.stories.tsx'),
  story('c', 'date-picker'),
  story('d', 'Date', 'src/components/Date/Date.stories.tsx'),
  story('e', ''),
  story('f', 'Card (Legacy)'),
];

test.each([
  ['DatePicker', 'a b c'],
  ['Date', 'd'],
  ['CardLegacy', 'f'],
  ['Picker', ''],
  ['', ''],
])('the stories of "%s"', (name, ids) => {
  expect(matchComponentStories(stories, name).map(({ id }) => id)).toEqual(ids ? ids.split(' ') : []);
});
