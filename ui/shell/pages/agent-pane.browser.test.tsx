import { expect, onTestFinished, test } from 'vitest';
import { page } from 'vitest/browser';
import { agentRun } from '../../agent/run.ts';
import { standInDesktop } from '../../bridge/stand-in-desktop.ts';
import { mount } from '../../kit/foundation/mount.ts';
import { AgentPane } from './agent-pane.tsx';

test('why a run has failed isn’t told again when the next one begins', async () => {
  standInDesktop({ figmaAuthStatus: () => ({ plugin: null }) });
  onTestFinished(() => agentRun.set({ isRunning: false, error: null }));
  agentRun.set({ error: 'fetch failed' });
  mount(<AgentPane />);
  const failure = page.getByText("Couldn't reach the AI service.");
  await expect.element(failure).toBeVisible();
  agentRun.set({ isRunning: true });
  await expect.element(failure).not.toBeInTheDocument();
});
