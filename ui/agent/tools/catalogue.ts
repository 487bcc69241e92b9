/** Every tool that comes with the studio, in the order in which a model is told of them, and what follows from it. */
import type { ToolDefinition } from '../../../common/agent/model-messages.ts';
import { ACCESSIBILITY_AUDIT_ID } from '../../../common/checks/platform-audits.ts';
import { patchComponent } from './component-patch.ts';
import {
  listComponents,
  listComponentsSummary,
  listRecipes,
  readComponent,
  readRecipe,
  recordComponentConformance,
  updateSpec,
  writeComponent,
  writeRecipe,
} from './component-tools.ts';
import {
  readPlatformConventions,
  readSpecSchema,
  readSystemGuidance,
  validateComposition,
  validateCss,
} from './convention-tools.ts';
import { importFigmaTokens } from './figma-import-tool.ts';
import {
  createFigmaRules,
  extractFigmaDesign,
  figmaCodeConnect,
  figmaCreateFile,
  figmaGenerateDesign,
  figmaScreenshot,
  figmaWhoami,
  figmaWriteCanvas,
  searchFigmaLibrary,
} from './figma-tools.ts';
import { fetchImage, installDependency, listDirectory, patchFile, readFile, writeFile } from './file-tools.ts';
import { gitCommand } from './git-tool.ts';
import { presentPlan, presentQuestionnaire, updatePlanStep } from './question-tools.ts';
import { runScript } from './script-tool.ts';
import { queryDom, screenshotComponent } from './story-tools.ts';
import { deleteToken, readTokenFiles, readTokens, rebuildTokens, writeToken, writeTokenLayer } from './token-tools.ts';
import type { Tool } from './tool.ts';

export const componentAgentTools: readonly Tool[] = [
  listComponents,
  listComponentsSummary,
  listRecipes,
  readRecipe,
  readComponent,
  writeComponent,
  writeRecipe,
  recordComponentConformance,
  readTokens,
  readSpecSchema,
  readPlatformConventions,
  readSystemGuidance,
  validateCss,
  updateSpec,
  readTokenFiles,
  writeToken,
  patchComponent,
  presentQuestionnaire,
  presentPlan,
  updatePlanStep,
  validateComposition,
  deleteToken,
  installDependency,
  readFile,
  writeFile,
  fetchImage,
  patchFile,
  listDirectory,
  extractFigmaDesign,
  importFigmaTokens,
  screenshotComponent,
  queryDom,
  figmaScreenshot,
  searchFigmaLibrary,
  figmaCodeConnect,
  createFigmaRules,
  figmaWriteCanvas,
  figmaGenerateDesign,
  figmaCreateFile,
  figmaWhoami,
  writeTokenLayer,
  gitCommand,
  runScript,
  rebuildTokens,
];

const byName = new Map(componentAgentTools.map((tool) => [tool.definition.name, tool]));

export function findTool(name: string): Tool | undefined {
  return byName.get(name);
}

export const EDIT_TOOLS = named(({ edits }) => edits);
/** An audit looks at the component too. */
export const VERIFICATION_TOOLS = named(({ verifies }) => verifies).add(ACCESSIBILITY_AUDIT_ID);
export const WRITING_TOOLS = named(({ writes }) => writes);
export const PARALLEL_SAFE_TOOLS = named(({ runsBesideOthers }) => runsBesideOthers);
export const EXPLORATION_TOOLS = named(({ explores }) => explores);
export const figmaMcpToolNames = named(({ needsFigmaAccount }) => needsFigmaAccount);

function named(counts: (tool: Tool) => unknown): Set<string> {
  return new Set(componentAgentTools.filter(counts).map(({ definition }) => definition.name));
}

/** For a run that only makes tokens, whatever the project: its layers are the usual ones there. */
export const tokenAgentTools: ToolDefinition[] = componentAgentTools
  .filter((tool) => tool.makesTokens)
  .map(({ definition }) => definition);

/** What a call of an editing tool edits; null for any other call, and for one that doesn't say. */
export function editTarget(name: string, input: Readonly<Record<string, unknown>>): string | null {
  const key = findTool(name)?.edits?.find((place) => (input[place] ?? null) !== null);
  const target = key && input[key];
  return typeof target === 'string' ? target : null;
}

/** What the studio says while a call is under way. Audits and the tools of plugins have no words of their own. */
export function doingLabel(name: string): string {
  if (name === ACCESSIBILITY_AUDIT_ID) return 'Checking contrast and screen readers…';
  return findTool(name)?.doing ?? `Using ${name.replaceAll(/[_-]+/g, ' ').trim()}…`;
}
