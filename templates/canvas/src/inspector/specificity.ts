/** How much a selector weighs, as browsers count it: ids before classes before tags. */
import { splitSelectors } from '../css-text.ts';

/**
 * Each kind gets its own three digits of one number, so weights compare as plain numbers while
 * fewer than 1,000 classes or tags add up: `#a .b i` gives 1,001,001.
 */
const ID = 1_000_000;
const CLASS = 1_000;
const TAG = 1;

const NAME = String.raw`(?:\\.|[\w\u0080-\uffff-])+`;
/**
 * The last alternative takes any character, so a match begins right at `lastIndex` and nothing is
 * skipped.
 */
const TOKEN = new RegExp(`#${NAME}|\\.${NAME}|\\[|::?${NAME}|&|(?:\\|)?${NAME}|.`, 'gsu');
/** They weigh as much as the heaviest selector within. */
const OF_ARGUMENT = /^:(is|not|has|matches|-webkit-any|-moz-any)$/i;
const WITH_ARGUMENT = /^:(nth-child|nth-last-child|host|host-context)$/i;
const OLD_PSEUDO_ELEMENT = /^:(before|after|first-line|first-letter)$/i;

/** `parent` is what "&" weighs. */
export function specificityOf(selector: string, parent = 0): number {
  let weight = 0;
  let at = 0;
  while (at < selector.length) {
    // Set anew each time, since `at` jumps over arguments and the nested calls through `heaviest`
    // move the same expression's `lastIndex`.
    TOKEN.lastIndex = at;
    const [token = ''] = TOKEN.exec(selector) ?? [];
    at += token.length || 1;
    if (token === '[') at = endOf(selector, at);
    const argument =
      token.startsWith(':') && selector[at] === '(' ? selector.slice(at + 1, endOf(selector, at + 1) - 1) : null;
    if (argument !== null) at += argument.length + 2;
    weight += weightOf(token, argument, parent);
  }
  return weight;
}

function weightOf(token: string, argument: string | null, parent: number): number {
  if (token === '&') return parent;
  if (/^#./.test(token)) return ID;
  if (token === '[' || /^\../.test(token)) return CLASS;
  // Has to come before the test for a single colon, which would count these as classes.
  if (token.startsWith('::') || OLD_PSEUDO_ELEMENT.test(token)) return TAG;
  if (/^:where$/i.test(token)) return 0;
  if (OF_ARGUMENT.test(token)) return heaviest(argument ?? '', parent);
  // `:nth-child(2n of .a, #b)` weighs 1,001,000: a class for itself and the id as the heaviest
  // after "of".
  if (WITH_ARGUMENT.test(token))
    return CLASS + heaviest(/^:nth/i.test(token) ? (argument?.split(/\sof\s/)[1] ?? '') : (argument ?? ''), parent);
  if (token.startsWith(':')) return CLASS;
  // Combinators, spaces and `*` add nothing.
  return /[\w\\\u0080-\uffff]/u.test(token) ? TAG : 0;
}

export const heaviest = (selectors: string, parent = 0): number =>
  Math.max(0, ...splitSelectors(selectors).map((one) => specificityOf(one, parent)));

/** Behind the bracket that closes the one before `start`. */
function endOf(selector: string, start: number): number {
  let depth = 1;
  // Escapes and strings are taken whole, so the bracket in `[title=")"]` doesn't close anything.
  for (const { 0: found, index } of selector
    .slice(start)
    .matchAll(/\\.|"(?:[^"\\]|\\.)*"|'(?:[^'\\]|\\.)*'|[()[\]]/gs)) {
    if (found === '(' || found === '[') depth += 1;
    if (found === ')' || found === ']') depth -= 1;
    if (depth === 0) return start + index + 1;
  }
  return selector.length;
}
