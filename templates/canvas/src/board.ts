/*
 * Draws a grid with a row of cells for each story, one at rest and one for each state, and hands
 * back the empty elements to render into together with their args. Each cell carries its story id
 * and label as data attributes, which `cellOf` reads back from an element inside it. `showNote`
 * fills a place with a message instead of a story.
 */
import type { Args } from './adapter.ts';
import { type CanvasBoard, type CanvasBoardRow, type CanvasBoardState, forcedStateClass } from './protocol.ts';

/** Where a story of the board goes. */
export interface BoardCell {
  element: HTMLElement;
  args: Args;
}

const HEADS: Record<CanvasBoardState, string> = {
  hover: 'Hover',
  focus: 'Focus',
  active: 'Pressed',
  disabled: 'Disabled',
};

/** The grid with its captions. The cells of each row are still to be filled. */
export function drawBoard(
  { rows, states, omitted }: CanvasBoard,
  isFluid: (row: CanvasBoardRow) => boolean,
  openStory: (storyId: string) => void,
): { element: HTMLElement; rows: BoardCell[][] } {
  const board = create('div', 'board');
  // The caption column isn't counted: two states give 3, while four heads are appended.
  board.style.setProperty('--corvalen-columns', String(states.length + 1));
  board.classList.toggle('corvalen-board--states', states.length > 0);
  board.append(create('span', 'board__colhead'), ...['Default', ...states.map((state) => HEADS[state])].map(head));

  const cells = rows.map((row) => {
    const caption = create('button', 'board__caption', row.label);
    caption.title = `Show ${row.label} on its own`;
    caption.addEventListener('click', () => openStory(row.storyId));
    board.append(caption);
    // Null is the state at rest. An empty list drops out of the result, so a place in it doesn't
    // tell the state: with hover and disabled, a row that can't be disabled yields two entries,
    // not three.
    return [null, ...states].flatMap((state): BoardCell[] => {
      const cell = create('div', 'board__cell');
      cell.dataset.corvalenLabel = state ? `${row.label} · ${HEADS[state]}` : row.label;
      cell.dataset.corvalenStory = row.storyId;
      board.append(cell);
      if (state === 'disabled' && !row.canDisable) {
        // The cell is in the grid already, which keeps later cells in their columns.
        cell.classList.add('corvalen-board__cell--na');
        cell.append(create('span', 'board__note', 'Can’t be disabled'));
        return [];
      }
      // Disabled is no forced class but an arg, set below on a copy so that `row.args` stays as it
      // is.
      if (state && state !== 'disabled') cell.classList.add(forcedStateClass(state));
      cell.classList.toggle('corvalen-board__cell--fluid', isFluid(row));
      const element = create('div', 'board__render');
      cell.append(element);
      return [{ element, args: state === 'disabled' ? { ...row.args, disabled: true } : row.args }];
    });
  });
  if (omitted > 0) {
    const rest = omitted === 1 ? 'One more row has' : `${omitted} more rows have`;
    board.append(create('p', 'board__note', `${rest} no room on this board.`));
  }
  return { element: board, rows: cells };
}

/** Where on the board an element stands. */
export function cellOf(element: Element): { storyId: string; label: string } | undefined {
  // Outside a cell both are undefined. An empty label still counts as one.
  const { corvalenStory: storyId, corvalenLabel: label } =
    element.closest<HTMLElement>('.corvalen-board__cell')?.dataset ?? {};
  return storyId !== undefined && label !== undefined ? { storyId, label } : undefined;
}

/** Says in place of a story why it isn't there. */
export function showNote(target: Element, message: string, isError = true): void {
  const note = create('p', 'board__note', message);
  note.classList.toggle('corvalen-board__note--error', isError);
  target.replaceChildren(note);
}

const head = (text: string) => create('span', 'board__colhead', text);

function create<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  name: string,
  text = '',
): HTMLElementTagNameMap[Tag] {
  const element = document.createElement(tag);
  element.className = `corvalen-${name}`;
  // Set as text, so markup in a label or message is shown, not parsed.
  element.textContent = text;
  return element;
}
