import type { FontConfig } from '../tokens/font-config.ts';
import type { TokenFiles } from '../tokens/token-files.ts';
import type { TokenDocument } from '../tokens/token-tree.ts';
import { family, operation, outside } from './operation.ts';
import { anyRecord, optional, record, text } from './shapes.ts';

export const tokens = family({
  readTokenFiles: operation<void, TokenFiles>(
    outside.get('/api/read-tokens-files', 'fixed', 'Failed to read token files'),
  ),
  /** With `base`, the document that `content` was made from, what others have changed since then stays. */
  writeTokenLayer: operation<
    { layer: string; content: TokenDocument; mode?: string; base?: TokenDocument },
    { ok: true }
  >(
    outside.post('/api/write-tokens', 'readable', 'Failed to write token layer'),
    record({
      layer: text,
      content: anyRecord<TokenDocument>(),
      mode: optional(text),
      base: optional(anyRecord<TokenDocument>()),
    }),
  ),
  writeFontConfig: operation<{ content: FontConfig }, { ok: true }>(
    outside.post('/api/write-font-config', 'fixed', 'Failed to write font config'),
    record({ content: anyRecord() }),
  ),
  /** The warning is of the tokens themselves; the stylesheets are built. */
  rebuildTokens: operation<void, { ok: true; warning?: string }>(
    outside.post('/api/rebuild-tokens', 'readable', 'Failed to rebuild tokens'),
  ),
});
