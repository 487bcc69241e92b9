/*
 * Reads, writes and rebuilds token files through calls made by `client`, which takes a contract
 * entry and, where needed, functions that shape the arguments and the reply. Two calls share the
 * entry `writeTokenLayer`: one sends a layer's whole content, the other a save of single tokens.
 */
import { tokens } from '../../common/contract/tokens.ts';
import type { FontConfig } from '../../common/tokens/font-config.ts';
import type { TokenSave } from '../../common/tokens/token-changes.ts';
import type { TokenFiles } from '../../common/tokens/token-files.ts';
import type { TokenDocument } from '../../common/tokens/token-tree.ts';
import type { Saved } from '../../common/values/saved.ts';
import { client } from './client.ts';

export const readTokenFiles = client(tokens.readTokenFiles);
/**
 * A missing or empty mode is left out of the request altogether, not sent as undefined.
 */
export const writeTokenLayer = client(
  tokens.writeTokenLayer,
  (layer: string, content: TokenDocument, mode?: string) => ({ layer, content, ...(mode && { mode }) }),
);
/** Saves changes of single tokens, all of them or none. */
export const saveTokens = client(
  tokens.writeTokenLayer,
  (save: TokenSave) => save,
  (reply) => reply as Saved<Pick<TokenFiles, 'layers' | 'overlays'>>,
);
export const writeFontConfig = client(tokens.writeFontConfig, (content: FontConfig) => ({ content }));
export const findTokenUses = client(
  tokens.findTokenUses,
  (layer: string, path: string) => ({ layer, path }),
  ({ uses }) => uses,
);
export const rebuildTokens = client(tokens.rebuildTokens);
