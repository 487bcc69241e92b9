/*
 * Checks in a real browser where the keyboard focus goes when starting a run affects the button
 * that was pressed. The screen follows the shared run state, and keepFocus reacts to the same
 * state.
 */
import { expect, onTestFinished, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { agentRun, useAgentRunning } from '../../agent/run.ts';
import { mount } from '../../kit/foundation/mount.ts';
import { Button } from '../../kit/kit.ts';
import { StudioTaskbar } from '../../studio/studio-taskbar.tsx';
import { keepFocus } from './keep-focus.ts';

function Screen() {
  const isRunning = useAgentRunning();
  const begin = () => agentRun.set({ isRunning: true });
  return (
    <>
      <Button disabled={isRunning} onClick={begin}>
        Fix
      </Button>
      <button type="button" onClick={begin}>
        Retry
      </button>
      {!isRunning && (
        <button type="button" onClick={begin}>
          Start
        </button>
      )}
      <StudioTaskbar placeholder="Ask" action="Send" onSubmit={() => {}} onStop={() => {}} />
    </>
  );
}

// Fix is disabled by the run and Start is removed, so both lose the keyboard to the taskbar. Retry
// stays usable and must keep it.
test.each([
  ['Fix', 'Ask'],
  ['Start', 'Ask'],
  ['Retry', 'Retry'],
])('after “%s” the keyboard goes on at “%s”', async (pressed, next) => {
  // The subscription and the run state outlive the mounted screen, so both are undone for the next
  // case.
  onTestFinished(keepFocus());
  onTestFinished(() => agentRun.set({ isRunning: false }));
  mount(<Screen />);
  await userEvent.click(page.getByRole('button', { name: pressed }));
  // What is shown next has had its time.
  await new Promise((resolve) => setTimeout(resolve, 100));
  const role = next === 'Ask' ? 'textbox' : 'button';
  await expect.element(page.getByRole(role, { name: next })).toHaveFocus();
});
