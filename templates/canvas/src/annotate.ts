/*
 * Answers a pick in the canvas by posting an `annotate` message with a selector that finds the
 * element again, a readable label, its box in the viewport, the components around it and, for an
 * element on a board, its cell.
 */
import { cellOf } from './board.ts';
import { speakingClasses } from './class-names.ts';
import { ownClasses, selectorFor, textOf } from './dom.ts';
import type { StartTool } from './tool.ts';

/** Tells the studio what a note is pinned to. */
export const annotate: StartTool = (canvas) => ({
  picks: {
    annotate: (element) => {
      const { x, y, width, height } = element.getBoundingClientRect();
      canvas.post({
        type: 'annotate',
        payload: {
          selector: selectorFor(element),
          label: labelOf(element),
          rect: { x, y, width, height },
          components: componentsAround(element, canvas.componentsAt),
          cell: cellOf(element),
        },
      });
    },
  },
});

/** As people would name it: `button.button “Save changes”`. */
function labelOf(element: Element): string {
  const text = textOf(element);
  return (
    [element.localName, speakingClasses(ownClasses(element))[0]].filter(Boolean).join('.') + (text && ` “${text}”`)
  );
}

/** Innermost first. */
function componentsAround(element: Element, componentsAt: (element: Element) => string[]): string[] {
  const names: string[] = [];
  // `reverse` turns the returned array itself around, so `componentsAt` must hand out a fresh one
  // on each call.
  for (let at: Element | null = element; at; at = at.parentElement) names.push(...componentsAt(at).reverse());
  // A set keeps the first occurrence: Icon, Button, Card, Button becomes Icon, Button, Card.
  return [...new Set(names)];
}
