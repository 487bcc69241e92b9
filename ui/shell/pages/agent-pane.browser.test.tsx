import { expect, onTestFinished, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { agentRun } from '../../agent/run.ts';
import { standInDesktop } from '../../bridge/stand-in-desktop.ts';
import { mount } from '../../kit/foundation/mount.ts';
import { useStore } from '../../store/store.ts';
import { panelRequest } from '../../studio/panel-request.ts';
import { StudioShell } from '../../studio/studio-shell.tsx';
import { AgentPane } from './agent-pane.tsx';
import './studio-page.css';

test('why a run has failed isn’t told again when the next one begins', async () => {
  standInDesktop({ figmaAuthStatus: () => ({ plugin: null }) });
  // Registered before the store is changed, so that a failed assertion still leaves no error
  // behind for the next test.
  onTestFinished(() => agentRun.set({ isRunning: false, error: null }));
  agentRun.set({ error: 'fetch failed' });
  mount(<AgentPane />);
  const failure = page.getByText("Couldn't reach the AI service.");
  await expect.element(failure).toBeVisible();
  // No error is passed here: the notice has to go because the pane draws an error only while no
  // run is on.
  agentRun.set({ isRunning: true });
  await expect.element(failure).not.toBeInTheDocument();
});

function Studio({ width, height }: { width: number; height: number }) {
  return (
    <div style={{ width, height }}>
      <StudioShell
        request={useStore(panelRequest, (now) => now.latest)}
        isAgentAsking
        library={null}
        agent={<AgentPane />}
        docBar={null}
        stage={null}
        taskbar={null}
      />
    </div>
  );
}

test('what the agent asks stays in sight in a narrower window, and uncovered in a low one', async () => {
  standInDesktop({ figmaAuthStatus: () => ({ plugin: null }) });
  onTestFinished(() => agentRun.set({ isRunning: false, pendingQuestionnaire: null }));
  const fields = ['Tone', 'Size', 'Icon'].map((label) => ({ id: label, type: 'text' as const, label }));
  agentRun.set({ isRunning: true, pendingQuestionnaire: { title: 'Badge', sections: [{ fields }] } });
  await page.viewport(1400, 900);
  const { render } = mount(<Studio width={1400} height={900} />);
  const first = page.getByRole('textbox', { name: 'Tone' });
  await expect.element(first).toBeVisible();
  // From 1400 by 900 down to 700 by 380: the questionnaire is already open and has to stay in
  // sight through the change.
  render(<Studio width={700} height={380} />);
  await expect.element(first).toBeVisible();
  // A click on the stage, outside the pane, must not put the questions away.
  await userEvent.click(document.querySelector('.studio__stage') as Element, { position: { x: 20, y: 20 } });
  const isUncovered = (field: Element) => {
    // elementFromPoint finds nothing outside the viewport, so the field is scrolled in first.
    // Whatever covers the point 20 pixels from its left edge, at half its height, would be
    // returned in its place.
    field.scrollIntoView({ block: 'nearest' });
    const { left, top, height } = field.getBoundingClientRect();
    return document.elementFromPoint(left + 20, top + height / 2) === field;
  };
  for (const { label } of fields) {
    expect(isUncovered(page.getByRole('textbox', { name: label }).element()), label).toBe(true);
  }
});
