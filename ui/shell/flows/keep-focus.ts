import { agentRun, isAsking } from '../../agent/run.ts';
import { isFocusLost } from '../../kit/kit.ts';
import { focusTaskbar } from '../../studio/studio-taskbar.tsx';

/**
 * A verdict, or a request, often takes away the button that it was given with, or puts it out of use. The keyboard then goes on
 * where the designer writes to the agent. Answers how to end that.
 */
export function keepFocus(): () => void {
  const goOn = () => {
    if (isFocusLost() || document.activeElement?.matches(':disabled, [aria-disabled="true"]')) focusTaskbar();
  };
  let before = '';
  return agentRun.subscribe(() => {
    const now = agentRun.get();
    const state = `${now.isRunning} ${isAsking(now)}`;
    if (state === before) return;
    before = state;
    // A dialog gives the focus back when it closes.
    setTimeout(goOn);
  });
}
