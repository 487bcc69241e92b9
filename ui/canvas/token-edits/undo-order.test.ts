import { beforeEach, expect, test, vi } from 'vitest';
import { notice } from '../../workspace/notice.ts';
import { createCanvasBridge } from '../frame/canvas-bridge.ts';
import { createCanvasEdits } from './edits.ts';
import { declaration, standInSheet } from './stand-in-sheet.ts';
import { createUndoOrder } from './undo-order.ts';

/** Each step sets its own number. Answers the arg, the global and the token after each undo, until there is none left. */
async function changed(steps: string) {
  const sheet = standInSheet('.btn { color: var(--0) }');
  const bridge = createCanvasBridge({ current: null });
  const edits = createCanvasEdits();
  const order = createUndoOrder(bridge, edits);
  order.show('Button');
  let count = 0;
  const changes: Record<string, () => unknown> = {
    arg: () => bridge.setArg('size', count),
    global: () => bridge.setGlobal('theme', String(count)),
    token: () => edits.swap(declaration({ varName: /--\d/.exec(sheet.content)?.[0] ?? '' }), `--${count}`),
    'other story': () => bridge.selectStory('button--other'),
    'other component': () => order.show('Card'),
    'somebody else': () => {
      sheet.content = sheet.content.replace(/--\d/, '--9');
    },
  };
  for (const step of steps.split(', ')) {
    count += 1;
    // The order goes by the times of the changes, which would all be equal without this, as the
    // faked clock stands still.
    vi.setSystemTime(Date.now() + 1000);
    await changes[step]?.();
  }
  const now = () => {
    const { args, globals } = bridge.state.get();
    return `${args.size ?? '-'}${globals.theme ?? '-'}${/\d/.exec(sheet.content)}`;
  };
  const undone: string[] = [];
  while (await order.undo()) {
    // The order doesn't wait for an edit to be taken back, so the sheet is read only once that has
    // settled.
    await edits.settled();
    undone.push(now());
  }
  return undone.join(' ');
}

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] });
  notice.set({ text: null });
  return () => void vi.useRealTimers();
});

// In the first row the arg becomes 1 and the token --2: undoing the token gives 1-0, undoing the
// arg --0. In the last row only the second swap is newer than the component shown, so --4 goes
// back to --2 and the rest stays.
test.each([
  ['arg, token', '1-0 --0'],
  ['token, arg, token', '2-1 --1 --0'],
  ['arg, global, token, token, arg', '124 123 120 1-0 --0'],
  ['token, token, arg, global, token', '342 3-2 --2 --1 --0'],
  ['global, arg, token, other story, arg, token', '513 -13 -10 --0'],
  ['arg, token, other component, token', '1-2'],
])('the newest change is taken back first, whatever it was: %s', async (steps, undone) => {
  expect(await changed(steps)).toBe(undone);
});

test('a change that can’t be taken back says so once, and lets those before it go on', async () => {
  expect(await changed('arg, token, somebody else')).toBe('1-9 --9');
  expect(notice.get().text).toBe('Button.css has changed since, so it was left as it is.');
});
