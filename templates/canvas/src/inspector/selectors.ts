import { specificityOf } from './specificity.ts';

/** The class that a selector ends with. */
const LAST_CLASS = /(?<!\\)\.((?:\\[^\da-f\s]|[\w-])+)$/i;
const INTERACTION = /(?<!\\):(hover|focus-visible|focus-within|focus|active|visited|target)(?![\w-])/g;
/** What else is true of an element in that state. */
const IMPLIED: Record<string, string[]> = {
  ':focus-visible': [':focus', ':focus-within'],
  ':focus': [':focus-within'],
};

export interface Selector {
  text: string;
  /** Without its pseudo-element. */
  base: string;
  pseudo: string | null;
  /** As the browser counts it. */
  weight: number;
  /** A class that all these elements have, if it is plain to see: browsers take far longer to try a selector. */
  className: string | null;
  /** The interactions that it asks for, in its order. */
  asks: readonly string[];
  /** Some interaction is named in it, if only to leave it out. */
  isStated: boolean;
  /** Belongs to the canvas itself. */
  isOwn: boolean;
  /** Names the element where its `@scope` begins; others find only what lies inside. */
  mayBeScope: boolean;
}

/** `written` is what a nested rule says, whose "&" has the weight of the heaviest selector around it. */
export function parseSelector(text: string, written = text, parentWeight = 0): Selector {
  const [pseudo = null] = /::[a-z-]+$/i.exec(text) ?? [];
  const base = text.slice(0, text.length - (pseudo?.length ?? 0)).trim();
  const found = [...base.matchAll(INTERACTION)];
  const asks = found.filter(({ index }) => !isInsideNot(base, index)).map(([interaction]) => interaction);
  return {
    text,
    base,
    pseudo,
    weight: specificityOf(written, parentWeight),
    className: LAST_CLASS.exec(base.replace(INTERACTION, ''))?.[1]?.replaceAll('\\', '') ?? null,
    asks: [...new Set(asks)],
    isStated: found.length > 0,
    isOwn: /[.-]corvalen-/.test(base),
    mayBeScope: false,
  };
}

const inState = new Map<string, string>();

/** Whether it applies to an element with which that is going on, and nothing else. */
export function matches(
  element: Element,
  { base, className, isStated }: Selector,
  state: readonly string[] = [],
): boolean {
  if (className !== null && !element.classList.contains(className)) return false;
  const key = isStated ? `${state.join('')} ${base}` : base;
  const selector = inState.get(key) ?? (isStated ? withState(base, state) : base || '*');
  inState.set(key, selector);
  try {
    return element.matches(selector);
  } catch {
    // It may be newer than the browser.
    return false;
  }
}

function withState(base: string, state: readonly string[]): string {
  const holding = new Set([...state, ...state.flatMap((one) => IMPLIED[one] ?? [])]);
  return base.replace(INTERACTION, (interaction) => (holding.has(interaction) ? ':is(*)' : ':not(*)'));
}

function isInsideNot(selector: string, place: number): boolean {
  const open: boolean[] = [];
  for (let at = 0; at < place; at += 1) {
    if (selector[at] === '(') open.push(selector.slice(0, at).endsWith(':not'));
    if (selector[at] === ')') open.pop();
  }
  return open.includes(true);
}
