/*
 * Checks when the checker's verdict counts as old: after a later change that concerns its stories,
 * or while the globals differ from those of the check.
 */
import { expect, test } from 'vitest';
import { A11Y_IDLE, afterMessage, INITIAL_STATE, isCheckOld } from './bridge-state.ts';
import { standInStory } from './stand-in-story.ts';

const story = standInStory('Primary');
/**
 * The check began at 5, so a change at 6 can make it old and one at 4 can't.
 */
const checked = {
  ...INITIAL_STATE,
  stories: [story],
  a11y: { ...A11Y_IDLE, results: [], since: 5, files: [story.importPath] },
};

test.each([
  ['a file behind a checked story', { at: 6, importPaths: ['a.css', story.importPath], isForAll: false }, true],
  ['what all stories are rendered with', { at: 6, importPaths: [], isForAll: true }, true],
  ['another component', { at: 6, importPaths: ['a.css'], isForAll: false }, false],
  ['something before the check', { at: 4, importPaths: [story.importPath], isForAll: true }, false],
])('a change of %s makes the checker’s verdict old: %o', (_, change, isOld) => {
  // `afterMessage` returns just the fields that change, so they are laid over the state first.
  expect(isCheckOld({ ...checked, ...afterMessage(checked, { type: 'changed', ...change }) })).toBe(isOld);
});

test('a verdict about another theme is old until that one is back', () => {
  expect(isCheckOld({ ...checked, globals: { theme: 'dark' } })).toBe(true);
  expect(isCheckOld(checked)).toBe(false);
});
