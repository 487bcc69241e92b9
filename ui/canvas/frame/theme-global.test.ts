/*
 * Checks which toolbar global is taken for the theme switch, and which scheme and opposite value
 * are read from it.
 */
import { expect, test } from 'vitest';
import { otherTheme, themeGlobal, themeScheme } from './theme-global.ts';

const global = (name: string, ...items: [value: string, title: string][]) => ({
  name,
  title: name,
  items: items.map(([value, title]) => ({ value, title })),
});
/**
 * Offers light and dark as well, but its third item rules it out.
 */
const density = global('density', ['light', 'Light'], ['dark', 'Dark'], ['dim', 'Dim']);
const theme = global('scheme', ['day', 'Light'], ['night', 'Dark']);

test('a toolbar switch with a light and a dark item swaps the theme', () => {
  expect(themeGlobal([density, theme])).toBe(theme);
  expect(themeGlobal([density])).toBeNull();
  // Pairs the present scheme with the value that would swap it. With nothing chosen, the first
  // item, `day`, holds.
  const switched = (now: Record<string, string>) => [themeScheme(theme, now), otherTheme(theme, now)];
  expect(switched({})).toEqual(['light', 'night']);
  expect(switched({ scheme: 'day' })).toEqual(['light', 'night']);
  expect(switched({ scheme: 'night' })).toEqual(['dark', 'day']);
});
