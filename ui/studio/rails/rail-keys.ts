/** Moves the focus by one step among the buttons, around both ends. Answers false when none of them has it. */
export function stepFocus(buttons: Iterable<HTMLButtonElement>, step: 1 | -1): boolean {
  const reachable = [...buttons].filter((button) => !button.disabled && button.checkVisibility());
  const index = reachable.indexOf(document.activeElement as HTMLButtonElement);
  if (index === -1) return false;
  reachable.at((index + step) % reachable.length)?.focus();
  return true;
}

/** The key handler of both rails. */
export function railKeyNavigation(event: KeyboardEvent): void {
  const step = event.key === 'ArrowDown' ? 1 : event.key === 'ArrowUp' ? -1 : null;
  if (step === null || event.defaultPrevented) return;
  const rail = event.currentTarget as HTMLElement;
  if (stepFocus(rail.querySelectorAll(':scope > button, :scope > * > button'), step)) event.preventDefault();
}
