import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { agentRun } from '../../agent/run.ts';
import { mount } from '../../kit/foundation/mount.ts';
import { platforms } from '../../workspace/platforms.ts';
import { ActivePlatform } from './active-platform.tsx';

test('a single platform is offered only while it isn’t set up, and waits for the agent', async () => {
  const enabled = (initialized: boolean) => [
    { id: 'react', name: 'React', framework: 'react', customElementPrefix: null, initialized, awaitingSetup: false },
  ];
  platforms.set({ active: 'react', enabled: enabled(false) });
  mount(<ActivePlatform />);
  const picker = page.getByRole('button', { name: /React/ });
  await expect.element(picker).toBeEnabled();
  agentRun.set({ isRunning: true });
  await expect.element(picker).toBeDisabled();
  agentRun.set({ isRunning: false });
  platforms.set({ enabled: enabled(true) });
  await expect.poll(() => picker.query()).toBeNull();
});
