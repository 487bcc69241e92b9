/*
 * Turns the shell's options for message boxes and file pickers into questions for the page, and
 * the page's answers into button numbers or paths. The three pickers share one route that differs
 * in what is wanted, and while such a dialog is open the page's requests are served from the
 * user's folders. How the question is shown is left to the given ask function.
 */
import { existsSync } from 'node:fs';
import { dirname } from 'node:path';
import type { MessageBoxOptions, PickFileOptions, PickOptions, SaveOptions } from '../common/desktop/desktop-shell.ts';
import type { ServeDesk } from './desk-layer.ts';
import { pathOf, serveFolders } from './folder-view.ts';
import type { FilesView, Place, Question } from './page-protocol.ts';
import { usualPlaces } from './usual-places.ts';

/**
 * Shows a question over a window, or in a window of its own. Answers null when it went away unanswered, and undefined
 * when the user has closed its own window.
 */
export type AskUser = (question: Question, serve: ServeDesk, signal?: AbortSignal) => Promise<unknown>;

export async function askMessage(ask: AskUser, options: MessageBoxOptions): Promise<{ button: number; isGone?: true }> {
  const buttons = options.buttons?.length ? options.buttons : ['OK'];
  // Falls back to the last button: 1 for ['Discard', 'Keep'], and 0 for the lone 'OK'.
  const cancelButton = options.cancelButton ?? buttons.length - 1;
  const message = {
    kind: options.kind ?? 'none',
    title: options.title,
    message: options.message,
    detail: options.detail ?? '',
    listing: options.listing ?? '',
    buttons,
    defaultButton: options.defaultButton ?? 0,
    cancelButton,
  };
  // A message box needs nothing from the disk, so whatever it asks back is answered with null.
  const button = await ask({ kind: 'message', message }, async () => null, options.signal);
  // An answer that isn't a number counts as cancelling. Only null adds isGone, so a caller can
  // tell a question that went away from a window that the user closed.
  return typeof button === 'number' ? { button } : { button: cancelButton, ...(button === null && { isGone: true }) };
}

export function askFolder(ask: AskUser, home: string, options: PickOptions): Promise<string | null> {
  return askFiles(ask, home, options, { wants: 'folder', filters: [], suggestedName: '' });
}

export function askFile(ask: AskUser, home: string, options: PickFileOptions): Promise<string | null> {
  return askFiles(ask, home, options, { wants: 'file', filters: options.filters ?? [], suggestedName: '' });
}

export function askSavePath(ask: AskUser, home: string, options: SaveOptions): Promise<string | null> {
  const { filters = [], suggestedName } = options;
  return askFiles(ask, home, options, { wants: 'new file', filters, suggestedName });
}

async function askFiles(
  ask: AskUser,
  home: string,
  options: PickOptions,
  kind: Pick<FilesView, 'wants' | 'filters' | 'suggestedName'>,
): Promise<string | null> {
  const files: FilesView = {
    ...kind,
    title: options.title,
    buttonLabel: options.buttonLabel ?? (kind.wants === 'new file' ? 'Save' : 'Open'),
    startIn: nearestFolder(options.startIn ?? home),
    places: await usualPlaces(home),
  };
  // The page answers with a folder and a typed name; pathOf makes the path from them, by the same
  // rules that the listing uses.
  const place = (await ask({ kind: 'files', files }, serveFolders(home))) as Place | null;
  return place && pathOf(place, home);
}

/**
 * Climbs until something exists: '/home/a/gone/deep' becomes '/home/a' when 'gone' is missing. The
 * root is its own parent, which ends the climb.
 */
function nearestFolder(path: string): string {
  return existsSync(path) || dirname(path) === path ? path : nearestFolder(dirname(path));
}
