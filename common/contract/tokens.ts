import type { FontConfig } from '../font-config.ts';
import type { TokenFiles } from '../token-files.ts';
import type { TokenDocument } from '../token-tree.ts';
import { family, operation, outside } from './operation.ts';

export const tokens = family({
  readTokenFiles: operation<void, TokenFiles>(
    outside.get('/api/read-tokens-files', 'fixed', 'Failed to read token files'),
  ),
  writeTokenLayer: operation<{ layer: string; content: TokenDocument; mode?: string }, { ok: true }>(
    outside.post('/api/write-tokens', 'readable', 'Failed to write token layer'),
  ),
  writeFontConfig: operation<{ content: FontConfig }, { ok: true }>(
    outside.post('/api/write-font-config', 'fixed', 'Failed to write font config'),
  ),
  rebuildTokens: operation<void, { ok: true }>(
    outside.post('/api/rebuild-tokens', 'readable', 'Failed to rebuild tokens'),
  ),
});
