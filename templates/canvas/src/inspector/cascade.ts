/** Which of the declarations for an element is in force, as the browser decides it. */
import { holdsFor } from './containers.ts';
import { longhandsOf } from './longhands.ts';
import { matches, type Selector } from './selectors.ts';
import { type Declaration, isKnown, parseDeclarations, type Scope, type StyleRule } from './stylesheets.ts';

export interface Applied extends Declaration {
  selector: Selector | null;
  /** Null for the element's own style. */
  rule: StyleRule | null;
  /** How far away the scope begins that it is written for. The nearest counts more. */
  distance: number;
  /** The declaration's place among all that apply. */
  place: number;
}

/** The rules, found by the class that an element needs for them. */
export class RuleIndex {
  readonly #byClass = new Map<string, [place: number, rule: StyleRule, selector: Selector][]>();

  constructor(rules: readonly StyleRule[] = []) {
    for (const [place, rule] of rules.entries()) this.add(rule, place);
  }

  /** The place is that among all rules of the page. */
  add(rule: StyleRule, place: number): void {
    for (const selector of rule.selectors) {
      if (selector.isOwn) continue;
      const key = selector.className ?? '';
      const all = this.#byClass.get(key) ?? [];
      this.#byClass.set(key, all);
      all.push([place, rule, selector]);
    }
  }

  for(element: Element): [place: number, rule: StyleRule, selector: Selector][] {
    return ['', ...element.classList].flatMap((name) => this.#byClass.get(name) ?? []);
  }
}

/** All that rules and the element's own style say of the element, in no state or in one of those that rules ask for. */
export function appliedTo(element: Element, index: RuleIndex, computed: CSSStyleDeclaration) {
  const found: { declarations: Applied[]; selector: Selector; state: readonly string[] }[] = [];
  for (const [place, rule, selector] of index.for(element)) {
    const isAtRest = matches(element, selector);
    if (!isAtRest && (selector.asks.length === 0 || !matches(element, selector, selector.asks))) continue;
    const distance = distanceIn(rule.scopes, element, selector.mayBeScope);
    if (distance === null || !holdsFor(rule.containers, computed)) continue;
    const declarations = rule.declarations.map((declaration) => ({ ...declaration, selector, rule, distance, place }));
    found.push({ declarations, selector, state: isAtRest ? [] : selector.asks });
  }
  return found;
}

/** To where the innermost scope begins; null outside of one. */
function distanceIn(scopes: readonly Scope[], element: Element, mayBeScope: boolean): number | null {
  let distance: number | null = Number.POSITIVE_INFINITY;
  for (const { start, end } of scopes) {
    distance = null;
    let steps = 0;
    for (let at: Element | null = element; at && distance === null; at = at.parentElement) {
      if ((steps > 0 || mayBeScope) && (start === null || at.matches(start))) distance = steps;
      else if (end !== null && at.matches(end)) break;
      steps += 1;
    }
    if (distance === null) return null;
  }
  return distance;
}

const OWN = { selector: null, rule: null, distance: 0, place: Number.POSITIVE_INFINITY };

export function ownStyle(element: Element): Applied[] {
  const style = element.getAttribute('style');
  if (!style || !(element instanceof HTMLElement || element instanceof SVGElement)) return [];
  // Scripts that set a property write it there too.
  const declarations = parseDeclarations(element.style.cssText);
  const all = declarations.every(isKnown) ? declarations : parseDeclarations(style);
  return all.map((declaration) => ({ ...declaration, ...OWN }));
}

/** For each single property the declaration that sets it. */
export function cascade(all: readonly Applied[], computed: CSSStyleDeclaration): Map<string, Applied> {
  const byLonghand = new Map<string, Applied[]>();
  for (const one of all) {
    if (one.property.startsWith('--')) continue;
    for (const longhand of longhandsOf(one.property, computed)) {
      const rivals = byLonghand.get(longhand) ?? [];
      byLonghand.set(longhand, rivals);
      rivals.push(one);
    }
  }
  const winners = new Map<string, Applied>();
  for (const [longhand, rivals] of byLonghand) {
    const winner = strongest(rivals);
    if (winner) winners.set(longhand, winner);
  }
  return winners;
}

/**
 * The declaration that wins among those for the same property. Null when the winner gives way to the browser's own
 * stylesheet.
 */
export function strongest(rivals: readonly Applied[]): Applied | null {
  const [first, ...others] = [...rivals].reverse().sort(compare);
  if (!first || /^revert$/i.test(first.value)) return null;
  if (!/^revert-layer$/i.test(first.value)) return first;
  return strongest(others.filter((one) => one.rule?.layer !== first.rule?.layer).reverse());
}

/** Below zero when the first one counts more. Equals keep their order, the later one before. */
function compare(one: Applied, other: Applied): number {
  if (one.isImportant !== other.isImportant) return one.isImportant ? -1 : 1;
  if (!one.rule || !other.rule) return Number(!other.rule) * 1 - Number(!one.rule);
  const layers = other.rule.layer.rank - one.rule.layer.rank;
  if (layers !== 0) return one.isImportant ? -layers : layers;
  const weights = (other.selector?.weight ?? 0) - (one.selector?.weight ?? 0);
  if (weights !== 0 || one.distance === other.distance) return weights || other.place - one.place;
  return one.distance - other.distance;
}
