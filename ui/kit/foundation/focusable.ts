/** What the browser itself lets the keyboard use. */
export const CONTROLS =
  'a[href], area[href], button, input, select, textarea, summary, iframe, audio[controls], video[controls], ' +
  '[contenteditable]:not([contenteditable="false"])';

/** What the Tab key reaches inside an element, in document order. */
export function focusableIn(container: HTMLElement): HTMLElement[] {
  const found = [...container.querySelectorAll<HTMLElement>(`${CONTROLS}, [tabindex]`)].filter(
    (element) =>
      element.tabIndex >= 0 &&
      !element.matches(':disabled, [inert] *') &&
      element.checkVisibility({ visibilityProperty: true }),
  );
  return found.filter((element) => !isPassedOver(element, found));
}

/** Tab enters a group of radio buttons only at the chosen one. */
function isPassedOver(element: HTMLElement, among: HTMLElement[]): boolean {
  const isRadio = (other: HTMLElement) => other instanceof HTMLInputElement && other.type === 'radio';
  if (!isRadio(element)) return false;
  const { name, form, checked } = element as HTMLInputElement;
  if (!name || checked) return false;
  return among.some((other) => {
    const radio = other as HTMLInputElement;
    return isRadio(other) && radio.checked && radio.name === name && radio.form === form;
  });
}

/** Keeps the Tab key inside: past the last element comes the first, and the other way round. */
export function trapTab(event: Pick<KeyboardEvent, 'key' | 'shiftKey' | 'preventDefault'>, container: HTMLElement) {
  if (event.key !== 'Tab') return;
  const focusable = focusableIn(container);
  const [from, to] = event.shiftKey ? [focusable.at(0), focusable.at(-1)] : [focusable.at(-1), focusable.at(0)];
  if (from && document.activeElement !== from) return;
  event.preventDefault();
  (to ?? container).focus();
}
