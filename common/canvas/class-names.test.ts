/*
 * Feeds whole class attributes to the filter and compares what is left, in its order, as one
 * string.
 */
import { expect, test } from 'vitest';
import { speakingClasses } from './class-names.ts';

// The row from `text-field` on starts like utilities but ends in words that are no utility value,
// so all of it stays.
test.each([
  ['relative inline-flex h-3.5 w-full items-center gap-1.5 rounded-md border bg-primary px-4 -mt-2', ''],
  ['text-sm text-muted-foreground text-slate-900 font-medium tracking-tight hover:underline w-[100px] sm:p-2', ''],
  ['css-1x2y3z emotion-4 sc-bdVaJa jss12 d-flex', ''],
  ['btn btn-primary text-sm', 'btn btn-primary'],
  [
    'text-field list-item top-bar block-title select-menu content-box',
    'text-field list-item top-bar block-title select-menu content-box',
  ],
  ['card__title card__title--large _tab_1omkl_3', 'card__title card__title--large _tab_1omkl_3'],
])('of "%s" speak "%s"', (classes, speaking) => {
  expect(speakingClasses(classes.split(' ')).join(' ')).toBe(speaking);
});
