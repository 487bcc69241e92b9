/*
 * Picks the toolbar global that switches between light and dark, then reads from the chosen
 * globals which scheme holds and which value would swap it.
 */
import type { CanvasToolbarGlobal } from '../../../common/canvas/protocol.ts';

type Globals = Record<string, string>;

/** The switch between a light and a dark look, if the project has one in its toolbar. */
export function themeGlobal(toolbar: readonly CanvasToolbarGlobal[]): CanvasToolbarGlobal | null {
  const isTheme = ({ items }: CanvasToolbarGlobal) => {
    const texts = items.map(({ value, title }) => `${value} ${title}`.toLowerCase());
    // Value and title are searched together, so `day Light` and `night Dark` pass by their titles
    // alone.
    return texts.length === 2 && ['light', 'dark'].every((scheme) => texts.some((text) => text.includes(scheme)));
  };
  return toolbar.find(isTheme) ?? null;
}

export function themeScheme(theme: CanvasToolbarGlobal, globals: Globals): 'light' | 'dark' {
  const current = currentValue(theme, globals);
  const title = theme.items.find(({ value }) => value === current)?.title;
  // Whatever doesn't mention dark counts as light, even a value that no item has.
  return /dark/i.test(`${current} ${title ?? ''}`) ? 'dark' : 'light';
}

export function otherTheme(theme: CanvasToolbarGlobal, globals: Globals): string {
  const current = currentValue(theme, globals);
  // With no other item to go to, the value stays as it is.
  return theme.items.find(({ value }) => value !== current)?.value ?? current;
}

const currentValue = ({ name, items }: CanvasToolbarGlobal, globals: Globals) => globals[name] ?? items[0]?.value ?? '';
