/*
 * Gathers the bridge functions into one flat object, which tools receive as their services instead
 * of importing the bridge themselves. Because the modules are spread in order, two exports of the
 * same name would collide and the later one would win.
 */
import * as audits from '../../bridge/audits.ts';
import * as brands from '../../bridge/brands.ts';
import * as components from '../../bridge/components.ts';
import * as figma from '../../bridge/figma.ts';
import * as git from '../../bridge/git.ts';
import { readDesignMd, readSystemGuidance } from '../../bridge/guidance.ts';
import * as platforms from '../../bridge/platforms.ts';
import * as plugins from '../../bridge/plugins.ts';
import * as projectFiles from '../../bridge/project-files.ts';
import * as scripts from '../../bridge/scripts.ts';
import * as tokens from '../../bridge/tokens.ts';
import * as visualTests from '../../bridge/visual-tests.ts';

/** The services that the tools work with, each under the name of its client function. */
export const toolServices = {
  ...audits,
  ...brands,
  ...components,
  ...figma,
  ...git,
  ...platforms,
  ...plugins,
  ...projectFiles,
  ...scripts,
  ...tokens,
  ...visualTests,
  readDesignMd,
  readSystemGuidance,
  /** In the system's browser. */
  openAddress: (address: string) => void window.open(address, '_blank', 'noopener,noreferrer'),
};

/**
 * Derived from the object, so tools and standInServices follow as bridge functions come or go.
 */
export type ToolServices = typeof toolServices;
