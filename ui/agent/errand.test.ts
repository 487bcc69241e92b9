import { expect, onTestFinished, test, vi } from 'vitest';
import { standInConductor } from '../../e2e/harness/stand-in-conductor.ts';
import { artifact } from '../workspace/artifact.ts';
import { runErrand } from './errand.ts';
import { agentRun, followRuns, reset, restoreSession, stop } from './run.ts';
import type { CurrentRun } from './session/current-run.ts';

const ERRAND = { request: 'Combine them', activity: 'Combining both versions of Card…', summary: 'Combine Card' };
const heard = { history: [], error: null };

test.each<[string, (run: CurrentRun) => void, object]>([
  ['writes', (run) => run.onWritten(), { how: 'finished' }],
  ['only looks', () => {}, { how: 'wrote nothing' }],
  ['is stopped', () => stop(), { how: 'stopped' }],
  [
    'fails',
    () => {
      throw new Error('No key');
    },
    { how: 'failed', reason: 'No key' },
  ],
])('an errand that %s says so, and leaves the designer’s conversation as it was', async (_, work, end) => {
  const onAgentComplete = vi.fn();
  followRuns({ onAgentComplete });
  onTestFinished(() => followRuns({ onAgentComplete: undefined }));
  const said = [{ role: 'user', text: 'A card' } as const];
  restoreSession({ artifactKind: 'component', componentName: 'Card', component: null, spec: '', chatMessages: said });
  const before = agentRun.get();
  // The expectations within run while the errand is under way: the agent counts as busy with the
  // errand's activity, and a second errand is refused at once instead of being queued.
  const errand = runErrand(ERRAND, async (run) => {
    expect(agentRun.get()).toMatchObject({ isRunning: true, activityLabel: ERRAND.activity, chatMessages: said });
    // Somebody else's errand has to wait.
    expect(await runErrand(ERRAND)).toMatchObject({ how: 'failed' });
    work(run);
    return heard;
  });
  expect(await errand).toEqual(end);
  expect(agentRun.get()).toEqual(before);
  // Only an errand that finished and wrote something reports its summary. The other three ends
  // leave the follower uncalled.
  expect(onAgentComplete.mock.calls).toEqual('how' in end && end.how === 'finished' ? [['Combine Card']] : []);
  reset();
});

test('an errand asks nobody anything, and what it writes of the open component comes into hand', async () => {
  const component = { tsx: 'mine', css: '', stories: '' };
  restoreSession({ artifactKind: 'component', componentName: 'Card', component, spec: '', chatMessages: [] });
  const before = agentRun.get();
  // A plan would normally wait for the designer's approval. Here the errand goes straight on to
  // its second turn, which writes.
  const plan = { name: 'present_plan', input: { title: 'Combine', steps: [{ title: 'Write it', detail: 'All' }] } };
  const write = { name: 'write_component', input: { name: 'Card', tsx: 'both', css: 'style' } };
  const { conduct, asked } = standInConductor([{ calls: [plan] }, { calls: [write] }], {
    writeComponentFiles: async () => ({ ok: true, path: 'Card' }),
  });
  expect(await runErrand(ERRAND, conduct)).toEqual({ how: 'finished' });
  // The errand's request is the last message of the first turn, as plain text with nothing added.
  expect(asked[0]?.last).toBe(JSON.stringify({ role: 'user', content: [{ type: 'text', text: ERRAND.request }] }));
  expect(artifact.get().component?.tsx).toBe('both');
  expect(agentRun.get()).toEqual(before);
  reset();
});
