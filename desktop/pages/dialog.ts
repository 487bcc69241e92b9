import { element } from './element.ts';

/**
 * Shows a dialog until `settle` is called. Tab stays inside it, and what had the focus before gets it back.
 */
export function showDialog<Answer>(
  build: (settle: (answer: Answer) => void) => { dialog: HTMLElement; focus: HTMLElement; whenLeft: Answer },
): Promise<Answer> {
  const before = document.activeElement;
  return new Promise((resolve) => {
    const settle = (answer: Answer) => {
      layer.remove();
      if (before instanceof HTMLElement) before.focus();
      resolve(answer);
    };
    const { dialog, focus, whenLeft } = build(settle);
    const layer = element('div', { className: 'layer' }, dialog);
    layer.addEventListener('keydown', (event) => {
      if (event.key === 'Escape' && !event.defaultPrevented) {
        event.preventDefault();
        settle(whenLeft);
      }
      if (event.key === 'Tab') keepTabInside(layer, event);
      // The dialog below must not act on the same key.
      event.stopPropagation();
    });
    document.body.append(layer);
    focus.focus();
  });
}

function keepTabInside(layer: HTMLElement, event: KeyboardEvent): void {
  const stops = [...layer.querySelectorAll<HTMLElement>('button, input, select, [tabindex="0"]')].filter(
    (stop) => !(stop as HTMLButtonElement).disabled && stop.tabIndex >= 0 && stop.offsetParent !== null,
  );
  const [edge, other] = event.shiftKey ? [stops[0], stops.at(-1)] : [stops.at(-1), stops[0]];
  if (document.activeElement !== edge) return;
  event.preventDefault();
  other?.focus();
}
