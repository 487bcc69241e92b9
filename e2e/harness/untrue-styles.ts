import { expect, vi } from 'vitest';
import type { CanvasInspectResult } from '../../common/canvas/protocol.ts';
import type { CanvasPage } from './canvas-page.ts';

/** What the inspector says of every element of the shown story, or of the styled one around it. */
export async function inspectAll(canvas: CanvasPage): Promise<CanvasInspectResult[]> {
  const root = canvas.canvas.locator('#corvalen-canvas-root');
  const selectors = await root.evaluate((element) => {
    const pathOf = (one: Element): string => {
      if (one === element || !one.parentElement) return '#corvalen-canvas-root';
      return `${pathOf(one.parentElement)} > :nth-child(${[...one.parentElement.children].indexOf(one) + 1})`;
    };
    return [...element.querySelectorAll('*')].map(pathOf);
  });
  await canvas.forget();
  await canvas.send(...selectors.map((selector) => ({ type: 'inspect', selector }) as const));
  return vi.waitFor(async () => {
    const answers = await canvas.received('inspect');
    expect(answers).toHaveLength(selectors.length);
    return answers.map(({ payload }) => payload);
  });
}

/**
 * Has every element of the shown story inspected, and names what the browser doesn't confirm: a custom property with
 * another value, or a declaration at rest that would change the element if it were set on it.
 */
export async function untrueStyles(canvas: CanvasPage): Promise<string[]> {
  const inspected = await inspectAll(canvas);
  return canvas.canvas.locator('#corvalen-canvas-root').evaluate(compareStyles, inspected);
}

/** Runs in the canvas. Nothing moves meanwhile, so what an element says of its transitions can't be tried. */
function compareStyles(_root: Element, inspected: CanvasInspectResult[]): string[] {
  const still = document.createElement('style');
  still.textContent = '* { transition: none !important }';
  document.head.append(still);
  const longhandsOf = (property: string) => {
    const { style } = document.createElement('i');
    style.setProperty(property, 'inherit');
    const sides = { 'block-start': 'top', 'block-end': 'bottom', 'inline-start': 'left', 'inline-end': 'right' };
    return [...style].map((name) => Object.entries(sides).reduce((now, side) => now.replace(...side), name));
  };
  const untrue = inspected.flatMap(({ selector, declarations }) => {
    const element = document.querySelector<HTMLElement>(selector);
    if (!element) return [`${selector} finds nothing`];
    const computed = getComputedStyle(element);
    const written = element.getAttribute('style') ?? '';
    const atRest = declarations.filter((one) => !one.state && !one.pseudo && !one.property.startsWith('transition'));
    return declarations.flatMap((declaration) => {
      const { property, rawValue, varName, resolved, chain } = declaration;
      const name = `${declaration.selector} { ${property}: ${rawValue} }`;
      const links = chain.filter((link) => {
        element.style.setProperty('--probe', link.rawValue);
        return computed.getPropertyValue('--probe') !== computed.getPropertyValue(link.name);
      });
      element.setAttribute('style', written);
      const value = varName === null ? resolved : computed.getPropertyValue(varName).trim();
      // Without a value of its own it has what stands behind the comma.
      const isOff = value ? value !== resolved : !rawValue.includes(resolved);
      // Sides that other declarations set, or take away, are theirs.
      const others = atRest.filter((other) => other !== declaration && other.property.startsWith(`${property}-`));
      const finer = others.flatMap((other) => longhandsOf(other.property));
      const own = longhandsOf(property).filter((longhand) => !finer.includes(longhand));
      const before = own.map((longhand) => computed.getPropertyValue(longhand));
      element.style.setProperty(property, rawValue, 'important');
      const changed = own.filter((longhand, place) => {
        const value = before[place];
        return value !== computed.getPropertyValue(longhand) && (own.length === 1 || value !== '0px');
      });
      element.setAttribute('style', written);
      if (links.length === 0 && !isOff && (changed.length === 0 || !atRest.includes(declaration))) return [];
      return [`${name}: ${[...links.map((link) => link.name), ...changed].join(', ')}`];
    });
  });
  still.remove();
  return untrue;
}
