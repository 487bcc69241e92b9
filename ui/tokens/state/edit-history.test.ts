/*
 * Walks an editor through random series of steps and checks that no save replaced a value that had
 * not been shown before. The file is a variable in memory, written both by the editor's saves and
 * by the `others` step. What the editor shows before a step goes into `seen`; a save that replaces
 * something else puts it into `unseen`, which has to stay empty.
 */
import { array, assert, asyncProperty, constantFrom, tuple } from 'fast-check';
import { expect, it, onTestFinished, vi } from 'vitest';
import { applyChanges, type TokenSave } from '../../../common/tokens/token-changes.ts';
import type { TokenDocument, TokenLeaf } from '../../../common/tokens/token-tree.ts';
import { DEFAULT_TOKEN_CONFIG } from './editor-state.ts';
import { createTokenEditor } from './token-editor.ts';
import type { TokenService } from './token-storage.ts';

const PATHS = ['a', 'b'] as const;
type Tokens = Partial<Record<(typeof PATHS)[number], TokenLeaf>>;

/** A designer's editor on a file that others write, too. */
async function openFile() {
  let file: Tokens = { a: { $value: 'a' }, b: { $value: 'b' } };
  let written = 0;
  const unseen: unknown[] = [];
  const answer = () => ({ layers: { primitive: structuredClone(file) as TokenDocument }, overlays: {} });
  const editor = createTokenEditor({
    readTokenFiles: async () => ({ ...answer(), layout: DEFAULT_TOKEN_CONFIG }),
    async saveTokens({ changes }: TokenSave) {
      const read = { base: new Map([['primitive', answer().layers.primitive]]), overlays: {} };
      const { documents, lost, clashes } = applyChanges(read, DEFAULT_TOKEN_CONFIG, changes);
      // As a refusal, with nothing written: `file` stays as it is and the answer shows what it
      // holds now.
      if (lost.length + clashes.length > 0) return { ok: false, clashes: [...lost, ...clashes], now: answer() };
      const next = documents.base.get('primitive') as Tokens;
      for (const path of PATHS) {
        // A missing token counts as `undefined`, so putting one where there was none needs that
        // absence to have been seen, too.
        const [before, after] = [file[path]?.$value, next[path]?.$value];
        if (before !== after && !seen.has(before)) unseen.push(before);
      }
      file = next;
      return { ok: true, now: answer() };
    },
    listBrands: async () => ({ active: 'default', brands: ['default'], locked: false }),
  } as unknown as TokenService);
  const seen = new Set<unknown>();
  const tokenAt = (path: 'a' | 'b') => (editor.state.get().layers.get('primitive') as Tokens)[path];
  const look = () => {
    for (const path of PATHS) seen.add(tokenAt(path)?.$value);
  };
  const keyOf = (path: string) => `primitive:${path}`;
  const steps = {
    edit(path: 'a' | 'b') {
      const token = tokenAt(path);
      // Counting up makes each written value unique, so `seen` can't take one write for another.
      written += 1;
      if (token) editor.updateToken('primitive', path, { ...token, $value: `mine ${written}` });
      else editor.addToken('primitive', path, { $value: `mine ${written}` });
    },
    delete: (path: 'a' | 'b') => tokenAt(path) && editor.deleteToken('primitive', path),
    undo: editor.undo,
    redo: editor.redo,
    drop: (path: 'a' | 'b') => editor.state.get().edits.has(keyOf(path)) && editor.dropChange(keyOf(path)),
    save: editor.save,
    others(path: 'a' | 'b') {
      written += 1;
      file = { ...file, [path]: { $value: `theirs ${written}` } };
    },
    refresh: editor.refresh,
    decide(path: 'a' | 'b') {
      const edit = editor.state.get().edits.get(keyOf(path));
      if (!edit?.contested) return;
      // While an edit is contested the screen shows the designer's own value, and `before` holds
      // the others'. Whoever decides has been told of it, so it counts as seen.
      seen.add(edit.before?.$value);
      editor.keepMine(keyOf(path));
    },
  };
  await editor.refresh();
  return { steps, look, unseen };
}

it('never has a save put anything over what others wrote and the designer hasn’t seen', async () => {
  // Each call is a second later, well beyond the 60 ms in which edits of one token join, so that
  // each edit is its own step to undo.
  let now = 0;
  // Quick changes of one token count as one.
  const clock = vi.spyOn(Date, 'now').mockImplementation(() => (now += 1000));
  onTestFinished(() => clock.mockRestore());
  const names = ['edit', 'delete', 'undo', 'redo', 'drop', 'save', 'others', 'refresh', 'decide'] as const;
  const walk = array(tuple(constantFrom(...names), constantFrom(...PATHS)), { maxLength: 14, size: 'max' });
  await assert(
    asyncProperty(walk, async (walked) => {
      const { steps, look, unseen } = await openFile();
      // The save at the end makes sure that what is still pending is tried against the file, too.
      for (const [step, path] of [...walked, ['save', 'a'] as const]) {
        look();
        await steps[step](path);
      }
      expect(unseen).toEqual([]);
    }),
    { numRuns: 2000 },
  );
});
