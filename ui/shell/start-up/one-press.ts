/**
 * An Enter that is held presses once: otherwise it would also press what the first press has brought. Only the text in which
 * it has begun a new line gets more of them. Answers how to end that.
 */
export function pressOnce(): () => void {
  let first: { event: KeyboardEvent; target: EventTarget | null } | null = null;
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.isComposing) return;
    const { target } = event;
    if (!event.repeat) {
      first = { event, target };
      return;
    }
    const isText = target instanceof HTMLElement && (target.isContentEditable || target.matches('textarea'));
    // Where Enter sends what was written, the first press has kept its new line back.
    if (isText && first?.target === target && !first.event.defaultPrevented) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  window.addEventListener('keydown', onKeyDown, { capture: true });
  return () => window.removeEventListener('keydown', onKeyDown, { capture: true });
}
