import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { standInDesktop } from '../bridge/stand-in-desktop.ts';
import { mount } from '../kit/foundation/mount.ts';
import { settings } from '../workspace/settings.ts';
import { WelcomeGate } from './welcome-gate.tsx';

test('without the system’s Node.js the bundled one is offered, and a new project is possible again', async () => {
  const sound = { nodeVersion: 'v24.1.0', npmVersion: '11.0.0', nodeOk: true, npmOk: true, errors: [] };
  const missing = { nodeVersion: '', npmVersion: '', nodeOk: false, npmOk: false, errors: ['Node.js not found'] };
  standInDesktop({
    getSettings: () => ({ recentProjects: [] }),
    // The answer depends only on the flag that is passed in, so the project button can become
    // enabled only after a new check with the bundled Node.js.
    validateNodeNpm: ({ useSystemNode }: { useSystemNode: boolean }) => (useSystemNode ? missing : sound),
  });
  // Set before mounting, so that the first check already asks for the system's Node.js and fails.
  settings.set({ useSystemNode: true });
  mount(<WelcomeGate />);
  const newProject = page.getByRole('button', { name: /^New Project/ });
  await expect.element(newProject).toBeDisabled();
  await page.getByRole('button', { name: 'Use the bundled Node.js' }).click();
  await expect.element(newProject).toBeEnabled();
  await expect.element(page.getByText('Node.js not found')).not.toBeInTheDocument();
});
