import { tokens } from '../common/contract/tokens.ts';
import { getActiveBrandDir } from '../lib/layout/brands-manifest.ts';
import { requireReadableConfig } from '../lib/layout/corvalen-config.ts';
import { getProjectRoot } from '../lib/settings/settings-store.ts';
import { rebuildTokensAllPlatforms } from '../lib/tokens/build/token-build.ts';
import { writeBrandFontConfig } from '../lib/tokens/font-support.ts';
import { readTokenLayers, writeTokenLayer } from '../lib/tokens/token-documents.ts';
import { serve } from './serve.ts';

export const registerTokenHandlers = () =>
  serve(tokens, {
    readTokenFiles: async () => readTokenLayers(await getProjectRoot()),
    writeTokenLayer: async ({ layer, content, mode }) => {
      await writeTokenLayer(await getProjectRoot(), layer, content, mode);
      return { ok: true };
    },
    writeFontConfig: async ({ content }) => {
      const projectRoot = await getProjectRoot();
      requireReadableConfig(projectRoot);
      await writeBrandFontConfig(await getActiveBrandDir(projectRoot), content);
      return { ok: true };
    },
    rebuildTokens: async () => {
      await rebuildTokensAllPlatforms(await getProjectRoot());
      return { ok: true };
    },
  });
