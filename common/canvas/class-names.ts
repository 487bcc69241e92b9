/** Which classes of an element say what it is. Utility classes say how it looks, and generated ones nothing. */

const ALONE =
  'flex|grid|block|inline|inline-flex|inline-block|inline-grid|hidden|relative|absolute|fixed|sticky|static|truncate|italic|underline|uppercase|lowercase|capitalize|border|rounded|shadow|outline|ring|transition|transform|grow|shrink|visible|invisible|isolate|antialiased|contents|group|peer|sr-only|not-sr-only';
/**
 * These count only with a hyphen and a listed value or colour behind them: `text-sm` is a utility,
 * `text-field` is not, since `field` is neither.
 */
const PROPERTY =
  'flex|grid|grid-cols|grid-rows|items|justify|content|self|place-items|place-content|order|col|col-span|row|row-span|gap|gap-x|gap-y|space-x|space-y|divide|divide-x|divide-y|[pm][xytrblse]?|[wh]|size|min-w|min-h|max-w|max-h|d|text|font|fw|fs|leading|tracking|border|border-[xytrblse]|rounded|rounded-[a-z]{1,2}|shadow|opacity|ring|ring-offset|outline|outline-offset|underline-offset|fill|stroke|z|top|right|bottom|left|inset|inset-x|inset-y|start|end|overflow|overflow-x|overflow-y|object|aspect|transition|duration|delay|ease|animate|scale|rotate|translate-x|translate-y|origin|cursor|select|pointer-events|whitespace|break|line-clamp|list|align|float|shrink|grow|basis|transform|tabular|table';
/**
 * A word added here drops its pairing with every property above.
 */
const VALUE =
  '\\d[\\d./]*|px|auto|full|screen|none|min|max|fit|xs|sm|md|base|lg|xl|\\dxl|center|start|end|between|around|evenly|baseline|stretch|hidden|visible|scroll|nowrap|wrap|words|col|row|reverse|thin|light|normal|medium|semibold|bold|mono|sans|serif|tight|tighter|wide|wider|snug|relaxed|loose|pointer|default|not-allowed|transparent|current|inherit|square|video|cover|contain|colors|all|opacity|transform|in|out|in-out|spin|pulse|gpu|nums|fixed|disc|decimal|inside|outside|left|right|top|middle|bottom|justify|[xytrbl]|solid|dashed|flex|grid|block|inline|inline-flex|inline-block';
/** Colours of a palette or a theme. */
const COLOR =
  '[a-z]+-\\d{2,3}|white|black|(?:[a-z]+-)?(?:foreground|background)|primary|secondary|accent|muted|destructive|border|input';
/**
 * The anchors make the whole name fit, so `block` goes and `block-title` stays. The optional
 * hyphen in front takes in `-mt-2`. Colours count only behind the properties named beside them,
 * which is why `btn-primary` stays, whereas anything after `bg-` goes.
 */
const UTILITY = new RegExp(
  `^-?(?:${ALONE}|(?:${PROPERTY})-(?:${VALUE})|bg-.+|(?:text|border|ring|ring-offset|outline|fill|stroke|divide)-(?:${COLOR}))$`,
);
/**
 * The prefix alone doesn't decide. Behind it must come a digit, with nothing but lower-case
 * letters before it, or at least five letters up to the end: `jss12` goes by its digit,
 * `sc-bdVaJa` by its six letters, and `css-grid` stays.
 */
const GENERATED = /^(?:css|sc|jss|emotion|svelte|jsx)-?(?=[a-z]*\d|[a-zA-Z]{5,}$)[\w-]+$/;
/** A condition or a value of its own, as in `hover:underline`, `w-[100px]` and the end of `h-3.5`. */
const SPELLED_OUT = /[:[\]/!@%]|\d\.\d|^\d/;

/**
 * One match is enough to drop a name; order and duplicates are kept.
 */
export const speakingClasses = (classes: readonly string[]): string[] =>
  classes.filter((name) => !SPELLED_OUT.test(name) && !UTILITY.test(name) && !GENERATED.test(name));
