/*
 * Counts how often the stage is drawn while agent steps arrive in the store. It opens a spec
 * during a run, waits until a step causes no drawing, and then ends the run to see that the count
 * still moves.
 */
import { Profiler } from 'react';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { agentRun, restoreSession } from '../../agent/run.ts';
import { standInDesktop } from '../../bridge/stand-in-desktop.ts';
import { mount } from '../../kit/foundation/mount.ts';
import { documents } from '../../workspace/documents.ts';
import { Stage } from './studio-stage.tsx';

test('an open spec isn’t drawn again for each step that the agent takes', async () => {
  const spec = 'name: Card\ndescription: Holds one subject.';
  // The desktop answers with the same spec that the session restores, so reading it again brings
  // no other text.
  standInDesktop({ readComponent: () => ({ name: 'Card', tsx: 'x', css: '', stories: '', spec }) });
  restoreSession({ artifactKind: 'component', componentName: 'Card', component: null, spec, chatMessages: [] });
  agentRun.set({ isRunning: true });
  documents.set({ view: 'spec' });
  let drawings = 0;
  // onRender is called for each commit in which something below the Profiler was drawn.
  mount(
    <Profiler id="stage" onRender={() => drawings++}>
      <Stage />
    </Profiler>,
  );
  await expect.element(page.getByText('Holds one subject.')).toBeVisible();
  let step = 0;
  // The answers of the services draw it too, on a busy machine later than what follows here.
  const drawnByAgent = async () => {
    const before = drawings;
    // A new number in each call makes the label and the message differ from the last ones, so the
    // store really changes.
    step += 1;
    agentRun.set({ activityLabel: `Step ${step}` });
    agentRun.set({ activityLabel: 'Reviewing result...', chatMessages: [{ role: 'assistant', text: `Step ${step}` }] });
    await new Promise((resolve) => setTimeout(resolve, 50));
    return drawings - before;
  };
  // Asks again every 300 ms until one step adds no drawing.
  await expect.poll(drawnByAgent, { interval: 300, timeout: 20_000 }).toBe(0);
  const settled = drawings;
  agentRun.set({ isRunning: false });
  // The counterpart: the stage depends on isRunning, so a count that stayed still here would prove
  // nothing above.
  await expect.poll(() => drawings).toBeGreaterThan(settled);
});
