import { existsSync, statSync } from 'node:fs';
import { join } from 'node:path';
import type { ProjectDirectoryCheck } from '../../common/project-directory.ts';
import { readCorvalenConfig } from '../layout/corvalen-config.ts';
import { resolveTokenLayout } from '../layout/token-layout.ts';
import { layerIds } from '../layout/token-paths.ts';

/** Explained there: the `tokens:` block of `corvalen.yml`. */
export const TOKEN_LAYOUT_DOCS_URL = 'https://corvalen.app/docs/token-layout';

/** Looks at a folder that may become the project. Writes nothing. */
export function validateProjectDirectory(directory: string): ProjectDirectoryCheck {
  const layout = resolveTokenLayout(directory);
  const hasTokens = existsSync(layout.baseDir);
  const hasPlatforms = existsSync(join(directory, 'platforms'));
  const hasSpecs = existsSync(join(directory, 'specs'));
  const tokensConfigured = hasTokens && layout.configPath !== null;
  return {
    valid: hasTokens || hasPlatforms || hasSpecs,
    exists: statSync(directory, { throwIfNoEntry: false })?.isDirectory() ?? false,
    hasTokens,
    hasPlatforms,
    hasSpecs,
    // While nobody can tell where the tokens lie, their page is the place that says why.
    hasBrandsJson:
      tokensConfigured || existsSync(layout.brandsManifestPath) || readCorvalenConfig(directory).fault !== null,
    tokensConfigured,
    tokensDir: layout.baseDir,
    tokenLayers: layerIds(layout),
  };
}
