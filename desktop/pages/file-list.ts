/*
 * Builds a list box for one folder's entries and draws only the rows near the visible part of it.
 * The functions inside share the entries, the selected index, the word being typed and the map of
 * drawn rows. Clicks and keys go through `choose`, which selects and then tells the caller, while
 * `show` swaps the entries and selects without telling. Both end in `select`, which scrolls,
 * redraws and names the active row for assistive technology, as the focus stays on the list
 * itself.
 */
import type { EntryView } from '../page-protocol.ts';
import { element, icon } from './element.ts';

const FOLDER =
  'M2.5 5.5c0-.8.7-1.5 1.5-1.5h3.4l1.8 2H16c.8 0 1.5.7 1.5 1.5v7c0 .8-.7 1.5-1.5 1.5H4c-.8 0-1.5-.7-1.5-1.5v-9Z';
const FILE = 'M5 3.5h6l4 4v9H5v-13Zm6 0v4h4';
/** As in the stylesheet. */
const ROW_HEIGHT = 32;
const PADDING = 8;
/** Rows drawn above and below the visible ones, so that scrolling meets them ready. */
const SPARE_ROWS = 12;
/** A letter typed sooner than this after the one before continues the word. */
const TYPING_MS = 800;

const date = new Intl.DateTimeFormat(undefined, { dateStyle: 'medium', timeStyle: 'short' });

export interface FileListEvents {
  /** The user's own choice, not that of `show`. */
  onSelect(entry: EntryView | null): void;
  /** Double click or Enter. */
  onOpen(entry: EntryView): void;
}

/** The contents of one folder, as a list with one selected row. */
export function createFileList({ onSelect, onOpen }: FileListEvents) {
  const list = element('div', { className: 'files__list', role: 'listbox', tabIndex: 0, ariaLabel: 'Contents' });
  const rows = element('div', { className: 'files__rows', role: 'presentation' });
  let entries: EntryView[] = [];
  let selected = -1;
  let typed = { text: '', at: 0 };
  const drawn = new Map<number, HTMLElement>();

  /**
   * Draws the rows in view only: a folder may hold thousands. Those that stay in view are kept, since the browser
   * counts two clicks as a double one only on the same element.
   */
  function draw(): void {
    // With rows of 32 pixels, a list 320 high that is scrolled to 640 shows rows 20 to 29, so
    // `first` is 8 and `last`, which is exclusive, is 42.
    const first = Math.max(0, Math.floor(list.scrollTop / ROW_HEIGHT) - SPARE_ROWS);
    const last = Math.ceil((list.scrollTop + list.clientHeight) / ROW_HEIGHT) + SPARE_ROWS;
    rows.style.height = `${entries.length * ROW_HEIGHT}px`;
    // The padding stands in for the rows left out above, 256 pixels for 8 of them, so that the
    // drawn ones land where they belong.
    rows.style.paddingTop = `${first * ROW_HEIGHT}px`;
    for (const [index, row] of drawn) {
      if (index >= first && index < last) continue;
      row.remove();
      drawn.delete(index);
    }
    // From below, so that the row which each one stands before is there.
    for (let index = Math.min(last, entries.length) - 1; index >= first; index -= 1) {
      const row = drawn.get(index) ?? rowOf(entries[index] as EntryView, index);
      row.setAttribute('aria-selected', String(index === selected));
      if (drawn.has(index)) continue;
      rows.insertBefore(row, drawn.get(index + 1) ?? null);
      drawn.set(index, row);
    }
  }

  function select(index: number): void {
    selected = index;
    if (index >= 0) {
      const top = index * ROW_HEIGHT;
      // The smallest scroll position that shows the whole row and the padding. Row 20 in a list
      // 320 high has a `top` of 640 and a `lowest` of 368: from 0 the list scrolls to 368, from
      // 900 back to 640, and a position in between stays.
      const lowest = top + ROW_HEIGHT + 2 * PADDING - list.clientHeight;
      list.scrollTop = Math.min(top, Math.max(list.scrollTop, lowest));
    }
    draw();
    if (index >= 0) list.setAttribute('aria-activedescendant', rowId(index));
    else list.removeAttribute('aria-activedescendant');
  }

  function choose(index: number): void {
    select(index);
    onSelect(entries[index] ?? null);
  }

  list.addEventListener('scroll', draw);
  list.addEventListener('click', (event) => {
    const row = (event.target as Element).closest<HTMLElement>('.files__row');
    choose(row ? Number(row.dataset.index) : -1);
  });
  // The clicks before it have already moved the selection. Beside the rows that is -1, and nothing
  // opens.
  list.addEventListener('dblclick', () => {
    const entry = entries[selected];
    if (entry) onOpen(entry);
  });
  list.addEventListener('keydown', (event) => {
    if (event.ctrlKey || event.metaKey || event.altKey) return;
    const page = Math.max(1, Math.floor(list.clientHeight / ROW_HEIGHT) - 1);
    const last = entries.length - 1;
    // Targets may lie outside the list, since they are clamped below: with nothing selected,
    // ArrowDown gives 0, and PageUp a negative number that becomes 0.
    const target = {
      ArrowDown: selected + 1,
      ArrowUp: selected === -1 ? last : selected - 1,
      PageDown: selected + page,
      PageUp: selected - page,
      Home: 0,
      End: last,
    }[event.key];
    const entry = entries[selected];
    if (target !== undefined) {
      event.preventDefault();
      if (last >= 0) choose(Math.min(last, Math.max(0, target)));
    } else if (event.key === 'Enter' && entry) {
      event.preventDefault();
      onOpen(entry);
    } else if (event.key.length === 1) {
      event.preventDefault();
      typed = { text: (event.timeStamp - typed.at < TYPING_MS ? typed.text : '') + event.key, at: event.timeStamp };
      // Without a match the selection stays, but the letter still counts towards the word.
      const match = entries.findIndex(({ name }) => name.toLowerCase().startsWith(typed.text.toLowerCase()));
      if (match !== -1) choose(match);
    }
  });

  return {
    element: list,
    selected: () => entries[selected] ?? null,
    show(next: EntryView[], name: string | null, emptyText: string): void {
      entries = next;
      rows.replaceChildren();
      // The old rows have to be forgotten, or `draw` would keep them for new entries with the same
      // index.
      drawn.clear();
      list.replaceChildren(entries.length > 0 ? rows : element('p', { className: 'files__empty' }, emptyText));
      list.scrollTop = 0;
      select(name === null ? -1 : entries.findIndex((entry) => entry.name === name));
    },
  };
}

const rowId = (index: number) => `entry-${index}`;

function rowOf(entry: EntryView, index: number): HTMLElement {
  const row = element(
    'div',
    { className: 'files__row', role: 'option', id: rowId(index), title: entry.name },
    icon(entry.isFolder ? FOLDER : FILE, entry.isFolder ? 'icon--folder' : ''),
    element('span', { className: 'files__name' }, entry.name),
    element('span', { className: 'files__size' }, entry.isFolder ? '' : sizeText(entry.size)),
    element('time', { className: 'files__date' }, entry.modified ? date.format(entry.modified) : ''),
  );
  row.dataset.index = String(index);
  return row;
}

function sizeText(bytes: number): string {
  // Steps of 1000 that end at GB: 1500 gives step 1 and "1.5 KB", 15300 gives "15 KB". A size of 0
  // is raised to 1 for the logarithm only and reads "0 B".
  const step = Math.min(3, Math.floor(Math.log10(Math.max(1, bytes)) / 3));
  const value = bytes / 1000 ** step;
  return `${step === 0 || value >= 10 ? Math.round(value) : value.toFixed(1)} ${['B', 'KB', 'MB', 'GB'][step]}`;
}
