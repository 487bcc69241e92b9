/*
 * Pins the exact text that composing a stylesheet from a base and its modes yields, along with the
 * selector guards, the extraction of declarations and the warning for orphaned overrides. The
 * layouts come from resolveTokenLayout, so its defaults take part in the expected results.
 */
import { expect, it } from 'vitest';
import { resolveTokenLayout } from '../../layout/token-layout.ts';
import { modeMediaGuard } from '../../layout/token-paths.ts';
import { formatOrphanWarning } from './mode-overlay.ts';
import { composeModeStylesheet, cssDeclarationsOf } from './mode-stylesheet.ts';

const layoutWith = (modes: object) => resolveTokenLayout('/project', { tokens: { modes } });
const BASE = '/* Built. */\n\n:root {\n  --a: 1;\n}\n';
/**
 * The blank line between the declarations matters: it has to stay empty when the media block
 * indents the lines around it.
 */
const dark = { mode: 'dark', css: "/**\n * Built.\n */\n\n[data-theme='dark'] {\n  --a: 2;\n\n  --b: 3;\n}\n" };

it('folds the modes into the default stylesheet', () => {
  const layout = layoutWith({ contexts: ['light', 'dark', 'high-contrast'] });
  // Written on one line, so the space after the brace survives as the one-space indent expected
  // below.
  const contrast = { mode: 'high-contrast', css: 'x { --a: 4; }' };
  // No stylesheet is passed for light, so it gets just a color-scheme rule. The root says "light
  // dark" because dark has a media query and a scheme other than the default.
  expect(composeModeStylesheet(layout, BASE, [dark, contrast])).toBe(`${BASE}
:root {
  color-scheme: light dark;
}

[data-theme='light'] {
  color-scheme: light;
}

/* Mode: dark */
[data-theme='dark'] {
  color-scheme: dark;
  --a: 2;

  --b: 3;
}

@media (prefers-color-scheme: dark) {
  :root:not([data-theme]) {
    --a: 2;

    --b: 3;
  }
}

/* Mode: high-contrast */
[data-theme='high-contrast'] {
  color-scheme: light;
 --a: 4;
}
`);
  // A mode without declarations counts as not built, and with none built the base comes back
  // without even the color-scheme rules.
  expect(composeModeStylesheet(layout, BASE, [{ mode: 'dark', css: ':root {\n}\n' }])).toBe(BASE);
});

it('leaves the choice to the page where the system is not to be followed', () => {
  const layout = layoutWith({ contexts: ['light', 'dark'], css: { mediaQuery: false } });
  const css = composeModeStylesheet(layout, BASE, [dark]);
  expect(css).toContain(':root {\n  color-scheme: light;\n}');
  expect(css).not.toContain('@media');
});

it.each([
  ["[data-theme='{mode}']", ':root:not([data-theme])'],
  ['[ data-mode = {mode} ]', ':root:not([data-mode])'],
  ['.theme-{mode}', ':root:not(.theme-light):not(.theme-dark)'],
  ['html.theme-{mode}', null],
  ["[data-theme='{mode}'] .app", null],
])('lets a choice made through %s win over the system', (selector, guard) => {
  // An attribute guard only needs the attribute to be absent, while a class guard has to exclude
  // the class of each context. Null means no guard, and so no media block.
  expect(modeMediaGuard(layoutWith({ contexts: ['light', 'dark'], css: { selector } }))).toBe(guard);
});

it('takes the declarations out of one rule only', () => {
  expect(cssDeclarationsOf(':root {}')).toBe('');
  // Text without braces is taken whole, trimmed at its end.
  expect(cssDeclarationsOf('--a: 1;\n')).toBe('--a: 1;');
});

it('warns of overrides without a token, naming their files', () => {
  const layout = layoutWith({ contexts: ['light', 'dark'] });
  const orphan = { mode: 'dark', layer: 'semantic', path: 'color.x' };
  expect(formatOrphanWarning(layout, 'default', [])).toBeNull();
  expect(formatOrphanWarning(layout, 'default', [orphan])).toBe(
    `Warning: 1 mode override ignored because the base layer defines no such token:
  color.x (dark, semantic.dark.tokens.json)
A mode can only change tokens the default mode already declares; add the token to the base layer or remove the override.`,
  );
  // The same orphan given twice counts twice.
  expect(formatOrphanWarning(layout, 'default', [orphan, orphan])).toContain('2 mode overrides ignored');
});
