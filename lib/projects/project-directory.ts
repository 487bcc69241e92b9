import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { ProjectDirectoryCheck } from '../../common/project/project-directory.ts';
import { askForFolder } from '../files/folders.ts';
import { readCorvalenConfig } from '../layout/corvalen-config.ts';
import { resolveTokenLayout } from '../layout/token-layout.ts';
import { layerIds } from '../layout/token-paths.ts';

/** Explained there: the `tokens:` block of `corvalen.yml`. */
export const TOKEN_LAYOUT_DOCS_URL = 'https://corvalen.app/docs/token-layout';

/** A disk that was asleep takes seconds to answer. Meanwhile the window that the project opens in is empty. */
const PATIENCE_MS = 5000;

/** Looks at a folder that may become the project. Writes nothing. One that gives no answer counts as missing. */
export async function validateProjectDirectory(
  directory: string,
  exists = askForFolder(directory, PATIENCE_MS),
): Promise<ProjectDirectoryCheck> {
  const isThere = await exists;
  if (isThere === null) return outOfReach(directory);
  const layout = resolveTokenLayout(directory);
  const hasTokens = existsSync(layout.baseDir);
  const hasPlatforms = existsSync(join(directory, 'platforms'));
  const hasSpecs = existsSync(join(directory, 'specs'));
  const isUnreadable = readCorvalenConfig(directory).fault !== null;
  const tokensConfigured = hasTokens && layout.configPath !== null;
  return {
    valid: hasTokens || hasPlatforms || hasSpecs,
    exists: isThere,
    hasTokens,
    hasPlatforms,
    hasSpecs,
    // While the tokens can't be found where they are said to lie, their page is the place that says why.
    hasBrandsJson: layout.hostOwned || existsSync(layout.brandsManifestPath) || isUnreadable || tokensConfigured,
    tokensConfigured,
    tokensDir: layout.baseDir,
    tokenLayers: layerIds(layout),
  };
}

function outOfReach(directory: string): ProjectDirectoryCheck {
  return {
    valid: false,
    exists: false,
    hasTokens: false,
    hasPlatforms: false,
    hasSpecs: false,
    hasBrandsJson: false,
    tokensConfigured: false,
    tokensDir: join(directory, 'tokens'),
    tokenLayers: [],
  };
}
