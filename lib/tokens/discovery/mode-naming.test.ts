/*
 * Checks modeNaming on names whose result can be read off by eye, one row for each way of telling
 * modes apart.
 */
import { expect, it } from 'vitest';
import { modeNaming } from './mode-naming.ts';

it.each([
  [['theme-light', 'theme-dark'], 'theme', ['light', 'dark'], '{layer}-{mode}'],
  [['light', 'dark', 'light_ax'], 'light', ['light', 'dark', 'light_ax'], '{mode}'],
  [['roles', 'roles.dark'], 'roles', ['light', 'dark'], '{layer}.{mode}'],
  [['roles', 'roles-mode-large', 'roles-mode-small'], 'roles', ['default', 'large', 'small'], '{layer}-mode-{mode}'],
  [['color/light/on-light', 'color/dark/on-dark'], 'color/light/on-light', ['light', 'dark'], 'color/{mode}/on-{mode}'],
  // Another document has that name.
  [['taken-light', 'taken-dark'], 'taken-light', ['light', 'dark'], 'taken-{mode}'],
])('finds the modes in %j', ([kept = '', ...others], layer, contexts, pattern) => {
  // The kept name is itself in the taken set, yet `roles` stays a layer's name: a taken name is
  // refused only when it differs from the kept one.
  expect(modeNaming(kept, others, new Set(['taken', kept]))).toEqual({ layer, contexts, pattern });
});

it('finds none that lie in folders of their own', () => {
  // The names split into unlike numbers of words, and after the common `color/` the modes would be
  // `light/a` and `dark/b.high`. A mode with a slash gives null.
  expect(modeNaming('color/light/a', ['color/dark/b.high'], new Set())).toBeNull();
});
