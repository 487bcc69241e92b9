import { readFile, realpath } from 'node:fs/promises';
import { basename, relative, resolve, sep } from 'node:path';
import {
  type RestoredStylesheet,
  type SwappedText,
  swapTokenInStylesheet,
  type TokenSwap,
  type TokenSwapResult,
  takeSwapBack,
} from '../../common/canvas/css-token-swap.ts';
import { updateBytes } from '../files/atomic-file.ts';
import { resolveInsideThroughLinks } from '../files/resolve-inside.ts';
import { importedStylesheets } from './stylesheet-imports.ts';
import { announceWrite } from './watchers.ts';

/**
 * Changes one declaration of a project's stylesheet, or of one that it imports, or nothing. The file may have come with a
 * query, as modules do.
 */
export async function applyTokenSwap(projectRoot: string, file: string, swap: TokenSwap): Promise<TokenSwapResult> {
  const path = await locateStylesheet(projectRoot, file);
  if (!path) {
    return {
      status: 'refused',
      file,
      reason: 'Only stylesheets inside the open project can be edited from the canvas.',
    };
  }
  const own = await swapInFile(path, swap, false);
  if (own.status !== 'not-found') return own;
  const [imported, ...others] = await findImported(projectRoot, path, swap);
  if (others.length > 0) {
    const matches = others.length + 1;
    return { status: 'ambiguous', file: path, reason: reasonFor({ status: 'ambiguous', matches }, swap) };
  }
  // What an imported mixin holds is not for one component to change.
  return imported ? swapInFile(imported, swap, false) : swapInFile(path, swap, true);
}

async function swapInFile(path: string, swap: TokenSwap, withMixins: boolean): Promise<TokenSwapResult> {
  let result: TokenSwapResult | undefined;
  await updateBytes(path, (current) => {
    const before = textOf(path, current);
    const swapped = swapTokenInStylesheet(before, swap, withMixins);
    if (swapped.status !== 'ok') {
      result = { status: swapped.status, file: path, reason: reasonFor(swapped, swap) };
      return null;
    }
    result = { status: 'ok', file: path, before, after: swapped.content };
    return Buffer.from(swapped.content);
  });
  if (result?.status === 'ok') announceWrite(path);
  return result as unknown as TokenSwapResult;
}

/** The project's stylesheets behind this one that hold the declaration. */
async function findImported(projectRoot: string, path: string, swap: TokenSwap): Promise<string[]> {
  const found: string[] = [];
  for (const file of await importedStylesheets(path)) {
    const imported = await locateStylesheet(projectRoot, file);
    const text = imported && (await readFile(imported, 'utf8'));
    if (text && swapTokenInStylesheet(text, swap, false).status !== 'not-found') found.push(imported);
  }
  return found;
}

/** Takes the swap back that led from `content` to `expected`. Whatever else has changed in the file since stays. */
export async function restoreStylesheet(
  projectRoot: string,
  file: string,
  { expected, content }: { expected: string; content: string },
): Promise<RestoredStylesheet> {
  const path = await locateStylesheet(projectRoot, file);
  if (!path) return { status: 'refused' };
  let restored: string | null = null;
  await updateBytes(path, (current) => {
    restored = takeSwapBack(textOf(path, current), content, expected);
    return restored === null ? null : Buffer.from(restored);
  });
  if (restored === null) return { status: 'changed' };
  announceWrite(path);
  return { status: 'ok' };
}

/** Null for what is not the project's own: Vite names files by their real paths, and so may packages that are linked in. */
async function locateStylesheet(projectRoot: string, file: string): Promise<string | null> {
  const [root = '', path = ''] = await Promise.all(
    [projectRoot, file.replace(/\?.*/s, '')].map((one) => realpath(one).catch(() => resolve(one))),
  );
  const isPackage = relative(root, path).split(sep).includes('node_modules');
  return !isPackage && isEditableStylesheet(path) ? resolveInsideThroughLinks(path, root) : null;
}

/** The classes of a CSS module have other names in the browser. */
const isEditableStylesheet = (file: string) => /(?<!\.module)\.(?:css|scss|less)$/i.test(file);

function textOf(path: string, bytes: Buffer | null): string {
  if (!bytes) throw new Error(`${basename(path)} isn’t there any more.`);
  try {
    return new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(bytes);
  } catch {
    // Written back it would lose every character that isn't plain English.
    throw new Error(`${basename(path)} isn’t saved as UTF-8, so the canvas can’t change it.`);
  }
}

function reasonFor(swapped: Exclude<SwappedText, { status: 'ok' }>, { property, selector, from }: TokenSwap): string {
  if (swapped.status === 'ambiguous') {
    const value = from === null ? 'a hard-coded value' : `var(${from})`;
    return `${swapped.matches} declarations match ${selector} { ${property}: ${value} }, so none was changed.`;
  }
  return from === null
    ? `No hard-coded ${property} under ${selector} in this file matches what the canvas showed — it may have changed since.`
    : `No ${property} declaration using var(${from}) under ${selector} in this file.`;
}
