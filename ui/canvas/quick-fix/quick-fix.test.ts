/*
 * Drives `createQuickFix` against a disk held in memory, from pinning a note to reverting its fix.
 * `beforeEach` rebuilds the disk and the log of writes and points the desktop calls at them. A
 * test of a fix calls `setUp`, pins a note and passes `fix` a callback that edits `files` as the
 * agent would. It then looks at `run()`, `files` and `written`.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { MakeChange } from '../../agent/request-change.ts';
import { guardWork } from '../../branches/work-gate.ts';
import { standInDesktop } from '../../bridge/stand-in-desktop.ts';
import { artifact, NOTHING_IN_HAND } from '../../workspace/artifact.ts';
import { libraryLists } from '../../workspace/library-lists.ts';
import { afterMessage } from '../frame/bridge-state.ts';
import { createCanvasBridge } from '../frame/canvas-bridge.ts';
import { indexOf } from '../frame/stand-in-canvas.ts';
import { standInStory } from '../frame/stand-in-story.ts';
import { createQuickFix } from './quick-fix.ts';

/**
 * The story's name has a space while the files are under `DatePicker`, and changes are expected
 * under the latter.
 */
const primary = standInStory('Primary', { componentName: 'Date Picker' });
const ghost = standInStory('Ghost');
/**
 * An empty text stands for a file that isn't there, which is also how `putBack` tells that a fix
 * created it.
 */
const NONE = { tsx: '', css: '', stories: '', spec: '', template: '', schema: '' };
type Texts = typeof NONE;

/** On disk, by component. */
let files: Record<string, Texts>;
/** What was written, without what was left alone. */
let written: object[];
let write: (name: string, texts: Partial<Texts>) => void;

beforeEach(() => {
  files = { DatePicker: { ...NONE, tsx: 'a', css: 'b', spec: 'name: DatePicker' }, Button: { ...NONE, tsx: 'c' } };
  written = [];
  write = (name, texts) => {
    // Parts that are undefined are dropped. Otherwise they would show up in `written` and
    // overwrite the texts on disk.
    const given = Object.fromEntries(Object.entries(texts).filter(([, text]) => text !== undefined));
    written.push({ name, ...given });
    files[name] = { ...NONE, ...files[name], ...given };
  };
  standInDesktop({
    // An unknown name answers with empty texts instead of failing, so a component may appear or
    // vanish during a fix.
    readComponent: ({ name }: { name: string }) => ({ name, ...(files[name] ?? NONE) }),
    writeComponentFiles: ({ name, base, ...texts }: Texts & { name: string; base: Texts }) => {
      // A write that starts from an outdated component text is refused, which `requireSaved` turns
      // into an error.
      if (base.tsx !== files[name]?.tsx) return { ok: false, clashes: ['tsx'], now: files[name] };
      write(name, texts);
      return { ok: true };
    },
    writeSpec: ({ name, yaml }: { name: string; yaml: string }) => {
      write(name, { spec: yaml });
      return { ok: true };
    },
  });
  artifact.set({ ...NOTHING_IN_HAND, componentName: 'DatePicker' });
});

function setUp() {
  const bridge = createCanvasBridge({ current: null });
  const change = vi.fn<MakeChange>();
  const quickFix = createQuickFix(bridge, change);
  const say = (message: Parameters<typeof afterMessage>[1]) =>
    bridge.state.set(afterMessage(bridge.state.get(), message));
  say(indexOf([primary, ghost]));
  bridge.selectStory(primary.id);
  // The mark for sent notes lets one comparison check texts, order and state together.
  const notes = () => bridge.state.get().annotations.map(({ text, sentAt }) => (sentAt ? `${text} (sent)` : text));
  return {
    bridge,
    change,
    quickFix,
    notes,
    /** Answers the note that is open then. */
    pin(label: string, text = '') {
      say({ type: 'annotate', payload: { selector: `.${label}`, label, components: ['Button', 'DatePicker'] } });
      // The bridge's subscriber has already opened the new note by now, so its id can be read at
      // once.
      const { noteId } = quickFix.state.get();
      if (noteId) bridge.updateAnnotation(noteId, text);
    },
    isOpen: () => quickFix.state.get().noteId !== null,
    run: () => quickFix.state.get().run,
  };
}

/** Sends the open note, and has the agent do the work. */
async function fix({ change, quickFix, run }: ReturnType<typeof setUp>, work: () => void, wentWell = true) {
  // The phases are checked from inside the agent's turn. `work` runs after `prepare`, so its edits
  // fall between the two snapshots.
  change.mockImplementation(async (_, manner) => {
    expect(run()?.phase).toBe('waiting');
    await manner?.prepare?.();
    expect(run()?.phase).toBe('running');
    work();
    return wentWell;
  });
  quickFix.fixNow();
  // `changes` stays null until the snapshots are compared. An empty list ends the wait too.
  await vi.waitFor(() => expect(run()?.changes).not.toBeNull());
}

test('the newest pin is open as long as its story is there, and leaves no empty note behind', () => {
  const { bridge, quickFix, notes, pin, isOpen } = setUp();
  pin('first');
  pin('second', 'Bolder');
  pin('third', 'Wider');
  // "first" was still blank when the next pin came, so it was removed. "second" had a text and
  // stayed as an ordinary note.
  expect(notes()).toEqual(['Bolder', 'Wider']);
  expect(quickFix.keep()).toBe(true);
  pin('fourth', ' ');
  // Blanks alone don't count as a text, so the note is removed and there is none to keep.
  expect(quickFix.keep()).toBe(false);
  pin('fifth', 'No');
  quickFix.discard();
  pin('sixth', 'Later');
  // Leaving the story closes the note without removing it, so "Later" is still listed.
  bridge.selectStory(ghost.id);
  expect(isOpen()).toBe(false);
  expect(notes()).toEqual(['Bolder', 'Wider', 'Later']);
});

test('a fix that the designer thinks better of leaves the note as it was', () => {
  const { change, quickFix, notes, pin, isOpen, run } = setUp();
  const asked: (() => void)[] = [];
  // The guard collects the work instead of starting it, like a question that awaits its answer.
  // What it returns is run when the test ends, so that later tests aren't held up.
  onTestFinished(guardWork((_, work) => void asked.push(work)));
  pin('day', ' ');
  quickFix.fixNow();
  // A blank note is turned away before the gate is asked.
  expect(asked).toEqual([]);
  pin('day', 'Bolder');
  quickFix.fixNow();
  expect([asked.length, isOpen(), run(), notes()]).toEqual([1, true, null, ['Bolder']]);

  // The question took its time, and Enter was pressed twice.
  quickFix.fixNow();
  // Both callbacks run, but the first marks the note as sent. `openNote` then finds nothing for
  // the second, and the agent is called once.
  for (const begin of asked) begin();
  expect(change.mock.calls).toEqual([[expect.stringContaining('Bolder'), expect.anything()]]);
});

test('a fix is reviewed, and taken back only where it changed something', async () => {
  const studio = setUp();
  const { quickFix, notes, pin, run } = studio;
  pin('day', 'Bolder');
  await fix(studio, () => {
    // The styles swap one line for +1 −1, the stories go from empty to one line for +1 −0, and the
    // spec gains a line for +1 −0.
    files.DatePicker = { ...NONE, tsx: 'a', css: 'b2', stories: 'new', spec: 'name: DatePicker\nx: 1' };
    files.Button = { ...NONE, tsx: 'c2' };
  });
  expect(notes()).toEqual(['Bolder (sent)']);
  expect(run()?.changes?.map(({ label, added, removed }) => `${label} +${added} −${removed}`)).toEqual([
    'DatePicker · styles +1 −1',
    'DatePicker · stories +1 −0',
    'DatePicker · spec +1 −0',
    'Button · component +1 −1',
  ]);

  // Midway, the disk is full.
  const writing = write;
  write = (name, texts) => {
    // DatePicker comes first among the changes, so its files are already back when Button fails.
    if (name === 'Button') throw new Error('No space left');
    writing(name, texts);
  };
  quickFix.review();
  await quickFix.revert();
  expect(quickFix.state.get()).toMatchObject({ isReviewing: true, revertError: 'Couldn’t revert: No space left' });
  write = writing;
  // DatePicker now holds its old texts, which are not the fix's. `componentsChangedSince` accepts
  // them as well, or a second attempt would be refused.
  await quickFix.revert();
  expect(run()).toBeNull();
  // Styles and spec are written by separate calls, hence two entries. Only the first two are
  // compared because the second attempt writes them again.
  expect(written.slice(0, 2)).toEqual([
    { name: 'DatePicker', css: 'b' },
    { name: 'DatePicker', spec: 'name: DatePicker' },
  ]);
  // The stories were empty before the fix, so they stay as created.
  expect(files).toEqual({
    DatePicker: { ...NONE, tsx: 'a', css: 'b', stories: 'new', spec: 'name: DatePicker' },
    Button: { ...NONE, tsx: 'c' },
  });
});

test('what was changed since the fix isn’t lost', async () => {
  const studio = setUp();
  studio.pin('day', 'Bolder');
  await fix(studio, () => {
    files.DatePicker = { ...NONE, tsx: 'a', css: 'b2' };
  });
  // "b3" is neither the "b" from before nor the "b2" of the fix, so reverting would lose it.
  files.DatePicker = { ...NONE, tsx: 'a', css: 'b3' };
  await studio.quickFix.revert();
  expect(studio.quickFix.state.get().revertError).toBe(
    'DatePicker changed again since the fix, so reverting would lose that. Ask the agent to take back what you see below.',
  );
  // The check covers all components before the first write, so a refusal leaves every file alone.
  expect(written).toEqual([]);
});

test('a component is watched under the name of its folder', async () => {
  const studio = setUp();
  // The note names `Button` but the folder is `button`. The list of folders settles which spelling
  // is read.
  libraryLists.set({ components: ['button', 'DatePicker'] });
  files.button = { ...NONE, tsx: 'c' };
  delete files.Button;
  studio.pin('day', 'Bolder');
  await fix(studio, () => {
    files.button = { ...NONE, tsx: 'c2' };
  });
  expect(studio.run()?.changes).toMatchObject([{ label: 'button · component' }]);
  // `beforeEach` doesn't reset this shared list, so the test does it itself.
  libraryLists.set({ components: null });
});

test('a component that others have renamed meanwhile doesn’t come back', async () => {
  const studio = setUp();
  studio.pin('day', 'Bolder');
  await fix(studio, () => {
    files.Calendar = files.DatePicker as Texts;
    delete files.DatePicker;
  });
  // The old name now reads as empty. That is not counted as a change, so a revert has nothing to
  // write back under it.
  expect(studio.run()?.changes).toEqual([]);
});

test('a component that the fix created is not emptied', async () => {
  const studio = setUp();
  // With all its texts empty before the fix, none qualifies for putting back, and the revert ends
  // without a write.
  delete files.Button;
  studio.pin('day', 'Bolder');
  await fix(studio, () => {
    files.Button = { ...NONE, tsx: 'new' };
  });
  await studio.quickFix.revert();
  expect([files, written]).toMatchObject([{ Button: { tsx: 'new' } }, []]);
});

test('a fix that got nowhere is soon forgotten, and its note can be sent again', async () => {
  // The clock keeps moving while the fix is awaited, and the test only has to jump over the
  // notice's time.
  vi.useFakeTimers({ shouldAdvanceTime: true });
  const studio = setUp();
  studio.pin('day', 'Bolder');
  await fix(studio, () => {}, false);
  expect(studio.run()).toMatchObject({ phase: 'done', isUnfinished: true, changes: [] });
  // No file changed and the work went badly, so the note is taken back and loses its sent mark.
  expect(studio.notes()).toEqual(['Bolder']);
  // This is the full `QUICK_FIX_NOTICE_MS`. The timer began within `fix`, so it is due by now.
  vi.advanceTimersByTime(2500);
  expect(studio.run()).toBeNull();
  vi.useRealTimers();
});
