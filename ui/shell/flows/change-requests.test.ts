/*
 * Checks that a sent request reaches the agent, and that it comes back to the draft when it is
 * stopped or fails. Each request is put into requestDraft, from which sendRequest takes it; the
 * outcome is then read from the agent's messages and the draft. The tests share these stores, so
 * each clears up at its end.
 */
import { expect, test } from 'vitest';
import { requestChange } from '../../agent/request-change.ts';
import { agentRun, reset, stop } from '../../agent/run.ts';
import { standInDesktop } from '../../bridge/stand-in-desktop.ts';
import { setCanvasContext } from '../../canvas/context.ts';
import { standInStory } from '../../canvas/frame/stand-in-story.ts';
import { artifact } from '../../workspace/artifact.ts';
import { requestDraft, takeDraft } from '../../workspace/request-draft.ts';
import { sendRequest } from './change-requests.ts';

/**
 * Split into lines, so that the canvas context, which follows the typed words after a line of
 * "---", can be checked on its own.
 */
const said = () => agentRun.get().chatMessages.flatMap(({ role, text }) => (role === 'user' ? [text.split('\n')] : []));

const send = (text: string) => {
  requestDraft.set({ text });
  sendRequest();
};

test('a change that is typed goes to the agent with what is on the canvas', async () => {
  standInDesktop({});
  const button = { componentName: 'Button', component: { tsx: 'x', css: '', stories: '' }, componentWritten: true };
  artifact.set(button);
  setCanvasContext({
    componentName: 'Button',
    story: standInStory('Primary'),
    args: {},
    globals: [],
    selection: null,
  });
  send('Calmer');
  // From here on, nothing else comes into hand.
  expect(agentRun.get().isRunning).toBe(true);
  await expect.poll(said).toEqual([['Calmer', '---', expect.any(String), expect.stringContaining('Story: "Primary"')]]);
  reset();
  artifact.set(button);
  send('Bolder');
  // The canvas context is still being put together, so addCanvasContext answers null and
  // sendRequest gives the draft back.
  stop();
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(said()).toEqual([]);
  // It never reached the agent.
  expect(takeDraft().text).toBe('Bolder');

  // What the canvas asks says itself what it is about.
  requestChange('Rounder');
  expect(said()).toEqual([['Rounder']]);
  reset();
});

test('a request that fails stands in its field again, unless something else was written there', async () => {
  standInDesktop({});
  const images = [{ dataUrl: 'data:image/png;base64,AA', name: 'Card' }];
  const wish = { text: 'A card', images, addition: '' };
  requestDraft.set(wish);
  sendRequest();
  expect(requestDraft.get().text).toBe('');
  await expect.poll(() => requestDraft.get()).toMatchObject(wish);
  sendRequest();
  // Written while the request is still under way: giving the failed one back must not overwrite
  // it, nor add the card's image to it.
  requestDraft.set({ text: 'A badge' });
  await expect.poll(() => agentRun.get().error).not.toBeNull();
  expect(requestDraft.get()).toMatchObject({ text: 'A badge', images: [] });
  reset();
  takeDraft();
});
