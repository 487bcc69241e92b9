/*
 * Runs the editor on the real operations for reading, saving and brands, in a temporary project
 * that each test gets anew. A test lays files, opens an editor, which reads them, then edits,
 * saves or reads again, and compares both the editor's state and the files on disk. Files that are
 * laid after opening stand for what others write meanwhile. Where the order of answers matters,
 * `held` keeps them back until the test lets them go.
 */
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import type { TokenSave } from '../../../common/tokens/token-changes.ts';
import { layersBelow, resolveReferenceChain } from '../../../common/tokens/token-layers.ts';
import { createBrand, deleteBrand, listBrands, switchBrand } from '../../../lib/tokens/brand-operations.ts';
import { saveFonts } from '../../../lib/tokens/font-support.ts';
import { saveTokens } from '../../../lib/tokens/token-changes.ts';
import { readTokenLayers } from '../../../lib/tokens/token-documents.ts';
import { guardWork, type WorkGate } from '../../branches/work-gate.ts';
import { gatedEdits } from './edit-gate.ts';
import { searchTokens } from './editor-state.ts';
import { keepChanges } from './kept-changes.ts';
import { createTokenEditor, type TokenEditor } from './token-editor.ts';
import type { TokenService } from './token-storage.ts';

const OK = { ok: true } as const;
/**
 * Names no default mode. The tests below count on `light`, the first one, being the default, and
 * on the primitive layer not varying by mode.
 */
const MODES = 'tokens:\n  modes: { contexts: [light, dark] }\n';
const PRIMITIVE = 'tokens/default/primitive.tokens.json';
const SEMANTIC = 'tokens/default/semantic.tokens.json';
const DARK = 'tokens/default/semantic.dark.tokens.json';
const COLORS = { blue: { $value: '#00f' }, red: { $value: '#f00' } };
/**
 * Both roles refer to `COLORS`, so a test that takes a colour away leaves a reference without a
 * target unless it changes this layer, too.
 */
const ROLES = { text: { $value: '{blue}' }, bg: { $value: '{red}' } };

let root: string;

// The editor's operations read `root` when they are called, so they work on the project of the
// test that is running.
beforeEach(async () => {
  root = await mkdtemp(join(tmpdir(), 'token-editor-'));
  await lay({ [PRIMITIVE]: COLORS, [SEMANTIC]: ROLES });
});
afterEach(() => rm(root, { recursive: true }));

/**
 * Replaces whole files and leaves those that aren't named. Text is written as it is, which allows
 * YAML and broken JSON; objects become JSON.
 */
async function lay(files: Record<string, string | object>): Promise<void> {
  for (const [path, content] of Object.entries(files)) {
    await mkdir(dirname(join(root, path)), { recursive: true });
    await writeFile(join(root, path), typeof content === 'string' ? content : JSON.stringify(content));
  }
}

const json = async (path: string) => JSON.parse(await readFile(join(root, path), 'utf8'));

/** The services themselves, on the test's own project. */
function createEditor(changes: Partial<TokenService> = {}) {
  // Drops what the operation gives and answers `OK` instead. A rejection still comes through,
  // which is how the editor learns that a brand can't be created.
  const answer = async (work: Promise<unknown>) => work.then(() => OK);
  // The test's own operations come last and so take the place of the real ones.
  return createTokenEditor({
    readTokenFiles: () => readTokenLayers(root),
    saveTokens: (save) => saveTokens(root, save),
    writeFontConfig: (content) => answer(saveFonts(root, content)),
    rebuildTokens: async () => OK,
    listBrands: () => listBrands(root),
    switchBrand: async (name) => ({ ...OK, ...(await switchBrand(root, name)) }),
    createBrand: (name, source) => answer(createBrand(root, name, source)),
    deleteBrand: (name) => answer(deleteBrand(root, name)),
    ...changes,
  });
}

const shown = ({ state }: TokenEditor, layer: string) => state.get().layers.get(layer);

async function openEditor(changes?: Partial<TokenService>) {
  const editor = createEditor(changes);
  // Before this the state has only empty layers and says that it is loading.
  await editor.refresh();
  return editor;
}

/** Holds each answer back until it is let go, in any order. */
function held<Call extends unknown[], Reply>(operation: (...call: Call) => Promise<Reply>) {
  // In the order in which the operations finish their work, which is what the indexes of `ready`
  // and `letGo` count.
  const answers: (() => void)[] = [];
  // The files are real, and a busy machine is slow.
  const ready = (index: number) =>
    vi.waitFor(() => answers[index] ?? Promise.reject(new Error('no answer yet')), { timeout: 30_000 });
  return {
    operation: async (...call: Call) => {
      // The work is done first and only the answer is held. Once `ready(0)` resolves, a save is in
      // the file already, but the editor doesn't know it yet.
      const reply = await operation(...call);
      await new Promise<void>((resolve) => answers.push(resolve));
      return reply;
    },
    ready,
    // Waits for the answer first, so a test may let go of one whose operation hasn't finished or
    // even begun.
    letGo: async (index: number) => (await ready(index))(),
  };
}

// A plain object would list the keys `1` and `2` before `base`, whatever the order they were added
// in. The configured order has `1` on top, then `2`, then `base`, so `{blue}` has to find `two`
// before it gets to `base`.
it('keeps the order of layers whose ids are whole numbers', async () => {
  await lay({
    'corvalen.yml': "tokens: { layers: [{ id: base }, { id: '2' }, { id: '1' }] }",
    'tokens/default/base.tokens.json': { blue: { $value: 'base' } },
    'tokens/default/2.tokens.json': { blue: { $value: 'two' } },
    'tokens/default/1.tokens.json': { link: { $value: '{blue}' } },
  });
  const editor = await openEditor();
  const { layers } = editor.state.get();
  expect(layersBelow(layers, '1')).toEqual(['2', 'base']);
  expect(resolveReferenceChain('{link}', layers).resolved).toBe('two');
});

describe('a mode', () => {
  // The overlay has an override of `bg` and an `orphan` that the semantic layer has no token for.
  // The orphan counts as no override, but saves have to leave it in the file.
  beforeEach(() => lay({ 'corvalen.yml': MODES, [DARK]: { bg: { $value: '#111' }, orphan: { $value: '#222' } } }));

  it('drops an override again and leaves the layer itself alone', async () => {
    const editor = await openEditor();
    editor.setActiveLayer('semantic');
    editor.setActiveMode('dark');
    expect(editor.state.get().overriddenPaths).toEqual(new Set(['bg']));

    editor.updateToken('semantic', 'text', { $value: '{red}' });
    expect(shown(editor, 'semantic')).toMatchObject({ text: { $value: '{red}' } });
    // In the dark mode this takes away the override, not the token, so the layer's own value shows
    // again.
    editor.deleteToken('semantic', 'text');
    expect(shown(editor, 'semantic')).toMatchObject({ text: ROLES.text });
    // The overlay file had no `text`, so the edit has no `before`. Saving it deletes what isn't
    // there and leaves the file as it was.
    expect([...editor.state.get().edits.values()]).toEqual([
      { layer: 'semantic', path: 'text', mode: 'dark', kind: 'delete', token: { $value: '' } },
    ]);

    expect(await editor.save()).toEqual(OK);
    expect(await json(DARK)).toEqual({ bg: { $value: '#111' }, orphan: { $value: '#222' } });
    expect(await json(SEMANTIC)).toEqual(ROLES);
  });

  it('lets its unsaved change of a token go with the token, and come back with it', async () => {
    const editor = await openEditor();
    const edits = () => [...editor.state.get().edits.values()].map(({ mode = 'light', kind }) => `${mode}: ${kind}`);
    editor.setActiveMode('dark');
    editor.updateToken('semantic', 'bg', { $value: '{blue}' });
    editor.setActiveMode('light');
    // Deleting the token in the default mode also takes away the pending change of its override,
    // so one deletion changes two entries.
    editor.deleteToken('semantic', 'bg');
    // The deletion is two steps in the history, one for each entry. Two undos therefore take back
    // just the deletion, and the dark change is pending again; a third would take that back, too.
    await editor.undo();
    await editor.undo();
    expect(edits()).toEqual(['dark: update']);
    await editor.redo();
    await editor.redo();
    expect(edits()).toEqual(['light: delete']);
    expect(await editor.save()).toEqual(OK);
    expect(await json(SEMANTIC)).toEqual({ text: ROLES.text });
    // The override that the file had goes as well, though no edit of its own is pending for it by
    // now.
    expect(await json(DARK)).toEqual({ orphan: { $value: '#222' } });
  });

  // Both refusals set an error and leave nothing pending, so the state isn't dirty afterwards.
  it('adds nothing, and changes only layers that vary by it', async () => {
    const editor = await openEditor();
    editor.setActiveMode('dark');
    editor.updateToken('primitive', 'blue', { $value: '#008' });
    expect(editor.state.get().error).toBe('The primitive layer does not vary by mode — switch to "light" to edit it.');
    editor.addToken('semantic', 'new', { $value: '{blue}' });
    expect(editor.state.get().error).toBe('New tokens are added in the "light" mode; other modes only override them.');
    expect(editor.state.get().isDirty).toBe(false);
  });

  it('is saved together with the layers themselves, in one step', async () => {
    const save = vi.fn((changes: TokenSave) => saveTokens(root, changes));
    const editor = await openEditor({ saveTokens: save });
    // Makes two entries for the same token, since the key of an overlay's edit begins with its
    // mode. `light` comes last because the primitive layer can be edited in the default mode only.
    for (const mode of ['dark', 'light']) {
      editor.setActiveMode(mode);
      editor.updateToken('semantic', 'text', { $value: '{red}' });
    }
    editor.updateToken('primitive', 'blue', { $value: '#008' });
    expect(await editor.save()).toEqual(OK);
    expect(save).toHaveBeenCalledOnce();
    expect(await json(PRIMITIVE)).toMatchObject({ blue: { $value: '#008' } });
    expect(await json(SEMANTIC)).toMatchObject({ text: { $value: '{red}' } });
    expect(await json(DARK)).toMatchObject({ text: { $value: '{red}' } });
  });
});

// Each row has a path and the error that it meets, or null where the token may be added. Names are
// checked within the layer, against the other layers, and by their custom property: `size-md` and
// `size.md` would both be `--size-md`.
describe('adding a token', () => {
  it.each([
    ['size.md', 'There is already a token "size.md".'],
    ['size', '"size" is a group of tokens. Choose another name.'],
    ['size.md.x', '"size.md" is a token, so there can be no "size.md.x" below it.'],
    ['size.$type', `"size.$type" can't be the name of a token.`],
    ['size.__proto__', `"size.__proto__" can't be the name of a token.`],
    ['size-md', '"size.md" has the custom property --size-md already. Choose another name.'],
    ['color.accent', 'Another layer has a token "color.accent" already. Choose another name.'],
    ['color', 'Another layer has the token "color.accent", so there can be no "color" here. Choose another name.'],
    ['size.lg', null],
  ])('at %s', async (path, error) => {
    const size = { md: { $value: '4px' } };
    // Both layers have one of them, which stands in no other's way.
    await lay({ [PRIMITIVE]: { size }, [SEMANTIC]: { size, color: { accent: { $value: 'red' } } } });
    const editor = await openEditor();
    editor.addToken('primitive', path, { $value: '8px' });
    // A refused token must leave nothing pending, so the save that follows can't bring it into the
    // file.
    expect(editor.state.get()).toMatchObject({ error, isDirty: error === null });
    await editor.save();
    expect(await json(PRIMITIVE)).toEqual({
      size: { md: { $value: '4px' }, ...(error === null && { lg: { $value: '8px' } }) },
    });
  });
});

describe('saving', () => {
  it('leaves what was edited meanwhile for the next save', async () => {
    const save = held(saveTokens);
    const editor = await openEditor({ saveTokens: (changes) => save.operation(root, changes) });
    editor.updateToken('primitive', 'blue', { $value: '#001' });
    editor.updateToken('primitive', 'red', { $value: '#100' });
    const saving = editor.save();
    // From here the first save is in the file, but its answer is still held, so the edits below
    // fall between the two.
    await save.ready(0);
    editor.updateToken('primitive', 'blue', { $value: '#002' });
    editor.updateFontConfig({ imports: [{ url: 'https://fonts.test/a.css' }], faces: [] });
    await save.letGo(0);
    await saving;
    expect(await json(PRIMITIVE)).toEqual({ blue: { $value: '#001' }, red: { $value: '#100' } });
    // `red` is saved and gone. `blue` stays, since its value is `#002` by now and the save wrote
    // `#001`. The fonts are pending as well, but have no entry among the edits.
    expect([...editor.state.get().edits.keys()]).toEqual(['primitive:blue']);

    const next = editor.save();
    // The second save is the second answer, hence index 1.
    await save.letGo(1);
    await next;
    expect(await json(PRIMITIVE)).toEqual({ blue: { $value: '#002' }, red: { $value: '#100' } });
    expect(await json('tokens/default/fonts.json')).toMatchObject({ imports: [{ url: 'https://fonts.test/a.css' }] });
    expect(editor.state.get().isDirty).toBe(false);
  });

  // The refresh finds `#001` in the file before the save has been answered, so the edit is no
  // change any more. The late answer must not bring it back.
  it('is done with what was read again meanwhile', async () => {
    const save = held(saveTokens);
    const editor = await openEditor({ saveTokens: (changes) => save.operation(root, changes) });
    editor.updateToken('primitive', 'blue', { $value: '#001' });
    const saving = editor.save();
    await save.ready(0);
    await editor.refresh();
    await save.letGo(0);
    await saving;
    expect(editor.state.get().isDirty).toBe(false);
  });

  it('is done with what was read again before it reached the file, where groups give the types', async () => {
    await lay({ [PRIMITIVE]: { color: { $type: 'color', blue: COLORS.blue } }, [SEMANTIC]: {} });
    const editor = await openEditor({
      async saveTokens(changes) {
        // Reads while the save is under way but hasn't written yet. The new token is therefore
        // still missing from the file, and its edit stays pending through the refresh until the
        // save is done with it.
        await editor.refresh();
        return saveTokens(root, changes);
      },
    });
    // States the same type that its group gives already.
    editor.addToken('primitive', 'color.red', { $type: 'color', $value: '#f00' });
    await editor.save();
    expect(editor.state.get().edits.size).toBe(0);
  });

  it('keeps what others wrote since the documents were read', async () => {
    const editor = await openEditor();
    editor.updateToken('primitive', 'blue', { $value: '#001' });
    // The editor doesn't read this before it saves. The save has to join its one change to the
    // file as it is now, and the state has to take over the result.
    await lay({ [PRIMITIVE]: { ...COLORS, red: { $value: '#a00' }, green: { $value: '#0f0' } } });
    await editor.save();
    const merged = { blue: { $value: '#001' }, red: { $value: '#a00' }, green: { $value: '#0f0' } };
    expect(await json(PRIMITIVE)).toEqual(merged);
    expect(editor.state.get().layers.get('primitive')).toEqual(merged);
  });

  it('changes only the members of a token that were edited', async () => {
    const blue = { $value: '#00f', $description: 'Old' };
    await lay({ [PRIMITIVE]: { blue }, [SEMANTIC]: {} });
    const editor = await openEditor();
    editor.updateToken('primitive', 'blue', { ...blue, $value: '#001' });
    editor.updateFontConfig({ imports: [{ url: 'https://fonts.test/a.css' }], faces: [] });
    // Differs from what was read in the description and the extensions, while the edit changes the
    // value. No member was changed by both, so there is nothing to decide. The fonts are the same
    // case: the imports are the designer's, the faces are theirs.
    const theirs = { $value: '#00f', $description: 'New', $extensions: { 'org.test': { id: 7 } } };
    const faces = [{ family: 'Inter', sources: [{ path: 'inter.woff2', format: 'woff2' }] }];
    await lay({ [PRIMITIVE]: { blue: theirs }, 'tokens/default/fonts.json': { imports: [], faces } });
    expect(await editor.save()).toEqual(OK);
    expect(await json(PRIMITIVE)).toEqual({ blue: { ...theirs, $value: '#001' } });
    expect(await json('tokens/default/fonts.json')).toMatchObject({
      imports: [{ url: 'https://fonts.test/a.css' }],
      faces: [{ family: 'Inter' }],
    });
  });

  it('waits until it is decided whose value stays, and leaves deleted tokens deleted', async () => {
    const editor = await openEditor();
    editor.updateToken('primitive', 'blue', { $value: '#001' });
    editor.updateToken('primitive', 'red', { $value: '#100' });
    editor.addToken('primitive', 'green', { $value: '#010' });
    // One case for each edit: `blue` was changed by both, `red` is gone from the file, and `green`
    // was added by both with different values.
    const theirs = { blue: { $value: '#00a' }, green: { $value: '#0a0' } };
    await lay({ [PRIMITIVE]: theirs, [SEMANTIC]: {} });
    // Names only `red`, whose edit is given up with this answer. The clashes of `blue` and `green`
    // are reported by the attempts below.
    expect(await editor.save()).toEqual({
      ok: false,
      error: 'The token files have changed and have no place for these unsaved changes any more: red.',
    });
    // Whatever else reads the files again, and however often one tries.
    await editor.refresh();
    const refused = { ok: false, error: expect.stringContaining('others have changed the same: blue, green.') };
    // A build is refused in the same words as a save, and neither writes anything.
    for (const attempt of [editor.save, editor.build]) expect(await attempt()).toEqual(refused);
    expect(await json(PRIMITIVE)).toEqual(theirs);
    // Two ways to decide: `blue` keeps the designer's value, `green` gives way to what the file
    // has. `red` isn't written again.
    editor.keepMine('primitive:blue');
    await editor.dropChange('primitive:green');
    expect(await editor.save()).toEqual(OK);
    expect(await json(PRIMITIVE)).toEqual({ blue: { $value: '#001' }, green: { $value: '#0a0' } });
  });

  // A contested edit remembers the value that it was made from. `blue` was made from `#00f`;
  // `#00a` in the file makes it contested, and once `#00f` is back there is no other change left
  // to decide about.
  it('has nothing to decide once the file is as it was', async () => {
    const editor = await openEditor();
    editor.updateToken('primitive', 'blue', { $value: '#001' });
    editor.updateFontConfig({ imports: [{ url: 'https://fonts.test/mine.css' }], faces: [] });
    const fonts = 'tokens/default/fonts.json';
    const theirs = [{ url: 'https://fonts.test/theirs.css' }];
    await lay({ [PRIMITIVE]: { ...COLORS, blue: { $value: '#00a' } }, [fonts]: { imports: theirs, faces: [] } });
    await editor.refresh();
    expect(await editor.save()).toMatchObject({ error: expect.stringContaining('the same: blue, the fonts.') });
    // There was no file of fonts at first. One without imports and faces counts as the same.
    await lay({ [PRIMITIVE]: COLORS, [fonts]: { imports: [], faces: [] } });
    await editor.refresh();
    expect(await editor.save()).toEqual(OK);
    expect(await json(PRIMITIVE)).toMatchObject({ blue: { $value: '#001' } });
  });

  it('asks also about an earlier value that was brought back, and not again about one that was decided', async () => {
    const editor = await openEditor();
    editor.updateToken('primitive', 'blue', { $value: '#001' });
    // Another token in between keeps the two changes of `blue` apart. Right after each other they
    // would join into one step, and the undo below would not stop at `#001`.
    editor.updateToken('primitive', 'red', { $value: '#100' });
    editor.updateToken('primitive', 'blue', { $value: '#002' });
    await lay({ [PRIMITIVE]: { ...COLORS, blue: { $value: '#00a' } } });
    await editor.refresh();
    // Puts `#001` in the place of `#002`, but keeps what is known about the others' `#00a`. The
    // older value is as contested as the newer one was.
    await editor.undo();
    expect(await editor.save()).toMatchObject({ ok: false, error: expect.stringContaining('the same: blue.') });
    editor.updateToken('primitive', 'blue', { $value: '#003' });
    editor.keepMine('primitive:blue');
    // Goes back from `#003` to `#001`, and the decision made for the entry stays with it, so the
    // save has nothing to ask.
    await editor.undo();
    expect(await editor.save()).toEqual(OK);
    expect(await json(PRIMITIVE)).toMatchObject({ blue: { $value: '#001' } });
  });

  it('asks nothing about a change that follows an undo at once', async () => {
    const editor = await openEditor();
    editor.updateToken('primitive', 'blue', { $value: '#001' });
    // Isn't awaited: the old value has to show at once, before the files are read again. Otherwise
    // the next edit would start from `#001`, which the file never had.
    const undone = editor.undo();
    expect(shown(editor, 'primitive')).toEqual(COLORS);
    editor.updateToken('primitive', 'blue', { $value: '#002' });
    await undone;
    expect(await editor.save()).toEqual(OK);
  });

  it('takes back only its own part of what others have added to', async () => {
    const editor = await openEditor();
    editor.updateToken('primitive', 'blue', { $value: '#001' });
    editor.updateToken('primitive', 'red', { $value: '#100' });
    editor.updateToken('primitive', 'blue', { $value: '#002' });
    const blue = { ...COLORS.blue, $description: 'Theirs' };
    await lay({ [PRIMITIVE]: { ...COLORS, blue } });
    await editor.refresh();
    // The step went from `#001` to `#002`, and the pending token has got a description since.
    // Undoing changes the value back to `#001` and leaves the description.
    await editor.undo();
    expect(shown(editor, 'primitive')).toEqual({ blue: { ...blue, $value: '#001' }, red: { $value: '#100' } });

    const [imports, faces] = [[{ url: 'https://fonts.test/a.css' }], [{ family: 'Inter', sources: [] }]];
    editor.updateFontConfig({ imports, faces: [] });
    // The change of the fonts is off the screen while others add a face. The redo has to bring
    // back the imports without taking that face away.
    await editor.undo();
    await lay({ 'tokens/default/fonts.json': { imports: [], faces } });
    await editor.refresh();
    await editor.redo();
    expect(editor.state.get().fontConfig).toMatchObject({ imports, faces: [{ family: 'Inter' }] });
  });

  it('leaves the stylesheets behind until the next build', async () => {
    const rebuildTokens = vi.fn(async () => OK);
    const editor = await openEditor({ rebuildTokens });
    editor.updateToken('primitive', 'blue', { $value: '#001' });
    await editor.save();
    // The save before this went well, so nothing is dirty, but the stylesheets are still behind. A
    // build that fails must leave `isUnbuilt` set.
    rebuildTokens.mockRejectedValueOnce(new Error('no npm'));
    await editor.build();
    // Who comes back to the window still reads why.
    await editor.refresh();
    expect(editor.state.get()).toMatchObject({ isDirty: false, isUnbuilt: true, error: 'no npm' });
    // Broken JSON. That the files can't be read is told in `unreadable`, apart from `error`, which
    // belongs to the last thing that was tried.
    await lay({ [PRIMITIVE]: '{' });
    await editor.refresh();
    expect(editor.state.get().unreadable).toContain('not valid JSON');
    await lay({ [PRIMITIVE]: { ...COLORS, green: { $value: '#0f0' } } });
    // Nothing is pending here, and yet the build has to read the files again: it shows `green` and
    // clears both messages.
    await editor.build();
    expect(editor.state.get()).toMatchObject({ isUnbuilt: false, error: null, unreadable: null });
    expect(shown(editor, 'primitive')).toHaveProperty('green');
  });

  it('names no token any more that the last build could do without', async () => {
    const leftOut = '.corvalen/broken-references.txt';
    await lay({ [leftOut]: 'lost can’t be built.' });
    // The build removes the list of what was left out. The notes can go only if the editor reads
    // the project again afterwards.
    const editor = await openEditor({ rebuildTokens: async () => rm(join(root, leftOut)).then(() => OK) });
    expect(editor.state.get().layout.notes).toEqual(['lost can’t be built.']);
    await editor.build();
    expect(editor.state.get().layout.notes).toEqual([]);
  });

  it('writes nothing while the layers contradict each other', async () => {
    const editor = await openEditor();
    editor.updateToken('semantic', 'bg', { $value: '{gone}' });
    const error = 'Reference not found for semantic.bg: {gone}';
    // A build saves first, and the save fails on the reference. The edit stays pending, so it can
    // be corrected, and the file keeps its old roles.
    expect(await editor.build()).toEqual({ ok: false, error });
    expect(editor.state.get()).toMatchObject({ error, isBuilding: false, edits: { size: 1 } });
    expect(await json(SEMANTIC)).toEqual(ROLES);
  });

  it('goes on beside faults that others have left', async () => {
    // `link` refers to a token of its own layer, which is refused below when an edit does it. Here
    // it is in the file already and doesn't hold up a change elsewhere.
    await lay({ [SEMANTIC]: { ...ROLES, link: { $value: '{text}' } } });
    const editor = await openEditor();
    editor.updateToken('primitive', 'blue', { $value: '#001' });
    expect(await editor.save()).toEqual(OK);
    editor.updateToken('semantic', 'bg', { $value: '{link}' });
    expect(await editor.save()).toEqual({
      ok: false,
      error: 'Reference must not point to another semantic token: {link} in semantic.bg',
    });
  });
});

it('leaves a token alone whose name has a dot, which no path leads to', async () => {
  // The path `space.1.5` is read as `space`, `1`, `5`, so it can't lead to the key `1.5`. It would
  // end up inside the token `space.1` instead, hence the refusal of both changes.
  const scale = { space: { 1: { $value: '4px' }, '1.5': { $value: '6px' } } };
  await lay({ [PRIMITIVE]: scale, [SEMANTIC]: {} });
  const editor = await openEditor();
  for (const edit of [editor.updateToken, editor.deleteToken]) {
    edit('primitive', 'space.1.5', { $value: '7px' });
    expect(editor.state.get()).toMatchObject({ isDirty: false, error: expect.stringContaining('in its file') });
  }
});

describe('reading again', () => {
  it('puts pending edits onto the new documents', async () => {
    const editor = await openEditor();
    editor.updateToken('primitive', 'blue', { $value: '#001' });
    editor.deleteToken('primitive', 'red');
    // There is room for `red.dark` only once the token `red` is gone, so the edits have to be put
    // onto the new documents in the order in which they were made.
    editor.addToken('primitive', 'red.dark', { $value: '#100' });
    await lay({ [PRIMITIVE]: { ...COLORS, green: { $value: '#0f0' } } });
    await editor.refresh();
    expect(editor.state.get()).toMatchObject({ isDirty: true, edits: { size: 3 }, error: null });
    expect(editor.state.get().layers.get('primitive')).toEqual({
      blue: { $value: '#001' },
      green: { $value: '#0f0' },
      red: { dark: { $value: '#100' } },
    });
  });

  it('tells which edits would destroy what the files hold now', async () => {
    const editor = await openEditor();
    editor.updateToken('primitive', 'blue', { $value: '#001' });
    editor.updateToken('primitive', 'red', { $value: '#100' });
    // `blue` has become a group. Writing a token there would destroy `light` and `dark`, so the
    // edit is reported and given up, and the second save writes what is left, `red`.
    const blue = { light: { $value: '#aaf' }, dark: { $value: '#008' } };
    await lay({ [PRIMITIVE]: { ...COLORS, blue }, [SEMANTIC]: {} });
    expect(await editor.save()).toEqual({
      ok: false,
      error: 'The token files have changed and have no place for these unsaved changes any more: blue.',
    });
    expect(await editor.save()).toEqual(OK);
    expect(await json(PRIMITIVE)).toEqual({ blue, red: { $value: '#100' } });
  });

  describe('with slow answers', () => {
    async function openSlowly() {
      const read = held(() => readTokenLayers(root));
      const opening = openEditor({ readTokenFiles: read.operation });
      // The read that opens the editor is number 0, so the tests below begin to count at 1.
      await read.letGo(0);
      return { editor: await opening, read };
    }

    it('drops one that comes after a newer one', async () => {
      const { editor, read } = await openSlowly();
      const older = editor.refresh();
      // The older read must have finished before the file changes, or it would hold the new value
      // as well and the test would show nothing.
      await read.ready(1);
      await lay({ [PRIMITIVE]: { blue: { $value: '#new' } } });
      const newer = editor.refresh();
      await read.letGo(2);
      await newer;
      // Comes last with the old colours. It must neither replace `#new` nor leave the editor
      // loading.
      await read.letGo(1);
      await older;
      expect(editor.state.get().isLoading).toBe(false);
      expect(shown(editor, 'primitive')).toEqual({ blue: { $value: '#new' } });
    });

    it('asks again when a save was quicker', async () => {
      const { editor, read } = await openSlowly();
      editor.updateToken('primitive', 'blue', { $value: '#001' });
      const reading = editor.refresh();
      // This read holds the file from before the save. Its answer is out of date when it comes, so
      // the refresh has to read again.
      await read.ready(1);
      await editor.save();
      await read.letGo(1);
      // Waits for that second read and fails if none is made.
      await read.letGo(2);
      await reading;
      expect(editor.state.get().layers.get('primitive')).toMatchObject({ blue: { $value: '#001' } });
    });
  });

  it('keeps to layers and modes that the project still has', async () => {
    await lay({ 'corvalen.yml': MODES });
    const editor = await openEditor();
    editor.setActiveLayer('component');
    editor.setActiveMode('dark');
    // Takes away both the layer and the mode that are shown. The editor goes back to the first
    // layer and to no mode.
    await lay({ 'corvalen.yml': 'tokens:\n  layers: [{ id: primitive }, { id: semantic }]\n' });
    await editor.refresh();
    expect(editor.state.get()).toMatchObject({ activeLayer: 'primitive', activeMode: '', isOverlayMode: false });
  });
});

describe('brands', () => {
  it('never writes the edits of one brand into another', async () => {
    const save = held(saveTokens);
    const editor = await openEditor({
      saveTokens: (changes) => save.operation(root, changes),
      // The switch succeeds but reports that the build failed. The editor has to show the new
      // brand and the error together.
      switchBrand: async (name) => ({ ...OK, ...(await switchBrand(root, name)), buildError: 'no npm' }),
    });
    expect(await editor.createBrand('acme')).toBe(true);
    editor.updateToken('semantic', 'text', { $value: '{red}' });
    editor.updateToken('component', 'button', { $value: '{text}' });
    const saving = editor.save();
    // Asked for while the save is still held. The edits have to reach the default brand, and the
    // other brand must keep the roles that it was created with.
    const switching = editor.switchBrand('acme');
    await save.letGo(0);
    await Promise.all([saving, switching]);
    expect(await json(SEMANTIC)).toMatchObject({ text: { $value: '{red}' } });
    expect(await json('tokens/acme/semantic.tokens.json')).toEqual(ROLES);
    expect(editor.state.get()).toMatchObject({
      activeBrand: 'acme',
      brands: ['default', 'acme'],
      error: 'Switched to "acme", but not all of its tokens could be built: no npm',
    });
    expect(shown(editor, 'semantic')).toEqual(ROLES);
  });

  it('takes up again only changes of its own', async () => {
    const editor = await openEditor();
    await editor.createBrand('acme');
    editor.updateToken('semantic', 'text', { $value: '{red}' });
    await editor.undo();
    await editor.switchBrand('acme');
    // The step that was undone belongs to the default brand. A redo passes over steps of another
    // brand, so nothing becomes pending here.
    await editor.redo();
    expect(editor.state.get().isDirty).toBe(false);
  });

  it('tells why one cannot be made', async () => {
    const editor = await openEditor();
    expect(await editor.createBrand('default')).toBe(false);
    expect(editor.state.get().error).toBe('Brand "default" already exists');
  });
});

it('brings unsaved changes back to the brand that they belong to', async () => {
  const entries = new Map<string, string>();
  // Has just the three methods that `keepChanges` calls.
  const storage = {
    getItem: (key: string) => entries.get(key) ?? null,
    setItem: (key: string, value: string) => entries.set(key, value),
    removeItem: (key: string) => entries.delete(key),
  } as unknown as Storage;
  const openAgain = async () => {
    const editor = createEditor();
    // Comes before the first read, since what was kept is put back when the state first shows
    // whose tokens these are.
    keepChanges(editor, storage);
    await editor.refresh();
    // The kept changes are put back without anybody waiting for it, which may read the files once
    // more after the refresh has ended.
    await vi.waitFor(() => expect(editor.state.get().isLoading).toBe(false));
    return editor;
  };
  await createBrand(root, 'acme');
  const first = await openAgain();
  first.updateToken('semantic', 'text', { $value: '{red}' });

  // Another program makes another brand the active one.
  await switchBrand(root, 'acme');
  expect(await first.save()).toMatchObject({ ok: false });
  // The refused save leads to the other brand's tokens being shown. Nothing was kept for that
  // brand, so the pending edits are cleared from the state, while the entry stored for the default
  // brand stays.
  await vi.waitFor(() =>
    expect(first.state.get()).toMatchObject({
      isLoading: false,
      isDirty: false,
      error: expect.stringContaining('"acme" is the active brand by now'),
    }),
  );
  expect(shown(first, 'semantic')).toEqual(ROLES);
  expect(await json('tokens/acme/semantic.tokens.json')).toEqual(ROLES);
  await switchBrand(root, 'default');

  const second = await openAgain();
  expect(second.state.get().edits.size).toBe(1);
  expect(shown(second, 'semantic')).toEqual({ text: { $value: '{red}' }, bg: ROLES.bg });
  await second.save();
  // Saving leaves nothing pending, which removes the entry from the storage, so another start
  // finds nothing to bring back.
  expect((await openAgain()).state.get().isDirty).toBe(false);
});

it('asks once before a series of edits', async () => {
  const editor = await openEditor();
  // Runs the work at once, so the first edit has made the state dirty before the second one is
  // tried. That is why the second one doesn't ask.
  const gate = vi.fn<WorkGate>((_, work) => work());
  // What `guardWork` gives back is run at the end of the test, so that later tests don't meet this
  // gate.
  onTestFinished(guardWork(gate));
  const { updateToken } = gatedEdits(editor);
  updateToken('primitive', 'blue', { $value: '#001' });
  updateToken('primitive', 'red', { $value: '#100' });
  expect(gate.mock.calls.map(([intent]) => intent)).toEqual([{ kind: 'change', name: 'tokens' }]);
  expect(editor.state.get().edits.size).toBe(2);
});

it('searches paths, descriptions and values as text', async () => {
  const white = { colorSpace: 'srgb', components: [1, 1, 1], hex: '#ffffff' };
  await lay({
    [PRIMITIVE]: {
      white: { $value: white },
      offset: { $value: 1 },
      red: { $value: 2, $description: 'Stuff' },
      x: { $value: 3 },
      length: { $value: { value: 0, unit: 'off' } },
    },
  });
  const editor = await openEditor();
  const found = (query: string) => searchTokens(editor.state.get().flatTokens, query).map(({ path }) => path);
  // Each hit has another reason: `white` its hex value, `offset` its path, `red` its description
  // and `length` its unit. `x` has none. Upper and lower case make no difference.
  expect(found('FF')).toEqual(['white', 'offset', 'red', 'length']);
  // The value 0 and the unit `off` are found as one text, as the token is written.
  expect(found('0off')).toEqual(['length']);
});

it('leaves every other token the object that it was', async () => {
  const editor = await openEditor();
  const before = editor.state.get().flatTokens;
  editor.updateToken('primitive', 'blue', { $value: '#001' });
  const [blue, red] = editor.state.get().flatTokens;
  expect(blue).toEqual({ path: 'blue', token: { $value: '#001' } });
  // Compares the objects themselves, not just what they hold, since rows use this to tell whether
  // they have to be drawn again.
  expect(red).toBe(before[1]);
});
