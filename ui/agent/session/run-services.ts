import type { SettingsView } from '../../../common/account/settings.ts';
import type { ModelMessage, ToolDefinition } from '../../../common/agent/model-messages.ts';
import type { ComponentFiles, RecipeFiles } from '../../../common/components/components.ts';
import type { PluginSummary } from '../../../common/extensions/plugins.ts';
import type { EnabledSkill } from '../../../common/extensions/skills.ts';
import type { ProjectScript } from '../../../common/project/project-scripts.ts';
import type { AgentRunOptions } from '../loop/run-agent.ts';

/** What runs reach beyond the session. */
export interface RunServices {
  runAgent(options: AgentRunOptions): Promise<ModelMessage[]>;
  getSettings(): Promise<Pick<SettingsView, 'provider'>>;
  readComponent(name: string): Promise<ComponentFiles>;
  readRecipe(name: string): Promise<RecipeFiles>;
  /** Notes that a platform's component follows its spec, as the model knows that. */
  recordComponentConformance(
    platform: string,
    name: string,
    componentId?: string,
    knownSpec?: string,
  ): Promise<unknown>;
  /** Reads a file of the active platform's library. */
  readFile(path: string): Promise<{ content: string }>;
  listPlugins(): Promise<Pick<PluginSummary, 'name' | 'lost'>[]>;
  listPluginTools(): Promise<ToolDefinition[]>;
  listEnabledSkills(): Promise<EnabledSkill[]>;
  listScripts(): Promise<ProjectScript[]>;
  figmaAuthStatus(): Promise<{ mcp: { available: boolean } }>;
  /** Fails as soon as the signal aborts. */
  sleep(seconds: number, signal: AbortSignal): Promise<void>;
}
