/*
 * Checks the inspector's answers against the browser's own matching of CSS rules, which it asks
 * for over the DevTools protocol. For each inspected element it gathers the matched blocks in
 * Node, then sends them with the inspector's declarations into the page. There `compare` works out
 * which value wins for each longhand and looks for disagreement in both directions. The result is
 * a list of readable sentences, empty if both agree.
 */
import type { Frame } from 'playwright-core';
import type { CanvasInspectResult } from '../../common/canvas/protocol.ts';

interface Written {
  name: string;
  value: string;
  important: boolean;
}

/**
 * Holds what the inspector names as in force against the rules that the browser itself matches, and names each
 * difference. Both are brought to single properties, written as the browser writes them.
 */
export async function differencesFromBrowser(frame: Frame, inspected: CanvasInspectResult[]): Promise<string[]> {
  // Playwright offers such sessions for Chromium only.
  const session = await frame.page().context().newCDPSession(frame);
  // The CSS domain can't be enabled before the DOM domain.
  await session.send('DOM.enable');
  await session.send('CSS.enable');
  const { root } = await session.send('DOM.getDocument');
  const differences: string[] = [];
  for (const { selector, declarations } of inspected) {
    const { nodeId } = await session.send('DOM.querySelector', { nodeId: root.nodeId, selector });
    const { matchedCSSRules = [], inlineStyle } = await session.send('CSS.getMatchedStylesForNode', { nodeId });
    const blocks = matchedCSSRules
      .filter(({ rule }) => rule.origin !== 'user-agent')
      // The canvas marks what is highlighted or forced into a state.
      .filter(({ rule }) => !/[.-]corvalen-/.test(rule.selectorList.text))
      .map(({ rule }) => ({ style: rule.style, layer: (rule.layers ?? []).map(({ text }) => text).join('/') }));
    // Inline styles come last because later blocks override earlier ones in the comparison.
    if (inlineStyle) blocks.push({ style: inlineStyle, layer: 'of the element' });
    const matched = blocks.map(({ style, layer }) => {
      const all = style.cssProperties.filter(({ disabled, parsedOk }) => !disabled && parsedOk !== false);
      // Besides what the author wrote, the browser lists longhands that it derived from
      // shorthands, and these have no range. They are used only where a block has no written
      // property at all.
      const written = all.filter(({ range }) => range);
      const properties = (written.length > 0 ? written : all).map(
        ({ name, value, important }): Written => ({ name, value, important: important ?? false }),
      );
      return { layer, properties };
    });
    // The browser's list is for the element itself as it is now, so declarations for a state or a
    // pseudo-element have no counterpart in it.
    const atRest = declarations.filter((one) => !one.state && !one.pseudo);
    // Playwright sends the function's source to the page. `compare` must therefore not use
    // anything from outside its own body, and its argument must be plain data.
    differences.push(...(await frame.evaluate(compare, { selector, matched, atRest })));
  }
  await session.detach();
  return differences;
}

interface Compared {
  selector: string;
  /** The weakest first; what is important in the earliest layer counts most. */
  matched: { layer: string; properties: Written[] }[];
  atRest: CanvasInspectResult['declarations'];
}

/** Runs in the canvas. */
function compare({ selector, matched, atRest }: Compared): string[] {
  const element = document.querySelector(selector);
  const isReversed = element !== null && getComputedStyle(element).direction === 'rtl';
  // A detached element's style serves as a parser. It is shared by the calls of `expand`, which is
  // why each call empties it first.
  const { style } = document.createElement('i');
  const expand = (property: string, value: string): Map<string, string> => {
    const text = value.replace(/\s*!important\s*$/, '');
    style.cssText = '';
    style.setProperty(property, text);
    // The browser can't split a shorthand before its variables are known, and its longhands read
    // as empty. The whole declaration then stands for each of them: `padding: var(--a)` gives four
    // sides that all have the value `padding: var(--a)`.
    const whole = text.includes('var(') ? `${property}: ${style.getPropertyValue(property)}` : null;
    const [start, end] = isReversed ? ['right', 'left'] : ['left', 'right'];
    // Logical names become physical ones so that both lists use the same keys.
    // `margin-inline-start` turns into `margin-left`, or into `margin-right` where text runs from
    // right to left.
    const sides = { 'block-start': 'top', 'block-end': 'bottom', 'inline-start': start, 'inline-end': end };
    return new Map(
      [...style].map((name) => [
        Object.entries(sides).reduce((now, side) => now.replace(...side), name),
        whole ?? style.getPropertyValue(name),
      ]),
    );
  };

  const inForce = new Map<string, { value: string; important: boolean; layer: string }>();
  for (const { layer, properties } of matched) {
    for (const { name, value, important } of properties) {
      // Custom properties aren't compared. Skipping `revert-layer` leaves the value from before in
      // force.
      if (name.startsWith('--') || value === 'revert-layer') continue;
      for (const [longhand, shown] of expand(name, value)) {
        const before = inForce.get(longhand);
        // An important value yields only to another important one, and only to one from the same
        // layer or from the element's own style. Between layers the earlier one keeps its place,
        // the reverse of what holds for normal values.
        if (before?.important && (!important || (before.layer !== layer && layer !== 'of the element'))) continue;
        inForce.set(longhand, { value: shown, important, layer });
      }
    }
  }

  const named = new Map<string, Set<string>>();
  for (const { property, rawValue } of atRest) {
    for (const [longhand, value] of expand(property, rawValue)) {
      // Where two shorthands overlap, this side can't tell which one sets the rest.
      named.set(longhand, (named.get(longhand) ?? new Set()).add(value));
    }
  }
  const differences: string[] = [];
  for (const [longhand, { value }] of inForce) {
    // In this direction only values with variables count. A plain value that the inspector leaves
    // out is not reported.
    if (value.includes('var(') && !named.get(longhand)?.has(value)) {
      differences.push(
        `${selector} ${longhand}: the browser has ${value}, the inspector ${[...(named.get(longhand) ?? [])]}`,
      );
    }
  }
  for (const { property, rawValue, sides } of atRest) {
    const all = [...expand(property, rawValue)].map(([longhand, value]) => {
      // The corners are tried before the single sides, so `border-top-left-radius` gives
      // `top-left` and not `top`. `row-gap` gives `row`, and a name without a side gives an empty
      // text.
      const [side = ''] = /(top|bottom)-(left|right)|top|right|bottom|left|row|column/.exec(longhand) ?? [];
      return { side, isApplied: inForce.get(longhand)?.value === value };
    });
    // With sides, each longhand on a named side must be in force, and the others may be
    // overridden. Without sides, one longhand in force is enough.
    const isTrue = sides
      ? all.every(({ side, isApplied }) => isApplied || !sides.includes(side))
      : all.some(({ isApplied }) => isApplied);
    if (!isTrue)
      differences.push(`${selector}: the inspector has ${property}: ${rawValue} ${sides ?? ''}, the browser doesn’t`);
  }
  return differences;
}
