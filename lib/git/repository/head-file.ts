import { existsSync, readFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { folderWith } from '../../files/own-saves.ts';

const HASH = /^[\da-f]{40,64}$/;

/**
 * The commit that is checked out, as git's own files have it. Undefined where only git can tell, as for a repository that
 * keeps them in another form.
 */
export function readCheckedOut(folder: string): string | undefined {
  const own = gitFolder(folder);
  if (own === null) return undefined;
  const { head, ref } = readHead(own);
  if (ref === undefined) return hashIn(head);
  const shared = sharedFolder(own);
  const packed = () =>
    textIn(shared, 'packed-refs')
      ?.split('\n')
      .find((line) => line.endsWith(` ${ref}`));
  return hashIn(textIn(shared, ref) ?? packed()?.split(' ')[0] ?? '');
}

/** Git's own files that tell which commit is checked out, what is staged, and what waits in the stash. */
export function stateFiles(folder: string): string[] {
  const own = gitFolder(folder);
  if (own === null) return [];
  const { ref } = readHead(own);
  const shared = [...(ref ? [ref] : []), 'refs/stash'].map((name) => join(sharedFolder(own), name));
  return [join(own, 'HEAD'), join(own, 'index'), ...shared, stashList(own)];
}

/** False where git's own files have no entry. In another form, only git can tell. */
export function mayHaveStash(folder: string): boolean {
  const own = gitFolder(folder);
  if (own === null) return false;
  const shared = sharedFolder(own);
  const isLoose = ['refs/stash', 'reftable'].some((name) => existsSync(join(shared, name)));
  return isLoose || (textIn(shared, 'packed-refs')?.includes(' refs/stash') ?? false);
}

/** The list of stashed changes, the newest last, in git's own folder. */
export const stashList = (own: string): string => join(sharedFolder(own), 'logs', 'refs', 'stash');

/** Where the checked out commit has moved, the newest first: "<hash> checkout: moving from main to card". */
export function readMoves(folder: string): string[] {
  const own = gitFolder(folder);
  const lines = (own && textIn(own, 'logs/HEAD'))?.split('\n').reverse() ?? [];
  return lines.map((line) => line.replace(/^\S+ (\S+) .*?\t/, '$1 '));
}

function readHead(own: string): { head: string; ref: string | undefined } {
  const head = textIn(own, 'HEAD') ?? '';
  return { head, ref: /^ref: (refs\/.+)$/.exec(head)?.[1] };
}

/** A second working tree has only its own HEAD and index. */
const sharedFolder = (own: string) => resolve(own, textIn(own, 'commondir') ?? '.');

const hashIn = (text: string) => (HASH.test(text) ? text : undefined);

function textIn(folder: string, name: string): string | undefined {
  try {
    return readFileSync(join(folder, name), 'utf8').trim();
  } catch {
    return undefined;
  }
}

/** Where git keeps what it notes of this working tree; null without a repository. */
export function gitFolder(folder: string): string | null {
  const top = folderWith('.git', folder);
  if (top === null) return null;
  // A second working tree or a submodule has a file there, which names the folder.
  const [, place = '.git'] = /^gitdir: (.+)$/.exec(textIn(top, '.git') ?? '') ?? [];
  return resolve(top, place);
}
