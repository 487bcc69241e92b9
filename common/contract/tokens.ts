import type { FontConfig } from '../tokens/font-config.ts';
import type { LeftOutToken } from '../tokens/left-out-tokens.ts';
import type { TokenChange, TokenSave } from '../tokens/token-changes.ts';
import type { TokenFiles } from '../tokens/token-files.ts';
import type { TokenDocument } from '../tokens/token-tree.ts';
import type { TokenUse } from '../tokens/token-uses.ts';
import { isRecord } from '../values/records.ts';
import type { SaveReply } from '../values/saved.ts';
import { family, operation, outside } from './operation.ts';
import { anyRecord, anything, listOf, oneOf, optional, record, type Shape, type Shaped, text } from './shapes.ts';

const wholeLayer = record({
  layer: text,
  content: anyRecord<TokenDocument>(),
  mode: optional(text),
});

const tokenSave = record<TokenSave>({
  changes: listOf(
    record<TokenChange>({
      layer: text,
      mode: optional(text),
      path: text,
      value: anything<unknown>(),
      before: anything<unknown>(),
    }),
  ),
  brand: optional(text),
  tokenMode: optional(oneOf('manual', 'generate', 'import', 'refine', 'repair')),
});

const layerOrChanges: Shape<Shaped<typeof wholeLayer> | TokenSave> = (argument, name) =>
  isRecord(argument) && 'changes' in argument ? tokenSave(argument, name) : wholeLayer(argument, name);

export const tokens = family({
  readTokenFiles: operation<TokenFiles>(outside.get('/api/read-tokens-files', 'fixed', 'Failed to read token files')),
  /** Replaces a document. In its place it also takes changes of single tokens, and then answers what became of them. */
  writeTokenLayer: operation<SaveReply<Pick<TokenFiles, 'layers' | 'overlays'>>>(
    outside.post('/api/write-tokens', 'readable', 'Failed to write token layer'),
  ).taking(layerOrChanges),
  /** Asked before a token is deleted. */
  findTokenUses: operation<{ uses: TokenUse[] }>(outside.answers({ uses: [] })).taking(
    record({ layer: text, path: text }),
  ),
  writeFontConfig: operation<{ ok: true }>(
    outside.post('/api/write-font-config', 'fixed', 'Failed to write font config'),
  ).taking(record({ content: anyRecord<FontConfig>() })),
  /** The warning is of the tokens themselves, also of those that are left out; the stylesheets are built. Fonts are named that nothing loads. */
  rebuildTokens: operation<{ ok: true; warning?: string; leftOut?: LeftOutToken[]; unloadedFonts?: string[] }>(
    outside.post('/api/rebuild-tokens', 'readable', 'Failed to rebuild tokens'),
  ),
});
