/*
 * Points declarations in stylesheets at other tokens and keeps a list of edits that can be taken
 * back. A swap, a text style or an undo is a job in one queue. The swapping jobs write the file
 * through the bridge first and only then record an entry, so the list never names a change that
 * failed outright. What describes an edit is in the store, and the function that takes it back is
 * in a map under the same id, so the two have to change together.
 */
import type { LiteralPart } from '../../../common/canvas/css-value-parts.ts';
import { type CanvasInspectedDeclaration, INLINE_STYLE } from '../../../common/canvas/protocol.ts';
import { restoreStylesheet, swapTokenInStylesheet } from '../../bridge/canvas.ts';
import { createQueue } from '../../store/queue.ts';
import { createStore } from '../../store/store.ts';
import { baseName } from '../../workspace/project.ts';
import { declarationChangePrompt } from './change-prompt.ts';
import { type CanvasEdit, CanvasEditError, placeOf, type TextStyleOption } from './token-tools.ts';

const MAX_EDITS = 30;

type Undo = () => Promise<void>;
export type CanvasEdits = ReturnType<typeof createCanvasEdits>;

/** Changes the stylesheets behind the canvas, one after another, and keeps how to take each change back. */
export function createCanvasEdits() {
  const state = createStore<{ edits: CanvasEdit[] }>({ edits: [] });
  // Keyed by the id of the edit. A function goes when its edit is undone or falls off the list,
  // and stays after a failed undo so that it can be tried again.
  const undos = new Map<string, Undo>();

  const inTurn = createQueue();

  const remember = (label: string, places: string[], undo: Undo) => {
    const at = Date.now();
    // The suffix tells apart edits of the same millisecond. The slice drops the leading "0.", and
    // the padding fills up short fractions: 0.5 is "0.i" in base 36 and gives "i0000".
    const id = `${at}-${Math.random().toString(36).slice(2, 7).padEnd(5, '0')}`;
    const edits = [{ id, label, at, places, undone: false, isLeft: false }, ...state.get().edits];
    undos.set(id, undo);
    // The newest edit stands first, so this cuts the oldest from the list and hands them back at
    // once. With 30 edits kept, the next one pushes out one entry together with its undo.
    for (const { id: old } of edits.splice(MAX_EDITS)) undos.delete(old);
    state.set({ edits });
  };

  const mark = (editId: string, part: Partial<CanvasEdit>) =>
    state.set({ edits: state.get().edits.map((edit) => (edit.id === editId ? { ...edit, ...part } : edit)) });

  return {
    state,
    /** Once all that was asked for so far is written. */
    settled: () => inTurn(async () => {}),
    swap: (declaration: CanvasInspectedDeclaration, toVar: string, part?: LiteralPart) =>
      inTurn(async () => {
        const { file, undo } = await write(declaration, toVar, part);
        // Falls from the variable to the literal part and then to the whole value, so the label
        // names the smallest thing replaced.
        const old = declaration.varName ?? part?.text ?? declaration.rawValue;
        remember(`${declaration.property} in ${file}: ${old} → ${toVar}`, [placeOf(declaration, toVar)], undo);
      }),
    applyTextStyle: (groupLabel: string, { label, operations }: TextStyleOption) =>
      inTurn(async () => {
        const done: Undo[] = [];
        const places: string[] = [];
        const rememberAll = (note = '') =>
          remember(`Text style ${groupLabel} → ${label}${note}`, places, async () => {
            // What is taken back before one fails isn't there the next time.
            for (let undo = done[0]; undo; undo = done[0]) {
              // Removed only after it succeeds. With undos 3, 2, 1 and a failure at 2, the list is
              // left as 2, 1 and the next try begins at 2.
              await undo();
              done.shift();
            }
          });
        try {
          // The last one is the first to be taken back.
          for (const { declaration, toVar } of operations) {
            // Added only once the write succeeded. Each undo hands over the content that its own
            // write left, so two changes to one file have to be taken back in reverse.
            done.unshift((await write(declaration, toVar)).undo);
            places.push(placeOf(declaration, toVar));
          }
        } catch (failure) {
          // Changes written before the failure stay in the files, so they need an entry to be
          // undone by. If the first write fails, nothing is recorded.
          if (done.length > 0) rememberAll(' (partly applied)');
          throw failure;
        }
        rememberAll();
      }),
    undo: (editId: string) =>
      inTurn(async () => {
        // Looked up inside the queue, so a second request for the same edit sees the result of the
        // first and does nothing. An id that has dropped off the list ends here too.
        const isOpen = state.get().edits.some(({ id, undone }) => id === editId && !undone);
        if (!isOpen) return;
        try {
          await undos.get(editId)?.();
        } catch (failure) {
          // The edit still counts as not undone, and its function stays in the map.
          mark(editId, { isLeft: true });
          throw failure;
        }
        undos.delete(editId);
        mark(editId, { undone: true });
      }),
  };
}

async function write(declaration: CanvasInspectedDeclaration, toVar: string, part?: LiteralPart) {
  const { property, selector, source, varName, rawValue, occurrences, isConditional = false } = declaration;
  const failure = (message: string) => new CanvasEditError(message, declarationChangePrompt(declaration, toVar, part));
  if (selector === INLINE_STYLE) throw failure('The element’s own code sets this, not a stylesheet.');
  if (!source) throw failure("The canvas couldn't tell which file this rule comes from.");
  // A literal has no name to search for, so its kind and its position among the parts point to it.
  // With a variable, the name in `from` does that.
  const literal = part && varName === null ? { kind: part.kind, nth: part.nth } : undefined;
  const change = {
    property,
    selector,
    from: varName,
    to: toVar,
    occurrences,
    value: rawValue,
    literal,
    isConditional,
  };
  const answer = await swapTokenInStylesheet(source, change);
  if (answer.status !== 'ok') throw failure(answer.reason);

  const { file: path, before, after } = answer;
  const file = baseName(path);
  const undo = async () => {
    // The content that the swap left goes along as what is expected, and the one from before it as
    // what to restore. A refusal or a changed file becomes an error, which keeps the edit open.
    const { status } = await restoreStylesheet(path, after, before);
    if (status === 'refused') throw new Error(`${file} can't be edited from the canvas.`);
    if (status === 'changed') throw new Error(`${file} has changed since, so it was left as it is.`);
  };
  return { file, undo };
}
