import { resolve } from 'node:path';
import type { TokenLayout } from '../../common/tokens/token-layout.ts';
import { resolveTokenLayout } from './token-layout.ts';

/** The places of a project. All paths are absolute. */
export interface ProjectPaths {
  specsDir: string;
  platformsDir: string;
  platformsManifestPath: string;
  tokenLayout: TokenLayout;
}

/** Reads the project's token configuration afresh. */
export function resolveProjectPaths(projectRoot: string): ProjectPaths {
  const tokenLayout = resolveTokenLayout(projectRoot);
  return {
    specsDir: resolve(projectRoot, 'specs'),
    platformsDir: resolve(projectRoot, 'platforms'),
    platformsManifestPath: resolve(projectRoot, 'platforms', 'platforms.json'),
    tokenLayout,
  };
}
