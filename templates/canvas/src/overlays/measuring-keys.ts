export interface MeasuringKeys {
  measures(): 'distance' | 'spacing' | null;
  /** For the times when the studio has the focus, and with it the keys. */
  set(alt: boolean, shift: boolean): void;
}

/** Alt measures distances, with Shift the space in and around an element. */
export function measuringKeys(hasTarget: () => boolean, changed: () => void): MeasuringKeys {
  let measures: ReturnType<MeasuringKeys['measures']> = null;
  /** Alt has measured since it went down. */
  let hasMeasured = false;
  const set = (alt: boolean, shift: boolean) => {
    const next = alt ? (shift ? 'spacing' : 'distance') : null;
    if (next === measures) return;
    measures = next;
    changed();
  };
  for (const type of ['keydown', 'keyup'] as const) {
    const listen = (event: KeyboardEvent) => {
      if (event.key !== 'Alt' && event.key !== 'Shift') return;
      set(event.altKey, event.shiftKey);
      if (event.key !== 'Alt') return;
      hasMeasured = (type === 'keyup' && hasMeasured) || hasTarget();
      // A short press would open the application's menu.
      if (hasMeasured) event.preventDefault();
    };
    window.addEventListener(type, listen, { capture: true });
  }
  window.addEventListener('blur', (event) => {
    // Elements lose it too, and tell the window on the way.
    if (event.target === window) set(false, false);
  });
  return { measures: () => measures, set };
}
