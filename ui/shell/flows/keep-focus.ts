import { agentRun, isAsking } from '../../agent/run.ts';
import { focusTaskbar } from '../../studio/studio-taskbar.tsx';

/**
 * A verdict, or a request, often takes away the button that it was given with. The keyboard then goes on where the
 * designer writes to the agent. Answers how to end that.
 */
export function keepFocus(): () => void {
  let last: Element | null = null;
  const remember = ({ target }: FocusEvent) => {
    last = target as Element;
  };
  const isGone = (element: Element) =>
    !element.isConnected ||
    element.matches(':disabled, [aria-disabled="true"]') ||
    !element.checkVisibility({ visibilityProperty: true });
  const goOn = () => {
    const { activeElement } = document;
    // Whoever has clicked beside all controls has left the last one where it was.
    const isLost = activeElement === null || activeElement === document.body || isGone(activeElement);
    if (isLost && last && isGone(last)) focusTaskbar();
  };
  let before = '';
  const stop = agentRun.subscribe(() => {
    const now = agentRun.get();
    const state = `${now.isRunning} ${isAsking(now)}`;
    if (state === before) return;
    before = state;
    // A dialog gives the focus back when it closes.
    setTimeout(goOn);
  });
  document.addEventListener('focusin', remember);
  return () => {
    stop();
    document.removeEventListener('focusin', remember);
  };
}
