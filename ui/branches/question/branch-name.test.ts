/*
 * Pins down which branch names are suggested for an intent and what is left of a typed name.
 */
import { expect, test } from 'vitest';
import { branchNameAsTyped, suggestBranchName } from './branch-name.ts';

// The second case is taken in another spelling and so gets a number. In the last one the
// component's name alone fills 47 of the 48 characters, so the words of the prompt drop out whole.
test.each([
  [{ kind: 'new', name: 'IconButton' }, [], 'add-icon-button'],
  [{ kind: 'new', name: 'IconButton' }, ['Add-Icon-Button'], 'add-icon-button-2'],
  [{ kind: 'recipe', name: 'HomePage' }, [], 'add-home-page-recipe'],
  [{ kind: 'change', name: 'Card', prompt: 'Make the card shadow softer please' }, [], 'update-card-shadow-softer'],
  [
    { prompt: 'Create a responsive navigation bar with dropdown menus and search' },
    [],
    'responsive-navigation-bar-dropdown',
  ],
  [{}, [], 'design-update'],
  [
    { kind: 'change', name: 'DataTableWithPaginationAndFiltering', prompt: 'sticky header columns resize' },
    [],
    'update-data-table-with-pagination-and-filtering',
  ],
] as const)('%j beside %j becomes %s', (intent, existing, name) => {
  expect(suggestBranchName(intent, existing)).toBe(name);
});

// A slash and a space each become a hyphen, a leading hyphen goes, and letters beyond ASCII stay.
test.each([
  ['feature/new button', 'feature-new-button'],
  ['-x', 'x'],
  ['Größe!', 'Größe'],
  ['a'.repeat(101), 'a'.repeat(100)],
])('typing %s leaves %s', (typed, name) => {
  expect(branchNameAsTyped(typed)).toBe(name);
});
