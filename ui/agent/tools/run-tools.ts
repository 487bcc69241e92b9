import type { ToolDefinition } from '../../../common/agent/model-messages.ts';

export interface ToolChoice {
  /** Capability groups that are off, as a `platform.yml` names them. */
  disabledFeatures: readonly string[];
  /** In cascade order; absent until they are known. */
  tokenLayers?: readonly string[];
  /** The text of the active platform's `platform.yml`. */
  platformYaml: string;
  /** Some of Figma's tools need an account there, which not every build can have. */
  figmaAccounts: boolean;
  pluginTools: readonly ToolDefinition[];
}

export interface RunTools {
  /** All that the run offers the model. */
  tools: ToolDefinition[];
  /** Those that only look around, for the pass before a generation. */
  exploring: ToolDefinition[];
  /** For the run's callbacks. */
  auditIds: Set<string>;
}

export function toolsOfRun(_choice: ToolChoice): RunTools {
  return { tools: [], exploring: [], auditIds: new Set() };
}
