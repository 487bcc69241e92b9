import { tokens } from '../../common/contract/tokens.ts';
import type { FontConfig } from '../../common/tokens/font-config.ts';
import type { TokenDocument } from '../../common/tokens/token-tree.ts';
import { client } from './client.ts';

export const readTokenFiles = client(tokens.readTokenFiles);
export const writeTokenLayer = client(
  tokens.writeTokenLayer,
  (layer: string, content: TokenDocument, mode?: string, base?: TokenDocument) => ({
    layer,
    content,
    ...(mode && { mode }),
    base,
  }),
);
export const writeFontConfig = client(tokens.writeFontConfig, (content: FontConfig) => ({ content }));
export const rebuildTokens = client(tokens.rebuildTokens);
