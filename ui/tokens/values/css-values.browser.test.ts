/*
 * Holds the project's own CSS checks against a real browser, whose parser and CSS.supports give
 * the expected answers. The first test looks for values that damage the stylesheet around them,
 * the other two compare verdicts on sums and colors text by text.
 */
import { array, assert, constantFrom, property } from 'fast-check';
import { expect, it } from 'vitest';
import { isCssColor } from '../../../common/tokens/css-color.ts';
import { isSum } from '../../../common/tokens/css-sum.ts';
import { isWholeCssValue } from '../../../common/tokens/css-value.ts';
import { findValueFault } from '../../../common/tokens/value-faults.ts';

/** The stylesheet as the browser reads it back, with a value between two others. */
function readBack(value: string): string[] {
  // The neighbours reveal damage: with "}" as the value the first rule ends early, and --after is
  // missing from it.
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(`:root { --before: 1; --probe: ${value}; --after: 2 }\n.next { --n: 3 }`);
  // Each rule gives its selector, then its sorted property names. A --probe that carries a
  // priority is left out, so a swallowed "!important" counts as a loss too.
  return [...sheet.cssRules].flatMap((rule) => {
    const { selectorText, style } = rule as CSSStyleRule;
    const names = [...style].filter((name) => name !== '--probe' || style.getPropertyPriority(name) === '');
    return [selectorText, ...names.sort()];
  });
}

it('takes no text for a complete value that the browser loses anything behind', async () => {
  const piece = constantFrom(
    ...['(', ')', '[', ']', '{', '}', ';', '!important', '"', "'", '\\', '\n', '/*', '*/', 'url(', '\\75rl(', '\\28 '],
    ...['calc(', 'a', '1px', '#', '@', ' ', ',', '-', '×', '<!--', '\f'],
  );
  const whole = [':root', '--after', '--before', '--probe', '.next', '--n'];
  // Checks one direction only, since refused texts are skipped. The fixed list below makes sure
  // that good values are not refused. The seed makes each run try the same texts.
  await assert(
    property(array(piece, { minLength: 1, maxLength: 7 }), (pieces) => {
      const text = pieces.join('');
      if (isWholeCssValue(text)) expect(readBack(text), text).toEqual(whole);
    }),
    { seed: 1, numRuns: 20_000 },
  );
  for (const text of ['calc(1px + (2 * 3px))', '"a; }"', "url(a.png?b;c), 'd'", 'var(--a, [b])', 'Font\\ Name']) {
    expect(isWholeCssValue(text), text).toBe(true);
  }
});

it('agrees with the browser on what can be reckoned', () => {
  const texts = `1px + 2px|(1px + 2px) * 3|2 * (1px + 2px)|3 * 1px / 2|1px + 2|1px * 2px|(1px + 2) * 3|1px + 2px * 3|(2px)*3
    |calc(1px + 2px) * 2|min(1px, 2px) - 3%|1px - (2px - (3px + 4em))|1px+2px|1px +2px|1px 2px + 3px|1px + 2s|-1px * -2|1.5rem - 2px`;
  // Text and verdict stay paired, so a failure names the text.
  const told = texts.split(/\s*\|/).map((text) => [text, isSum(text) && findValueFault(text, 'dimension') === null]);
  expect(told).toEqual(told.map(([text]) => [text, CSS.supports('margin-left', `calc(${text})`)]));
});

it('agrees with the browser on what is a color', () => {
  const texts = `red|ReD|transparent|currentcolor|CanvasText|redd|#fff|#ffff|#ff|#12345|#12345678|ff8800
    |rgb(0 0 0 / 40%)|rgba(0,0,0,.4)|rgb(0,0,0/40%)|rgb(1,2)|rgb(10%,20%,30%)|rgb(10%,20,30%)|rgb(none 0 0)|rgb(0 0 0 0)
    |hsl(210 50% 40%)|hsl(.5turn 50 40 / .2)|hsl(210,50,40)|hwb(210 10% 20%)|hwb(210,10%,20%)|lab(50% 20 30)|oklch(0.7 0.1 250 / 50%)
    |color(display-p3 1 0 0)|color(srgb 1 0)|color(foo 1 0 0)|color-mix(in oklab, red 50%, blue)|rgb(from red r g b / 50%)|rbg(0 0 0)
    |1px|abc|url(a.png)`;
  // The pattern also takes the line breaks before a bar.
  const told = texts.split(/\s*\|/).map((text) => [text, isCssColor(text)]);
  expect(told).toEqual(told.map(([text]) => [text, CSS.supports('color', text as string)]));
});
