import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { CanvasHostMessage, CanvasRuntimeMessage } from '../../../common/canvas/protocol.ts';
import { type CanvasBridge, createCanvasBridge } from './canvas-bridge.ts';
import { keepNotes } from './kept-notes.ts';
import { pinnedNote } from './notes.ts';
import { indexOf, standInCanvas } from './stand-in-canvas.ts';
import { standInStory } from './stand-in-story.ts';

const primary = standInStory('Primary');
const ghost = standInStory('Ghost');

let frame: HTMLIFrameElement;
let canvas: ReturnType<typeof standInCanvas>;
let bridge: CanvasBridge;
/**
 * Belongs to the latest connection. A test that connects again has to put the new function here,
 * since the clean-up calls whichever one it finds at the end.
 */
let close: () => void;

beforeEach(async () => {
  frame = document.createElement('iframe');
  // The pointer lies wherever another test has left it.
  frame.style.pointerEvents = 'none';
  canvas = standInCanvas(() => frame);
  bridge = createCanvasBridge({ current: frame });
  await open();
  onTestFinished(() => {
    close();
    frame.remove();
  });
});

async function open() {
  frame.src = canvas.url;
  document.body.append(frame);
  // The bridge listens before the page has loaded, so nothing the page says can be missed.
  close = bridge.connect(canvas.url);
  await expect.poll(canvas.isOpen).toBe(true);
}

const now = () => bridge.state.get();
const index = (stories = [primary, ghost]) => canvas.say(indexOf(stories, { initialGlobals: { theme: 'light' } }));
const ready = (count: number) => expect.poll(() => now().indexes).toBe(count);
/** Whatever the canvas has said so far has come, since its messages come in their order. */
async function allCame() {
  // A zoom that the state can't hold yet serves as a marker: at 2 it says 3 and waits for 3. Tests
  // need this where a message should change nothing, as such a check would also pass before the
  // message came. It leaves the zoom one higher.
  const zoom = now().zoom + 1;
  canvas.say({ type: 'viewport', zoom });
  await expect.poll(() => now().zoom).toBe(zoom);
}
/** What the canvas has heard once it has heard a message of that kind. */
async function hears(type: CanvasHostMessage['type']) {
  const all: CanvasHostMessage[] = [];
  // Each read empties the record, so the polls gather in `all`. While that is empty, `push` gives
  // 0, which isn't `true`, and the polling goes on.
  await expect.poll(() => all.push(...canvas.heard()) && all.some((message) => message.type === type)).toBe(true);
  return all.map(({ source: _, ...message }: CanvasHostMessage & { source?: string }) => message);
}

test('a canvas that loads anew is told all that the designer had set', async () => {
  index();
  await ready(1);
  bridge.selectStory(primary.id);
  bridge.setArg('label', 'New');
  bridge.setGlobal('theme', 'dark');
  bridge.setBackdrop('checker');
  bridge.togglePointerMode('inspect');
  canvas.say({ type: 'viewport', zoom: 2 });
  await expect.poll(() => now().zoom).toBe(2);
  // The pointer mode is the last change made, so this also clears the record of the single
  // changes. What comes after the next index is then the retelling alone.
  await hears('pointer-mode');

  // Order and number count, as the whole list is compared. Arg and global travel inside `select`,
  // and `pins` comes last, which is why the test waits for it.
  const told = [
    { type: 'backdrop', backdrop: 'checker', isDark: false },
    { type: 'pointer-mode', mode: 'inspect' },
    { type: 'spacing-tokens', tokens: [] },
    { type: 'board', board: null },
    { type: 'select', storyId: primary.id, args: { label: 'New' }, globals: { theme: 'dark' } },
    { type: 'zoom', zoom: 2 },
    { type: 'pins', pins: [] },
  ];
  index();
  expect(await hears('pins')).toEqual(told);

  // The server went away and came back.
  close();
  expect(now()).toMatchObject({ stories: null, indexes: 0, phase: 'idle', selectedId: primary.id });
  frame.remove();
  await open();
  // A page that has only loaded is told nothing yet: the retelling waits for its index.
  expect(canvas.heard()).toEqual([]);
  index();
  expect(await hears('pins')).toEqual(told);
});

const payload = {
  tag: 'b',
  className: '',
  path: 'b',
  selector: 'b',
  declarations: [],
  ancestors: [],
  climbed: false,
};

test('who chooses an element is done typing, and who changes it isn’t', async () => {
  const field = document.body.appendChild(document.createElement('input'));
  onTestFinished(() => field.remove());
  field.focus();
  // The update has to come first. After a choice the field would have lost its focus already, and
  // the update would prove nothing.
  canvas.say({ type: 'inspect', payload, isUpdate: true });
  await allCame();
  expect(document.activeElement).toBe(field);
  canvas.say({ type: 'inspect', payload });
  await allCame();
  expect(document.activeElement).toBe(document.body);
});

test('an element stays inspected when the rest of a large library is listed, and goes with the page', async () => {
  canvas.say(indexOf([primary], { hasMore: true }));
  canvas.say({ type: 'inspect', payload });
  // The first index said that more would follow, so this second one completes it and the element
  // stays. The third follows a complete list, and clears it.
  index();
  await ready(2);
  expect(now().inspected).toEqual(payload);
  index();
  await ready(3);
  expect(now().inspected).toBeNull();
  // A late update of an element that is gone neither brings it back nor counts: `inspections`
  // stays at the one choice.
  canvas.say({ type: 'inspect', payload, isUpdate: true });
  await allCame();
  expect(now()).toMatchObject({ inspected: null, inspections: 1 });
});

test('nobody but the page in the frame is heard, and no record that isn’t whole', async () => {
  const other = document.createElement('iframe');
  const stranger = standInCanvas(() => other);
  other.src = stranger.url;
  frame.after(other);
  onTestFinished(() => other.remove());
  await expect.poll(stranger.isOpen).toBe(true);

  // Four that must be ignored: another frame, the studio's own window, an index whose story lacks
  // its fields, and a type that only the studio sends. The other frame has the same origin, so
  // only its window gives it away.
  stranger.say(indexOf([ghost]));
  window.postMessage({ source: 'corvalen-canvas', ...indexOf([ghost]) }, '*');
  canvas.say({ ...indexOf([]), stories: [{ id: 'x' }] } as never);
  canvas.say({ type: 'select' });
  await allCame();
  index([primary]);
  await ready(1);
  expect(now().stories).toEqual([primary]);
});

test('only the selected story’s status counts, and a rendered one is the first value', async () => {
  const told = vi.fn();
  window.addEventListener('corvalen:first-value', told);
  onTestFinished(() => window.removeEventListener('corvalen:first-value', told));
  index();
  await ready(1);
  bridge.selectStory(ghost.id);
  expect(now().phase).toBe('loading');
  canvas.say({ type: 'status', storyId: primary.id, phase: 'ready' });
  // Comes after the other story's `ready`, so once this error shows, that one has been handled
  // without effect. The error carries no text of its own, hence the general sentence.
  canvas.say({ type: 'status', storyId: ghost.id, phase: 'error' });
  await expect.poll(() => now().storyError).toBe('The story failed to render.');
  expect(told).not.toHaveBeenCalled();
  canvas.say({ type: 'status', storyId: ghost.id, phase: 'ready' });
  await vi.waitFor(() => expect(told).toHaveBeenCalledOnce());
  expect(now()).toMatchObject({ phase: 'ready', storyError: null });

  bridge.runPlay();
  canvas.say({ type: 'play-result', storyId: primary.id, ok: false });
  await allCame();
  expect(now().play.running).toBe(true);
  canvas.say({ type: 'play-result', storyId: ghost.id, ok: false });
  await expect.poll(() => now().play).toEqual({ running: false, error: 'The play function failed.' });
});

test('each story has its own notes, with the numbers of the whole list', async () => {
  index();
  await ready(1);
  const pin = (selector: string) => canvas.say({ type: 'annotate', payload: { selector, label: selector } });
  // Without a story there is nothing to pin it to.
  pin('.none');
  await allCame();
  bridge.selectStory(primary.id);
  pin('.a');
  pin('.b');
  // The notes take the story that is selected when they arrive, so they must be in before the next
  // one is selected.
  await allCame();
  bridge.selectStory(ghost.id);
  pin('.c');
  await allCame();
  const [first, , third] = now().annotations;
  // On a board the agent has to look at the story that stands there.
  const cell = { storyId: primary.id, label: 'size: large' };
  // The note stays with the selected story, whose pins it joins, but takes its name from the story
  // in the cell. The label doesn't begin with "Primary", so both are joined.
  canvas.say({ type: 'annotate', payload: { selector: '.d', label: '.d', cell } });
  await allCame();
  expect(now().annotations.at(-1)).toMatchObject({ storyId: ghost.id, storyName: 'Primary · size: large' });
  bridge.removeAnnotation(now().annotations.at(-1)?.id ?? '');
  bridge.setActiveAnnotationId(third?.id ?? null);
  await allCame();
  canvas.heard();
  bridge.removeAnnotation(first?.id ?? '');
  // Of `.a`, `.b` and `.c` the first is gone, so `.c` moves from 3 to 2. `.b` is now 1 but belongs
  // to the other story, and isn't sent.
  expect(await hears('pins')).toEqual([
    { type: 'pins', pins: [{ id: third?.id, selector: '.c', number: 2, active: true }] },
  ]);
  expect(first).toMatchObject({ storyName: 'Primary', componentName: 'Button', text: '', sentAt: null });
});

test('what is written and not sent is there again after the next start, in its own library', () => {
  const open = (library: string) => {
    const canvas = createCanvasBridge({ current: null });
    keepNotes(canvas, library);
    return canvas;
  };
  const note = pinnedNote({ selector: '.a', label: 'a' }, primary);
  const written = { ...note, id: 'written', text: 'Larger' };
  // Only one of the three is kept: the first has no text, and the last has been sent.
  open('ds:react').state.set({ annotations: [note, written, { ...written, id: 'sent', sentAt: 1 }] });
  expect(open('ds:react').state.get().annotations).toEqual([written]);
  expect(open('ds:vue').state.get().annotations).toEqual([]);
  // Clearing also removes the stored entry, so nothing is left for a later run.
  open('ds:react').clearAnnotations();
  expect(open('ds:react').state.get().annotations).toEqual([]);
});

test('a held Alt measures in the canvas although the studio has the focus', async () => {
  index();
  await ready(1);
  await hears('pins');
  const press = (type: string, init: KeyboardEventInit) => window.dispatchEvent(new KeyboardEvent(type, init));
  press('keydown', { key: 'Alt', altKey: true });
  press('keydown', { key: 'Alt', altKey: true, repeat: true });
  press('keydown', { key: 'a', altKey: true });
  window.dispatchEvent(new Event('blur'));
  const heard: CanvasHostMessage[] = [];
  // Two of the four events count: the first Alt and the blur, which lets go of it. The repeat and
  // the letter are not passed on.
  await expect.poll(() => heard.push(...canvas.heard())).toBe(2);

  // Otherwise a short press opens the application's menu.
  const opensMenu = () => press('keydown', { key: 'Alt', altKey: true, cancelable: true });
  // `dispatchEvent` gives false once the default is prevented. The frame takes no pointer events
  // and so never counts as hovered, which leaves the decision to `bridge.hover`.
  expect(opensMenu()).toBe(true);
  bridge.hover('.tag');
  expect(opensMenu()).toBe(false);
  bridge.hover(null);
  expect(opensMenu()).toBe(true);
});

const edit: CanvasRuntimeMessage = { type: 'evaluating', isRunning: true };

test.each<[string, { hasMore: boolean }, CanvasRuntimeMessage[], pageQuery: string]>([
  ['that never ends', { hasMore: true }, [], ''],
  ['that an edit gave a loop', { hasMore: false }, [edit], ''],
  ['that got a loop once another had been looked for', { hasMore: false }, [edit], 'one-by-one='],
])('a story file %s is left out, with no word against any story', async (_, listing, messages, pageQuery) => {
  // Only intervals are faked, so messages and polling go on in real time. The connection is made
  // again below so that its watch starts under the fake ones.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  onTestFinished(() => void vi.useRealTimers());
  close();
  close = bridge.connect(canvas.url);
  bridge.state.set({ pageQuery });
  canvas.say(indexOf([primary], listing));
  await ready(1);
  bridge.selectStory(primary.id);
  for (const message of messages) canvas.say(message);
  await allCame();
  canvas.hang();
  vi.advanceTimersByTime(25_000);
  expect(now().pageQuery).toBe('one-by-one=');
  // The bridge only changes its state here, and the same hung page goes on to speak for its
  // successor. Now that a file is named, the page no longer counts as busy, and a shorter silence
  // is enough.
  canvas.say({ type: 'running-file', importPath: 'src/Loop.stories.tsx' });
  await allCame();
  vi.advanceTimersByTime(12_000);
  // The entry is the time, a space and the path. In a query the space becomes `+` and the slash
  // `%2F`.
  expect(now().pageQuery).toMatch(/^without=\d+\+src%2FLoop.stories.tsx$/);
  expect(now()).toMatchObject({ hanging: [], heldBack: null });
  // A reload by hand drops the left-out file from the query, but has the files run one by one
  // again.
  bridge.reload();
  expect(now().pageQuery).toBe('one-by-one=');
});
