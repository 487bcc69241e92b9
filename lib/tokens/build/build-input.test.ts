/*
 * Runs composeBuildInput on small projects on disk and checks which folder a build is to read,
 * what that folder holds, and what is reported about modes and left out tokens. The tests lay
 * documents, compose through inputOf and then read the staged files back. Several of them guard
 * the emptying of the staging folder, which deletes recursively. The last one covers the merge of
 * a brand's older palette, which runs before the layers are read and changes the shared source
 * document itself.
 */
import { symlink } from 'node:fs/promises';
import { relative } from 'node:path';
import { describe, expect, it } from 'vitest';
import { freshProject, type Project } from '../../../e2e/harness/project.ts';
import { resolveTokenLayout } from '../../layout/token-layout.ts';
import { composeBuildInput } from './build-input.ts';

/**
 * Serves both as a source document and as the expected staged one, so equality shows that the
 * content came through unchanged.
 */
const RED = { red: { $value: '#f00' } };
const DOCUMENTS = {
  'tokens/default/primitive.tokens.json': RED,
  'tokens/default/semantic.tokens.json': { text: { $value: '{red}' } },
  'tokens/default/component.tokens.json': {},
};

async function inputOf(project: Project, brand: string) {
  // The layout is resolved anew on each call, so a test may lay other files and compose again in
  // the same project.
  const input = await composeBuildInput(resolveTokenLayout(project.root), brand);
  return { ...input, dir: relative(project.root, input.dir) };
}

describe('the folder that a build reads', () => {
  it('is the default brand itself when it holds the layers and no other documents', async () => {
    const project = await freshProject(DOCUMENTS);
    expect((await inputOf(project, 'default')).dir).toBe('tokens/default');
    expect(await project.files('tokens/.build')).toEqual([]);

    // The name ends in .tokens.json, so a build of the brand's own folder would read it too. The
    // staged copy is written from the layers alone and therefore lacks it.
    await project.lay({ 'tokens/default/old.tokens.json': {} });
    expect((await inputOf(project, 'default')).dir).toBe('tokens/.build/default');
    expect(await project.files('tokens/.build/default')).toEqual([
      'component.tokens.json',
      'primitive.tokens.json',
      'semantic.tokens.json',
    ]);
  });

  it('gives layers with other file names the names that the build looks for', async () => {
    const project = await freshProject({
      'corvalen.yml': 'tokens: { layers: [{ id: base, file: "{layer}.json" }] }',
      'tokens/default/base.json': RED,
    });
    // The layer's file is base.json while a build looks for base.tokens.json, so the brand's
    // folder can't be read in place.
    expect((await inputOf(project, 'default')).dir).toBe('tokens/.build/default');
    expect(await project.json('tokens/.build/default/base.tokens.json')).toEqual(RED);
  });

  it('holds documents of the older form in the one that builds read', async () => {
    const older = { red: { value: '#f00' } };
    const project = await freshProject({ ...DOCUMENTS, 'tokens/default/primitive.tokens.json': older });
    // The names are all as expected here; it is the form of the file on disk that rules out
    // reading it in place.
    expect((await inputOf(project, 'default')).dir).toBe('tokens/.build/default');
    expect(await project.json('tokens/.build/default/primitive.tokens.json')).toEqual(RED);
  });

  it('is a copy where all brands share one folder', async () => {
    const project = await freshProject({
      'corvalen.yml': 'tokens: { brandDir: "", layers: [{ id: base }] }',
      'tokens/base.tokens.json': RED,
    });
    // The document already has the uniform name, so it isn't the name that calls for a copy.
    expect((await inputOf(project, 'default')).dir).toBe('tokens/.build/default');
  });

  it('holds no value that would ruin a stylesheet, nor what refers to it, and a mode keeps the default one instead', async () => {
    const project = await freshProject({
      ...DOCUMENTS,
      'corvalen.yml': 'tokens: { modes: { contexts: [light, dark] } }',
      'tokens/default/primitive.tokens.json': {
        ...RED,
        $type: 'color',
        gap: { $type: 'dimension', $value: 'calc(1px' },
      },
      'tokens/default/semantic.tokens.json': {
        text: { $value: '{red}' },
        inset: { $value: '{gap}' },
        edge: { $value: { width: '{inset}', color: '{red}' } },
        late: { $value: 'red }' },
      },
      'tokens/default/semantic.dark.tokens.json': { text: { $value: '#12345' }, late: { $value: '#000;' } },
    });
    const { leftOut, modes } = await inputOf(project, 'default');
    // Names the token it refers to directly. The chain runs from gap to inset to edge, and each
    // link is left out because the one before it is.
    const edge = { layer: 'semantic', path: 'edge', cause: 'reference', reason: 'It refers to inset' };
    // Faulty values come before the references that fall with them, and the mode's own faults come
    // last. The dark build meets gap, inset and edge again, but they aren't repeated, since the
    // mode doesn't change them.
    expect(leftOut).toEqual([
      expect.objectContaining({ layer: 'primitive', path: 'gap', cause: 'value', meant: 'calc(1px)' }),
      expect.objectContaining({ path: 'late', cause: 'value' }),
      { layer: 'semantic', path: 'inset', cause: 'reference', reason: 'It refers to gap' },
      edge,
      { layer: 'semantic', mode: 'dark', path: 'text', cause: 'value', reason: '“#12345” is not a CSS value' },
    ]);
    expect(await project.json('tokens/.build/default/semantic.tokens.json')).toEqual({ text: { $value: '{red}' } });
    // The overlay applies to two tokens, text and late, and one of them is left out again, which
    // makes 2 - 1 = 1. There is no orphan because overlays are matched against the layers as read,
    // where late still exists, not against the ones already rid of faults.
    expect(modes).toMatchObject([{ changes: 1, orphans: [] }]);
    // The dark text falls back to the default reference. For late there is no sound default, but
    // the mode's own value can be used once its semicolon is gone.
    expect(await project.json('tokens/.build/default/modes/dark/semantic.tokens.json')).toEqual({
      text: { $value: '{red}' },
      late: expect.objectContaining({ $value: '#000' }),
    });
  });

  it('is not made of a broken document, which is named by its own place', async () => {
    const project = await freshProject({ ...DOCUMENTS, 'tokens/acme/semantic.tokens.json': '{' });
    // The layers are read from their sources before anything is staged, so the message can give
    // the path that a person has to mend.
    await expect(inputOf(project, 'acme')).rejects.toThrow(
      `Token layer "semantic" at ${project.at('tokens/acme/semantic.tokens.json')} is not valid JSON: `,
    );
  });

  it('holds the shared palette beside the documents and fonts of another brand, and nothing older', async () => {
    const project = await freshProject({
      ...DOCUMENTS,
      'tokens/acme/semantic.tokens.json': { acme: {} },
      'tokens/acme/semantic.dark.tokens.json': {},
      'tokens/acme/fonts.json': {},
      'tokens/acme/fonts/a.woff2': '',
      'tokens/.build/acme/left.tokens.json': {},
    });
    expect((await inputOf(project, 'acme')).dir).toBe('tokens/.build/acme');
    // The component layer has no document for this brand and is passed over. The dark overlay
    // isn't copied, as no modes are configured, and left.tokens.json went when the folder was
    // emptied.
    expect(await project.files('tokens/.build/acme')).toEqual([
      'fonts.json',
      'fonts/a.woff2',
      'primitive.tokens.json',
      'semantic.tokens.json',
    ]);
    expect(await project.json('tokens/.build/acme/semantic.tokens.json')).toEqual({ acme: {} });
  });

  it('marks what a mode changes and tells what it cannot change', async () => {
    const extensions = { other: 1, 'com.corvalen': { note: 'x' } };
    const project = await freshProject({
      ...DOCUMENTS,
      'corvalen.yml': 'tokens: { modes: { contexts: [light, dark, sepia] } }',
      'tokens/default/semantic.tokens.json': {
        text: { $value: '{red}', $type: 'color', $extensions: extensions },
        group: { kept: { $value: 1 } },
      },
      'tokens/default/semantic.dark.tokens.json': {
        $description: 'ignored',
        text: { $value: '#fff', $extensions: { lost: true } },
        group: { $value: 1 },
        gone: { a: { $value: 1 } },
      },
    });
    // Configured modes are enough to rule out the brand's own folder, even for the default brand.
    const { dir, modes } = await inputOf(project, 'default');
    expect(dir).toBe('tokens/.build/default');
    // An overlay can't turn a group into a token, so group is an orphan. A branch that the base
    // lacks is named once by its top, gone, and not by each token in it. Without an overlay file,
    // sepia still gets its entry.
    expect(modes).toMatchObject([
      { mode: 'dark', changes: 1, orphans: [{ path: 'group' }, { path: 'gone' }] },
      { mode: 'sepia', changes: 0, orphans: [] },
    ]);
    // The overlay gives only the value. Type and extensions stay those of the base token, with the
    // mode's name added beside the existing note; the overlay's own extensions are dropped.
    expect(await project.json('tokens/.build/default/modes/dark/semantic.tokens.json')).toEqual({
      text: {
        $value: '#fff',
        $type: 'color',
        $extensions: { other: 1, 'com.corvalen': { note: 'x', mode: 'dark' } },
      },
      group: { kept: { $value: 1 } },
    });
    // A mode's folder holds the layers that it doesn't change as well, so it can be built by
    // itself.
    expect(await project.json('tokens/.build/default/modes/sepia/primitive.tokens.json')).toEqual(RED);

    // Such as the marks that git leaves in a file; the mode must not go out of the stylesheet.
    await project.lay({ 'tokens/default/semantic.sepia.tokens.json': '<<<<<<< HEAD\n{}' });
    // A missing overlay counted as no changes above, but one that can't be parsed has to stop the
    // build.
    await expect(inputOf(project, 'default')).rejects.toThrow(
      `Token overlay "semantic" for mode "sepia" at ${project.at('tokens/default/semantic.sepia.tokens.json')} is not valid JSON`,
    );
  });

  it('misses no token that another layer has, where the layers have one file for a mode', async () => {
    const project = await freshProject({
      'corvalen.yml':
        'tokens: { modes: { contexts: [light, dark], layers: [semantic, component], file: "{mode}.tokens.json" } }',
      'tokens/default/semantic.tokens.json': { text: { $value: '#000' } },
      'tokens/default/component.tokens.json': { button: { bg: { $value: '#eee' } } },
      'tokens/default/dark.tokens.json': {
        text: { $value: '#fff' },
        button: { bg: { $value: '#111' }, gone: { $value: '#222' } },
      },
    });
    const { modes } = await inputOf(project, 'default');
    // Both layers read dark.tokens.json, so each finds the other's tokens missing from its base.
    // Such a path is dropped when another layer with the same file applied it or something within
    // it: button is no orphan of semantic, because component applied button.bg. No layer applied
    // button.gone, so it stays.
    expect(modes).toMatchObject([{ changes: 2, orphans: [{ layer: 'component', path: 'button.gone' }] }]);
  });

  it.each(['..', '../../precious', '.', ''])(
    'is never emptied outside the staging folder, as for the brand "%s"',
    async (brand) => {
      const project = await freshProject({
        ...DOCUMENTS,
        'precious/file': '',
        'corvalen.yml': 'tokens: { brandDir: all }',
      });
      // Joined to tokens/.build, ".." is the tokens folder, "../../precious" is the folder laid
      // here, and "." and "" are the staging folder itself. The name has to be refused before the
      // recursive delete.
      await expect(inputOf(project, brand)).rejects.toThrow(`"${brand}" cannot name a folder`);
      expect(await project.files()).toContain('precious/file');
    },
  );

  it('is never emptied outside it for a mode either', async () => {
    // The four steps up lead from tokens/.build/default/modes to the project's root, and so to
    // precious. The mode stands second because the first context is the default, which has no
    // folder of its own.
    const modes = { contexts: ['light', '../../../../precious'] };
    const project = await freshProject({
      ...DOCUMENTS,
      'precious/file': '',
      'corvalen.yml': JSON.stringify({ tokens: { modes } }),
    });
    await expect(inputOf(project, 'default')).rejects.toThrow('cannot name a folder');
    expect(await project.files('precious')).toEqual(['file']);
  });

  it('is not emptied behind a link that leads out of the tokens', async () => {
    const project = await freshProject({ ...DOCUMENTS, 'precious/acme/file': '' });
    // The brand's name is harmless here, and only resolving the link shows that tokens/.build/acme
    // is really precious/acme. That check has to come before the delete, or the file in there
    // would be lost.
    await symlink(project.at('precious'), project.at('tokens/.build'));
    await expect(inputOf(project, 'acme')).rejects.toThrow('leads out of this project');
    expect(await project.files('precious')).toEqual(['acme/file']);
  });
});

describe('a palette of its own that a brand kept from before', () => {
  it('adds what the shared one lacks, once for each state', async () => {
    const shared = 'tokens/default/primitive.tokens.json';
    const copy = 'tokens/acme/primitive.tokens.json';
    const blue = { $type: 'color', 1: { $value: '#00f' } };
    const project = await freshProject({ ...DOCUMENTS, [copy]: { red: { $value: '#e00' }, blue } });
    await inputOf(project, 'acme');
    // The shared red wins over the brand's differing one, and only blue is added, along with its
    // group's type.
    expect(await project.json(shared)).toEqual({ ...RED, blue });

    await project.lay({ [shared]: RED });
    await inputOf(project, 'acme');
    // The brand's palette is the same as before, so it isn't merged again, and blue stays out of
    // the shared one after its removal there.
    expect(await project.json(shared)).toEqual(RED);

    await project.lay({ [copy]: { blue, green: { $value: '#0f0' } } });
    await inputOf(project, 'acme');
    // A changed palette counts as a new state and is merged as a whole, which brings blue back
    // together with green.
    expect(await project.json(shared)).toEqual({ ...RED, blue, green: { $value: '#0f0' } });
    // What was merged is remembered in the project, outside the tokens, so it holds across
    // separate runs.
    expect(await project.files('.corvalen')).toEqual(['folded-palettes.json']);
  });
});
