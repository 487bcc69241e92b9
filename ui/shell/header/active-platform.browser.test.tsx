import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { agentRun } from '../../agent/run.ts';
import { standInDesktop } from '../../bridge/stand-in-desktop.ts';
import { mount } from '../../kit/foundation/mount.ts';
import { platforms } from '../../workspace/platforms.ts';
import { ActivePlatform } from './active-platform.tsx';

test('a single platform is offered only while it isn’t set up, and waits for the agent', async () => {
  // With a single platform, initialized alone decides: false keeps the picker, true makes the
  // component return null.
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

test('a library that only the cloud has is listed when one looks, until it is taken off', async () => {
  const remote = { platforms: ['react', 'vue'], multiPlatform: true, defaultPlatform: 'react' };
  standInDesktop({
    // Answers with a new object each time, so a later removal shows only after the list is read
    // again.
    listRemotePlatforms: () => ({ ...remote }),
    retirePlatform: ({ id }: { id: string }) => {
      remote.platforms = remote.platforms.filter((other) => other !== id);
      return { removed: 1 };
    },
  });
  const names = { id: 'react', name: 'React', framework: 'react', customElementPrefix: null };
  const react = { ...names, initialized: false, awaitingSetup: false };
  // Nothing is known of the cloud yet. Opening the picker reads its list, in which vue is the one
  // platform the project lacks.
  platforms.set({ active: 'react', enabled: [react], all: [react], remote: null });
  mount(<ActivePlatform />);
  await page.getByRole('button', { name: /React/ }).click();
  await page.getByRole('button', { name: 'Remove from cloud' }).click();
  await page.getByRole('button', { name: 'Remove', exact: true }).click();
  await expect.poll(() => page.getByText('In the cloud only').query()).toBeNull();
  // The text would also be gone if the whole picker had closed, so this makes sure that it is
  // still open.
  await expect.element(page.getByText('Platforms')).toBeVisible();
});
