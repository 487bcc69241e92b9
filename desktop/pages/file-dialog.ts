/*
 * Builds the dialog for picking a folder, a file or a new file's name, and settles with a place,
 * or null when cancelled. It never reads the disk itself: `go` asks for a folder's listing, keeps
 * it in `current` and has `showEntries` filter it into the list, while `refresh` brings the button
 * and status line up to date. Clicks and keys that confirm end in `choose`, which may first enter
 * a folder or ask about replacing a file.
 */
import type { AskService, EntryView, FilesView, FolderView, Place } from '../page-protocol.ts';
import { showDialog } from './dialog.ts';
import { element, icon } from './element.ts';
import { createFileList } from './file-list.ts';
import { askMessage } from './message-box.ts';
import { askName } from './name-prompt.ts';

const UP = 'M10 15.5v-11M5.5 9 10 4.5 14.5 9';
const NEW_FOLDER =
  'M10 9v5M7.5 11.5h5M2.5 5.5c0-.8.7-1.5 1.5-1.5h3.4l1.8 2H16c.8 0 1.5.7 1.5 1.5v7c0 .8-.7 1.5-1.5 1.5H4c-.8 0-1.5-.7-1.5-1.5v-9Z';

/** Lets the user pick a folder, a file or a name for a new file. */
export function askForFiles(view: FilesView, ask: AskService): Promise<Place | null> {
  return showDialog<Place | null>((settle) => {
    const wantsFolder = view.wants === 'folder';
    const isNew = view.wants === 'new file';
    let current: FolderView = { path: '', parent: null, entries: [], selected: null };
    // Number of the latest `go`. If folder A is asked for as 1 and B as 2, a late listing of A
    // finds 1 against 2 and is dropped.
    let visit = 0;

    const path = element('input', { className: 'field', spellcheck: false, ariaLabel: 'Folder' });
    const name = element('input', { className: 'field', value: view.suggestedName, spellcheck: false, id: 'name' });
    const hidden = element('input', { type: 'checkbox' });
    const filter = element(
      'select',
      { className: 'field files__filter', ariaLabel: 'File type', hidden: view.filters.length < 2 },
      ...view.filters.map((entry) => element('option', {}, entry.name)),
    );
    const status = element('p', { className: 'files__status', role: 'status' });
    const up = element(
      'button',
      { type: 'button', className: 'button button--icon', title: 'Up one folder' },
      icon(UP),
    );
    const create = element('button', { type: 'button', className: 'button' }, icon(NEW_FOLDER), 'New Folder');
    const cancel = element('button', { type: 'button', className: 'button', onclick: () => settle(null) }, 'Cancel');
    const confirm = element('button', { type: 'button', className: 'button button--main' }, view.buttonLabel);
    up.setAttribute('aria-label', up.title);

    const list = createFileList({
      onSelect: (entry) => {
        // Selecting an entry discards a half-typed path, which `choose` would otherwise follow
        // first.
        if (entry) path.value = current.path;
        if (isNew && entry && !entry.isFolder) name.value = entry.name;
        refresh();
      },
      onOpen: (entry) => void (entry.isFolder ? go({ folder: current.path, name: entry.name }) : choose()),
    });
    const places = view.places.map((place) => {
      const open = () => void go({ folder: place.path, name: '' });
      return element('button', { type: 'button', className: 'files__place', onclick: open }, place.label);
    });

    /** Answers whether the place is shown by now. */
    async function go(place: Place, select: string | null = null): Promise<boolean> {
      const own = ++visit;
      const pathBefore = path.value;
      const focusBefore = document.activeElement;
      try {
        const folder = (await ask('list', place)) as FolderView;
        if (own !== visit) return false;
        // Replaced only after a listing has arrived, so a failed visit leaves the former folder
        // shown and usable.
        current = folder;
        // The user may type or move the focus while the listing is on its way; neither the text
        // nor the focus is then taken from them.
        const isTyping = path.value !== pathBefore;
        const isElsewhere = isTyping || document.activeElement !== focusBefore;
        if (!isTyping) {
          path.value = folder.path;
          // Whoever has just come to the field is about to type another path in its place.
          if (document.activeElement === path) path.select();
        }
        up.disabled = folder.parent === null;
        if (isNew && folder.selected) name.value = folder.selected;
        showEntries(folder.selected ?? select);
        if (!isElsewhere) list.element.focus();
        return true;
      } catch (error) {
        if (own === visit) say((error as Error).message, true);
        return false;
      }
    }

    function showEntries(select: string | null): void {
      // With no filters `selectedIndex` is -1, which gives an empty list of extensions, and that
      // lets every file through.
      const extensions = view.filters[filter.selectedIndex]?.extensions ?? [];
      // Folders pass whatever the file type, or the user could not walk through them. Names with a
      // leading dot need the checkbox.
      const fits = (entry: EntryView) =>
        (hidden.checked || !entry.name.startsWith('.')) &&
        (entry.isFolder || (!wantsFolder && (extensions.length === 0 || hasExtension(entry.name, extensions))));
      const empty = wantsFolder ? 'No folders in here.' : 'Nothing to choose in here.';
      list.show(current.entries.filter(fits), select, empty);
      refresh();
      for (const [index, place] of places.entries()) {
        place.setAttribute('aria-current', String(view.places[index]?.path === current.path));
      }
    }

    function refresh(): void {
      const entry = list.selected();
      // A folder can be confirmed with nothing selected, since the current one is then meant.
      confirm.disabled = isNew ? name.value.trim() === '' : !wantsFolder && !entry;
      // `/srv/data` is announced as “data”; a root such as `/` has no last part, so its whole path
      // is shown.
      const chosen = wantsFolder ? (entry?.name ?? (nameOf(current.path) || current.path)) : '';
      say(chosen && `“${chosen}” will be chosen.`);
    }

    function say(text: string, isFailure = false): void {
      status.textContent = text;
      status.classList.toggle('files__status--failure', isFailure);
    }

    async function choose(): Promise<void> {
      // A typed path is visited before anything is chosen. If that fails or a newer visit
      // overtakes it, the dialog stays open.
      const hasTypedPath = path.value !== current.path;
      if (hasTypedPath && !(await go({ folder: current.path, name: path.value }))) return;
      const entry = list.selected();
      // An empty name stands for the current folder itself.
      if (wantsFolder) return settle({ folder: current.path, name: entry?.name ?? '' });
      if (!isNew) {
        if (!entry) return;
        const place = { folder: current.path, name: entry.name };
        return entry.isFolder ? void (await go(place)) : settle(place);
      }
      const place = { folder: current.path, name: withExtension(name.value.trim()) };
      if (!place.name) return;
      const existing = (await ask('exists', place)) as 'folder' | 'file' | null;
      // A name that belongs to a folder opens it, as a file cannot take its place.
      if (existing === 'folder') return void (await go(place));
      if (existing && !(await confirmReplacing(place.name))) return name.focus();
      settle(place);
    }

    function withExtension(text: string): string {
      const extensions = view.filters[filter.selectedIndex]?.extensions ?? [];
      // With `txt` as the first extension, “notes” becomes “notes.txt”, while “notes.TXT” stays as
      // typed.
      return !text || extensions.length === 0 || hasExtension(text, extensions) ? text : `${text}.${extensions[0]}`;
    }

    async function createFolder(): Promise<void> {
      // Kept from before the prompt, so that the folder listed afterwards is the one that got the
      // new entry, which is then selected.
      const folder = current.path;
      const created = await askName('New Folder', 'Create', (text) => ask('createFolder', { folder, name: text }));
      if (created === null) return;
      await go({ folder, name: '' }, created);
    }

    const goUp = () => {
      // Selects the folder just left, so the user keeps their place in its parent.
      if (current.parent !== null) void go({ folder: current.parent, name: '' }, nameOf(current.path));
    };
    up.onclick = goUp;
    create.onclick = () => void createFolder();
    confirm.onclick = () => void choose();
    // The selection survives this switch if its entry is still listed; another file type clears
    // it.
    hidden.onchange = () => showEntries(list.selected()?.name ?? null);
    filter.onchange = () => showEntries(null);
    name.oninput = refresh;
    path.onkeydown = (event) => {
      // Enter here only visits the path, so the user sees the folder before confirming it.
      if (event.key === 'Enter') void go({ folder: current.path, name: path.value });
    };
    name.onkeydown = (event) => {
      if (event.key === 'Enter') void choose();
    };
    list.element.addEventListener('keydown', (event) => {
      if (event.key === 'Backspace' || (event.altKey && event.key === 'ArrowUp')) goUp();
      // An Enter that an earlier handler has taken must not confirm as well.
      if (event.key === 'Enter' && !event.defaultPrevented) void choose();
    });

    const dialog = element(
      'section',
      { className: 'card files', role: 'dialog', ariaLabel: view.title },
      element('header', { className: 'card__title' }, view.title),
      element('div', { className: 'files__bar' }, up, path, create),
      element(
        'div',
        { className: 'files__body' },
        element('nav', { className: 'files__places' }, ...places),
        list.element,
      ),
      ...(isNew ? [element('label', { className: 'files__new' }, 'Name', name)] : []),
      element(
        'footer',
        { className: 'card__actions' },
        element('label', { className: 'files__hidden' }, hidden, 'Hidden files'),
        status,
        filter,
        cancel,
        confirm,
      ),
    );
    // Typing replaces the name but keeps its extension: “report.pdf” has its dot at 6, so “report”
    // is selected. For “.env” the dot is at 0 and the whole name is.
    const dot = name.value.lastIndexOf('.');
    name.setSelectionRange(0, dot > 0 ? dot : name.value.length);
    // Starts before the dialog takes the focus, so when the listing arrives the focus counts as
    // moved and a name field keeps it.
    void go({ folder: view.startIn, name: '' });
    return { dialog, focus: isNew ? name : list.element, whenLeft: null };
  });
}

async function confirmReplacing(name: string): Promise<boolean> {
  const pressed = await askMessage({
    kind: 'warning',
    title: 'Replace file',
    message: `“${name}” already exists.`,
    detail: 'Replacing it overwrites its contents.',
    listing: '',
    buttons: ['Cancel', 'Replace'],
    defaultButton: 0,
    cancelButton: 0,
  });
  // Buttons count from 0, so 1 is Replace.
  return pressed === 1;
}

function hasExtension(name: string, extensions: string[]): boolean {
  // The dot is part of the comparison: “mytxt” does not count as a `txt` file.
  return extensions.some(
    (extension) => extension === '*' || name.toLowerCase().endsWith(`.${extension.toLowerCase()}`),
  );
}

function nameOf(path: string): string {
  // Splits at both kinds of separator and drops empty parts, so `/srv/data/` gives “data” and `/`
  // gives an empty string.
  return path.split(/[/\\]/).filter(Boolean).at(-1) ?? '';
}
