import type { HttpClient } from '../account/control-plane.ts';
import type { FlushOptions } from './flush.ts';
import { ReplacedCopies } from './state/replaced-copies.ts';
import { rebuildStylesheets } from './token-sync.ts';

export interface Connection {
  http?: HttpClient | undefined;
  now?: (() => number) | undefined;
}

/**
 * For what takes several passes or checkouts: their copies lie together, and the stylesheets are built once, however it
 * ends. The answer also names the folder of the copies.
 */
export async function undertake<End extends object>(
  projectRoot: string,
  connection: Connection | undefined,
  work: (shared: FlushOptions & { onTokens: () => void }) => Promise<End>,
): Promise<End & { replacedIn?: string }> {
  const copies = new ReplacedCopies(projectRoot, connection?.now);
  let areStylesheetsOld = false;
  const onTokens = () => {
    areStylesheetsOld = true;
  };
  try {
    const end = await work({ ...connection, copies, onTokens });
    return { ...end, ...(copies.folder !== null && { replacedIn: copies.folder }) };
  } finally {
    if (areStylesheetsOld) await rebuildStylesheets(projectRoot);
  }
}
