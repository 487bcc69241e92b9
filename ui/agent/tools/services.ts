import { listBrands } from '../../bridge/brands.ts';
import {
  listComponents,
  listRecipes,
  readComponent,
  readRecipe,
  recordComponentConformance,
  writeComponentFiles,
  writeRecipeFiles,
  writeSpec,
} from '../../bridge/components.ts';
import {
  gitBranches,
  gitCheckout,
  gitCommit,
  gitCreateBranch,
  gitCreatePullRequest,
  gitLog,
  gitPull,
  gitPush,
  gitStatus,
} from '../../bridge/git.ts';
import { getPlatformConventions } from '../../bridge/platforms.ts';
import { callPluginTool } from '../../bridge/plugins.ts';
import { fetchImage, installDependency, listDirectory, readFile, writeFile } from '../../bridge/project-files.ts';
import { runScript } from '../../bridge/scripts.ts';
import { readTokenFiles, rebuildTokens, writeTokenLayer } from '../../bridge/tokens.ts';
import * as coming from './coming-services.ts';

/** All that the tools ask of the services. */
export const toolServices = {
  ...coming,
  callPluginTool,
  fetchImage,
  getPlatformConventions,
  gitBranches,
  gitCheckout,
  gitCommit,
  gitCreateBranch,
  gitCreatePullRequest,
  gitLog,
  gitPull,
  gitPush,
  gitStatus,
  installDependency,
  listBrands,
  listComponents,
  listDirectory,
  listRecipes,
  /** In the system's browser. */
  openAddress: (address: string) => void window.open(address, '_blank', 'noopener,noreferrer'),
  readComponent,
  readFile,
  readRecipe,
  readTokenFiles,
  rebuildTokens,
  recordComponentConformance,
  runScript,
  writeComponentFiles,
  writeFile,
  writeRecipeFiles,
  writeSpec,
  writeTokenLayer,
};

export type ToolServices = typeof toolServices;
