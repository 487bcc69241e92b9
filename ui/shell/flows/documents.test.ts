import { beforeEach, expect, test } from 'vitest';
import type { CanvasStoryEntry } from '../../../common/canvas/protocol.ts';
import { agentRun } from '../../agent/run.ts';
import { standInDesktop } from '../../bridge/stand-in-desktop.ts';
import { artifact } from '../../workspace/artifact.ts';
import type { OpenDoc } from '../../workspace/documents.ts';
import { documents } from '../../workspace/documents.ts';
import { libraryLists } from '../../workspace/library-lists.ts';
import { requestDraft, takeDraft } from '../../workspace/request-draft.ts';
import { closeDocuments, dropComponent, openOwner, resetStudio, revealInLibrary, selectArtifact } from './documents.ts';

/** Answers a read of a component when the test says so. */
let reads: Record<string, PromiseWithResolvers<void>>;

beforeEach(() => {
  reads = {};
  const readComponent = async ({ name }: { name: string }) => {
    // A name that nobody holds has no promise here, so its read goes on without waiting for the
    // test.
    await reads[name]?.promise;
    // The tsx tells which component was read. The spec is empty, so snapshotOf puts "name: …" in
    // its place.
    return { name, tsx: `// ${name}`, css: '', stories: '', spec: '' };
  };
  standInDesktop({ readComponent });
  resetStudio();
  documents.set({ open: [] });
});

const component = (name: string): OpenDoc => ({ name, kind: 'component' });
const open = (name: string) => selectArtifact({ ...component(name), view: 'preview' });
/**
 * Has to be called before the component is opened, since the read looks up its promise when it
 * starts.
 */
const hold = (name: string) => {
  reads[name] = Promise.withResolvers();
  return reads[name];
};
const tabs = () => documents.get().open.map(({ name }) => name);
const shown = () => documents.get().current?.name;

test('what was clicked last is shown, whichever answer comes last', async () => {
  const a = hold('A');
  const clicks = [open('A'), open('B')];
  await clicks[1];
  a.resolve();
  await Promise.all(clicks);
  // A's answer came after B had taken the newest turn, so it is dropped and A never gets a tab.
  expect([shown(), tabs()]).toEqual(['B', ['B']]);

  const c = hold('C');
  const late = open('C');
  // B is still in front, so this reads nothing; it only takes a new turn, which makes the pending
  // read of C outdated.
  await open('B');
  c.resolve();
  await late;
  expect(shown()).toBe('B');
  expect(artifact.get()).toMatchObject({ component: { tsx: '// B' }, spec: 'name: B' });
});

// The columns are the document in front, those that are closed, the one shown next and the tabs
// left. With B in front and B, C and D closed, nothing to the right of B remains, so the search
// goes left and finds A.
test.each([
  ['the one in front', 'B', ['B'], 'C', ['A', 'C', 'D']],
  ['the last one', 'D', ['D'], 'C', ['A', 'B', 'C']],
  ['it and its right neighbours', 'B', ['B', 'C', 'D'], 'A', ['A']],
  ['another one', 'B', ['A'], 'B', ['B', 'C', 'D']],
  ['all', 'B', ['A', 'B', 'C', 'D'], undefined, []],
])('closing %s', async (_, front, closed, next, left) => {
  // Opening the front one a second time brings it forward without moving its tab, so the order
  // stays A, B, C, D.
  for (const name of ['A', 'B', 'C', 'D', front]) await open(name);
  await closeDocuments(closed.map(component));
  expect([shown(), tabs()]).toEqual([next, left]);
});

test('a document that is opened again while it closes keeps its tab', async () => {
  for (const name of ['B', 'A']) await open(name);
  const b = hold('B');
  const closing = closeDocuments([component('A')]);
  // A has lost its tab but is still the current document. Opening it gives the tab back, now
  // behind B, and outdates the read of B; closeDocuments then finds the tab and doesn't reset.
  await open('A');
  b.resolve();
  await closing;
  expect([shown(), tabs()]).toEqual(['A', ['B', 'A']]);
});

// The eleventh tab pushes out C1, which leaves C2 to C11. With C11 deleted, its left neighbour C10
// comes to the front, and until that is read nothing is shown.
test('a deleted component leaves at once; the oldest of eleven tabs makes room', async () => {
  for (let index = 1; index <= 11; index++) await open(`C${index}`);
  expect(tabs()).toHaveLength(10);
  const neighbour = hold('C10');
  const dropping = dropComponent('C11');
  expect(shown()).toBeUndefined();
  neighbour.resolve();
  await dropping;
  expect([shown(), tabs()[0]]).toEqual(['C10', 'C2']);
});

test('a story opens in the component that the library lists for it', async () => {
  libraryLists.set({ components: ['Card', 'PopUp'] });
  const importPath = 'src/overlays/PopUp/PopUp.stories.tsx';
  // The story calls its component "Pop Up" and the library lists "PopUp", so the name shown proves
  // that the listed owner was found and not the fallback to the story's own name.
  await openOwner({ id: 'overlays-pop-up--wide', componentName: 'Pop Up', importPath } as CanvasStoryEntry);
  expect(shown()).toBe('PopUp');
  expect(documents.get()).toMatchObject({ view: 'preview', requestedStoryId: 'overlays-pop-up--wide' });
});

test('nothing takes the place of what the agent works on', async () => {
  for (const name of ['B', 'A']) await open(name);
  const c = hold('C');
  const coming = open('C');
  // The start of a run takes a turn, so the read of C that is still pending can't replace A when
  // it arrives.
  agentRun.set({ isRunning: true, activityLabel: 'Writing the component…' });
  c.resolve();
  await coming;
  await open('B');
  await revealInLibrary(component('B'));
  expect([shown(), agentRun.get().isRunning]).toEqual(['A', true]);

  // Another view of the document in hand is allowed during a run, since nothing is read or
  // replaced.
  await selectArtifact({ ...component('A'), view: 'spec' });
  expect(documents.get().view).toBe('spec');
  agentRun.set({ isRunning: false });
  await open('B');
  expect(shown()).toBe('B');
});

test('each open document keeps its conversation and what is half written, until its tab is closed', async () => {
  const say = (text: string) =>
    agentRun.set({ chatMessages: [...agentRun.get().chatMessages, { role: 'user', text } as const] });
  const shownNow = () => [shown(), agentRun.get().chatMessages.map(({ text }) => text), requestDraft.get().text];
  requestDraft.set({ text: 'Rounder' });
  await open('A');
  // It was written with nothing open, and may well be about this.
  expect(shownNow()).toEqual(['A', [], 'Rounder']);
  say('Wider');
  await open('B');
  expect(shownNow()).toEqual(['B', [], '']);
  say('Taller');
  await open('A');
  expect(shownNow()).toEqual(['A', ['Wider'], 'Rounder']);
  resetStudio();
  expect(shownNow()).toEqual([undefined, [], '']);
  // B isn't in front here, yet closing its tab still discards the conversation and draft that were
  // kept for it.
  await closeDocuments([component('B')]);
  await open('B');
  expect(shownNow()).toEqual(['B', [], '']);
});

test('what was written with nothing open is there again once, and not after it was sent', async () => {
  // Something was said already, so it isn't about what is opened next.
  agentRun.set({ chatMessages: [{ role: 'user', text: 'A badge' }] });
  requestDraft.set({ text: 'A round badge' });
  await open('A');
  expect(requestDraft.get().text).toBe('');
  resetStudio();
  // Taking the draft stands for sending it, so the second reset below must find nothing to bring
  // back.
  expect(takeDraft().text).toBe('A round badge');
  await open('A');
  resetStudio();
  expect(requestDraft.get().text).toBe('');
});
