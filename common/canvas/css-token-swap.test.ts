/*
 * Feeds small sheets of CSS, SCSS and Less to the swap of a token in one declaration, then to the
 * taking back of such swaps. `swap` fills in a change of `color` from `--a` to `--b`, and `change`
 * cuts the result down to the stretch that differs, or to the status. Where a hard-coded value
 * gives way or several places may change, the tests call the function itself and compare full
 * texts. `takeSwapBack` gets the sheet as it is now, and as it was before and after one swap.
 */
import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { type SwappedText, swapTokenInStylesheet, type TokenSwap, takeSwapBack } from './css-token-swap.ts';

/** What became of the one place that differs, or why none does. */
function change(source: string, { status, ...answer }: SwappedText): string {
  if (!('content' in answer)) return 'matches' in answer ? `${status} ${answer.matches}` : status;
  const { content } = answer;
  let start = 0;
  // Past the end of both texts each index gives undefined, which equals itself, so only the bound
  // ends the loop when nothing differs.
  while (source[start] === content[start] && start < source.length) start += 1;
  let end = 0;
  // Stops short of what the first loop counted, so no character of `source` falls into both runs.
  // For `.a { color: var(--a) }` and `--b`, `start` is 18 and `end` is 3, which leaves `a → b`.
  while (source.at(-1 - end) === content.at(-1 - end) && end < source.length - start) end += 1;
  return `${source.slice(start, source.length - end)} → ${content.slice(start, content.length - end)}`;
}

/**
 * `part` is spread last, so even an explicit undefined replaces a default.
 */
const swap = (source: string, selector: string, part: Partial<TokenSwap> = {}) =>
  change(source, swapTokenInStylesheet(source, { property: 'color', selector, from: '--a', to: '--b', ...part }));

// In each row just one declaration can be meant. In the first, `&__tab` becomes `.tabs__tab`, so
// the outer `color` with the same token belongs to another selector. In the mixin rows the parent
// is open: `&:focus .i` fits `.b:focus .i` since the state agrees and no rule for the target sets
// `color` itself.
test.each([
  [
    'nested SCSS',
    '.tabs { &__tab { color: var(--a); &:focus-visible { color: var(--a) } } }',
    '.tabs__tab:focus-visible',
  ],
  ['spaces and old pseudo-elements', '.card>.title:before { color: var( --a ) }', '.card > .title::before'],
  ['quotes and stars', "input[type='text'] + *:hover { color: var(--a) }", 'input[type="text"] + :hover'],
  ['a condition inside the rule', '.a { @media (min-width: 1px) { color: var(--a) } }', '.a'],
  ['a parent behind', '.a { .dark & { COLOR: var(--a) } }', '.dark .a'],
  ['a list of selectors', '.x { .y, &:is(.p, .q) { color: var(--a) } }', '.x:is(.p, .q)'],
  ['a longer name beside', '.a { color: var(--a-b) } .a { color: var(--a) }', '.a'],
  ['a repeated reference', '.a { color: var(--a, 4px) var(--a) }', '.a'],
  ['comments', "// don't { \n.a, // b\n.c { /* } color: var(--a); */ color: /* var(--a) */ var(--a) }", '.a'],
  ['an address', '.a { background: url(//x.y/a;b{.png) } .b { color: var(--a) }', '.b'],
  ['interpolation', '.#{$p}-x { width: 1px } .a { color: var(--a) }', '.a'],
  ['a mixin', '@mixin ring { &:focus .i { color: var(--a) } } .b { @include ring }', '.b:focus .i'],
  ['a mixin in Less', '.ring(@x: 1px) { color: var(--a) } .b { .ring(); }', '.b'],
  ['an interpolated name', '.@{p}-b { &--c { color: var(--a) } }', '.x-b--c'],
])('finds a token through %s', (_, source, selector) => {
  // A second changed reference would stretch the difference over all that lies between the two, so
  // this also proves that just one was touched.
  expect(swap(source, selector)).toBe('a → b');
});

// A block with an open parent is considered only if it is the sole candidate and `.btn` has no
// `color` of its own; `color: $c` is enough to rule the mixin out. `:hover` differs from the
// target at rest, and `.link` has no placeholder that could become `.btn`.
test.each([
  ['two rules alike', '.btn { color: var(--a) } .btn { color: var(--a) }', 'ambiguous 2'],
  ['only the one for another state', '@mixin m { &:hover { color: var(--a) } }', 'not-found'],
  ['only another rule, since this one comes from an import', '@use "btn"; .link { color: var(--a) }', 'not-found'],
  [
    'a mixin, where the rule has its token from a variable',
    '@mixin m { color: var(--a) } .btn { color: $c }',
    'not-found',
  ],
  ['only a name of the same kind', '.#{$p}-link { color: var(--a) }', 'not-found'],
])('leaves a file with %s', (_, source, outcome) => {
  expect(swap(source, '.btn')).toBe(outcome);
});

// `occurrences` counts references to `--a`, `nth` counts dimensions, so `16px` is dimension 0
// although it stands second. One occurrence that isn't there refuses the whole swap.
test.each<[Partial<TokenSwap>, string]>([
  [{}, 'var(--b) 16px var(--a)'],
  [{ occurrences: [0, 1] }, 'var(--b) 16px var(--b)'],
  [{ occurrences: [1] }, 'var(--a) 16px var(--b)'],
  [{ from: null, literal: { kind: 'dimension', nth: 0 } }, 'var(--a) var(--b) var(--a)'],
  [{ occurrences: [2] }, 'not-found'],
])('reaches exactly the parts that are meant by %j', (which, padding) => {
  const value = 'var(--a) 16px var(--a)';
  const change = { property: 'padding', selector: '.a', from: '--a', to: '--b', value, ...which };
  const swapped = swapTokenInStylesheet(`.a { padding: ${value} }`, change);
  expect('content' in swapped ? swapped.content : swapped.status).toBe(
    padding === 'not-found' ? padding : `.a { padding: ${padding} }`,
  );
});

// Selector, property and token are the same in both rules. `var(--c)` can't show as `* 2`, but
// `$x` may hold the 2, so the second remains.
test('passes over a declaration whose value the browser can’t mean', () => {
  const source = '.a { margin: calc(var(--a) + var(--c)) } .a { margin: calc(var(--a) * $x) }';
  expect(swap(source, '.a', { property: 'margin', value: 'calc(var(--a) * 2)' })).toBe('a → b');
});

test.each([
  ['.a { color: var(--a) } @media (width < 1px) { .a { color: var(--a); } }', false, 'a → b'],
  ['@media (width < 1px) { .a { color: var(--a) } }', false, 'not-found'],
  ['@layer x { .a { color: var(--a) } } .a { @supports (a: b) { color: var(--a) } }', true, 'a → b'],
  ['.a { @include wide { color: var(--a) } }', true, 'a → b'],
])('changes only what applies: %s, conditional: %s', (source, isConditional, outcome) => {
  expect(swap(source, '.a', { isConditional })).toBe(outcome);
});

test('of two rules alike, the value that the browser shows tells which is meant', () => {
  const wide = '@media (min-width: 1px) { .a { padding: 16px } }';
  // `part` is declared further down, which works here because the body of a test runs after the
  // whole module; a table has to stand below it.
  const change = { ...part('dimension', 0, '16px'), property: 'padding', selector: '.a' };
  const content = `.a { padding: 8px } ${wide.replace('16px', 'var(--to)')}`;
  expect(swapTokenInStylesheet(`.a { padding: 8px } ${wide}`, change)).toEqual({ status: 'ok', content });
  // What a variable holds can't be told.
  const unclear = swapTokenInStylesheet(`.a { padding: $wide } ${wide}`, change);
  expect(unclear).toEqual({ status: 'ambiguous', matches: 2 });
});

test('refuses what is no custom property', () => {
  const source = '.a { color: var(--a) }';
  expect(swap(source, '.a', { from: '--a b' })).toBe('not-found');
  expect(swap(source, '.a', { from: undefined as never })).toBe('not-found');
  expect(swap(source, '.a', { to: 'b' })).toBe('not-found');
  expect(swap(source, '.a', { to: '--größe' })).toBe('a → größe');
});

const whole = { from: null, to: '--to' };
/**
 * `nth` counts from 0 among the parts of that kind alone, in the order of the shown value if there
 * is one.
 */
const part = (kind: 'color' | 'dimension' | 'whole', nth: number, value?: string) => ({
  ...whole,
  value,
  literal: { kind, nth },
});

// Shown and written values differ in order and notation: `#CCC` is 204 three times, and the alpha
// of `#0008` is 136 / 255, about 0.53. Sides that the browser folds together change together, so
// dimension 1 of `8px 16px` reaches both `16px` in the file. Where the shown part comes from a
// variable or a sum, no text in the file can take the token, and the swap is refused.
test.each([
  // As written, what is chosen of it, what becomes of it.
  ['color: rgb(0, 0, 0) !important', whole, 'color: var(--to) !important'],
  ['padding: 8px 16px', whole, null],
  ['color: var(--a, red)', whole, null],
  ['outline: 2px dashed teal', part('color', 0, 'teal dashed 2px'), 'outline: 2px dashed var(--to)'],
  ['border: $w solid #CCC', part('color', 0, '1px solid rgb(204, 204, 204)'), 'border: $w solid var(--to)'],
  ['box-shadow: $flat', part('whole', 0, 'rgb(0, 0, 0) 0px 1px'), null],
  ['border: $w solid #CCC', part('dimension', 0, '1px solid rgb(204, 204, 204)'), null],
  ['box-shadow: 0 1px 2px #0008', part('whole', 0, 'rgba(0, 0, 0, 0.53) 0px 1px 2px'), 'box-shadow: var(--to)'],
  // A browser leaves out the sides that repeat another.
  ['padding: 8px 16px 8px 16px', part('dimension', 1), 'padding: 8px var(--to) 8px var(--to)'],
  ['padding: 8px 16px 8px 16px', part('dimension', 1, '8px 16px'), 'padding: 8px var(--to) 8px var(--to)'],
  ['padding: 8px 8px 8px 8px', part('dimension', 0, '8px'), 'padding: var(--to) var(--to) var(--to) var(--to)'],
  ['margin: 0 auto 0px auto', part('dimension', 0, '0px auto'), 'margin: var(--to) auto var(--to) auto'],
  ['border-color: #FFF #ffffff', part('color', 0, 'rgb(255, 255, 255)'), 'border-color: var(--to) var(--to)'],
  ['gap: 4px 4px', part('dimension', 0, '4px'), 'gap: var(--to) var(--to)'],
  ['border-radius: 4px 4px / 2px', part('dimension', 0, '4px / 2px'), null],
  // It shows several declarations as one.
  ['padding: 8px; padding-left: 16px', part('dimension', 0, '8px 8px 8px 16px'), null],
  // The file may hold what the browser never saw.
  ['padding: $a 8px', part('dimension', 0, '4px 8px'), null],
  ['padding: $a 8px', part('dimension', 1, '4px 8px'), 'padding: $a var(--to)'],
  ['padding: 4px 2px + 2px', part('dimension', 0, '4px'), null],
  ['color: #fff', part('color', 0, 'rgb(0, 0, 0)'), null],
  ['padding: .3333333333rem', part('dimension', 0, '0.333333rem'), 'padding: var(--to)'],
])('%s with %j', (written, change, expected) => {
  const property = written.slice(0, written.indexOf(':'));
  const swapped = swapTokenInStylesheet(`.a { ${written} }`, { property, selector: '.a', ...change });
  expect(swapped).toEqual(expected ? { status: 'ok', content: `.a { ${expected} }` } : { status: 'not-found' });
});

/**
 * Each value stands twice in its declaration, inside a call and alone, so one swap changes two
 * parts. `f(2px, 0) 2px` counts as two parts but `f(var(--a), 0) var(--a)` as four; a swap between
 * such forms is taken back as a whole value.
 */
const sheet = (values: string[]) => `.a { ${values.map((value) => `margin: f(${value}, 0) ${value}`).join('; ')} }`;
const swaps = fc.array(fc.tuple(fc.nat(3), fc.constantFrom('var(--a)', 'var(--ab)', 'rgb(0, 0, 0)', '1px')));

test('swaps are taken back in any order, as long as their own value is what they have made of it', () => {
  const check = (made: [place: number, to: string][], picks: number[]) => {
    let values = ['var(--a)', 'var(--a)', 'var(--ab)', '2px'];
    // A swap to the value already there is left out, since its two sheets would not differ. `with`
    // copies the array, so `before` keeps the earlier state.
    const open = made.flatMap(([place, to]) => {
      const before = values;
      values = values.with(place, to);
      return before[place] === to ? [] : [{ place, was: before[place] as string, to, before, after: values }];
    });
    for (const pick of picks) {
      // Once `open` is empty, the remainder is NaN and finds nothing, which ends the run.
      const swapped = open[pick % open.length];
      if (!swapped) return;
      const { place, was, to, before, after } = swapped;
      // If place 0 went from `var(--a)` to `1px` and on to `2px`, the first swap can't be undone
      // while `2px` stands: null is expected, and the values stay as they are.
      const without = values[place] === to ? values.with(place, was) : null;
      // The rule in front shifts every offset and has a `margin` too, so declarations must be
      // counted per selector.
      const now = `/* New */ .b { margin: 0 } ${sheet(values)}`;
      const expected = without && now.replace(sheet(values), sheet(without));
      expect(takeSwapBack(now, sheet(before), sheet(after))).toBe(expected);
      values = without ?? values;
      open.splice(open.indexOf(swapped), 1);
    }
  };
  // The fixed seed repeats the same cases on each run.
  fc.assert(fc.property(swaps, fc.array(fc.nat(), { minLength: 20 }), check), { seed: 1 });
});

// Only parts that the swap changed must still be as it left them, so `var(--t)` beside them may be
// new. A list of fonts that became one token comes back whole. A different number of like
// declarations gives null.
test.each([
  // Before the swap, after it, now, and without it.
  ['padding: 8px 4px', 'padding: var(--s) 4px', 'padding: var(--s) var(--t)', 'padding: 8px var(--t)'],
  ['color: var(--a)', 'color: var(--b)', 'width: 1px;\r\n color:var(--b)', 'width: 1px;\r\n color:var(--a)'],
  ['font-family: A, "B"', 'font-family: var(--f)', 'top: 0; font-family: var(--f)', 'top: 0; font-family: A, "B"'],
  ['color: var(--a)', 'color: var(--b)', 'color: var(--c)', null],
  ['color: var(--a)', 'color: var(--b)', 'background: var(--b)', null],
  // Nobody can tell which of them it was.
  ['color: var(--a)', 'color: var(--b)', 'color: var(--b); color: var(--b)', null],
])('from "%s" to "%s", taken back in "%s"', (before, after, now, expected) => {
  const [was, made, is] = [before, after, now].map((text) => `.a { ${text} }`) as [string, string, string];
  expect(takeSwapBack(is, was, made)).toBe(expected && `.a { ${expected} }`);
});
