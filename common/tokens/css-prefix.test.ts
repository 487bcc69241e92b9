/*
 * Checks how prefixes are made from typed text and project names, and how they get into a
 * configuration and into component sources.
 */
import { expect, it } from 'vitest';
import {
  prefixCssVarReferences,
  renderStyleDictionaryConfig,
  sanitizeCssPrefix,
  suggestCssPrefix,
} from './css-prefix.ts';

it.each([
  ['My Design System', 'my-design-system'],
  ['  ACME  ', 'acme'],
  ['3D Kit', 'd-kit'],
  ['ds_ui', 'ds-ui'],
  ['--ds-', 'ds'],
  ['42', ''],
])('makes a prefix of %j', (typed, prefix) => expect(sanitizeCssPrefix(typed)).toBe(prefix));

// "2024 Brand Kit" gives the initials "2bk", which lose their leading digit; "123" loses
// everything and falls back to "ds".
it.each([
  ['My Design System', 'mds'],
  ['Acme', 'acme'],
  ['acme-ui', 'au'],
  ['2024 Brand Kit', 'bk'],
  ['123', 'ds'],
  ['', 'ds'],
])('suggests a prefix for %j', (name, prefix) => expect(suggestCssPrefix(name)).toBe(prefix));

it('bakes a prefix into a configuration without letting it out of its quotes', () => {
  const render = (prefix: string) => renderStyleDictionaryConfig("'{{cssPrefix}}'", prefix);
  expect(render('ds')).toBe("'ds'");
  expect(render('')).toBe("''");
  // As a plain replacement string, "$&" would bring the placeholder back, and the quote would end
  // the literal. Evaluating to the same text shows that neither happens.
  const hostile = "$&'+process.exit()+'";
  // biome-ignore lint/security/noGlobalEval: the text is code, and what it evaluates to is the point
  expect(eval(render(hostile))).toBe(hostile);
});

it('prefixes references', () => {
  const source = 'color: var(--color-text, var(--fallback)); border: 0;';
  expect(prefixCssVarReferences(source, 'ds')).toBe('color: var(--ds-color-text, var(--ds-fallback)); border: 0;');
  expect(prefixCssVarReferences(source, '')).toBe(source);
});
