import { Profiler } from 'react';
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { agentRun, restoreSession } from '../../agent/run.ts';
import { standInDesktop } from '../../bridge/stand-in-desktop.ts';
import { mount } from '../../kit/foundation/mount.ts';
import { documents } from '../../workspace/documents.ts';
import { Stage } from './studio-stage.tsx';

test('an open spec isn’t drawn again for each step that the agent takes', async () => {
  const spec = 'name: Card\ndescription: Holds one subject.';
  standInDesktop({ readComponent: () => ({ name: 'Card', tsx: 'x', css: '', stories: '', spec }) });
  restoreSession({ artifactKind: 'component', componentName: 'Card', component: null, spec, chatMessages: [] });
  agentRun.set({ isRunning: true });
  documents.set({ view: 'spec' });
  let drawings = 0;
  mount(
    <Profiler id="stage" onRender={() => drawings++}>
      <Stage />
    </Profiler>,
  );
  await expect.element(page.getByText('Holds one subject.')).toBeVisible();
  // On a busy machine the answers of the services draw it once more, later.
  let settled = -1;
  await vi.waitFor(
    () => {
      const before = settled;
      settled = drawings;
      expect(settled).toBe(before);
    },
    { interval: 300, timeout: 20_000 },
  );
  agentRun.set({ activityLabel: 'Calling read_component...' });
  agentRun.set({ activityLabel: 'Reviewing result...', chatMessages: [{ role: 'assistant', text: 'Read it.' }] });
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(drawings).toBe(settled);
  agentRun.set({ isRunning: false });
  await expect.poll(() => drawings).toBeGreaterThan(settled);
});
