import type { ToolDefinition } from '../../../common/agent/model-messages.ts';
import { effectiveAudits } from '../../../common/checks/platform-audits.ts';
import { conventionText, type PlatformConventions } from '../../../common/platforms/platform-conventions.ts';
import { readYamlRecord } from '../../../common/text/yaml-record.ts';
import { isRecord } from '../../../common/values/records.ts';
import { DEFAULT_FRAMEWORK } from '../prompts/platform-profile.ts';
import { componentAgentTools, EXPLORATION_TOOLS, figmaMcpToolNames } from './catalogue.ts';
import { ALL_LAYERS, DEFAULT_LAYER_IDS } from './token-tools.ts';
import { objectSchema, optional, text } from './tool-input.ts';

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
  /** The tools that only look around, for the pass before a generation. */
  exploring: ToolDefinition[];
  /** For the run's callbacks. */
  auditIds: Set<string>;
}

export function toolsOfRun(choice: ToolChoice): RunTools {
  const { disabledFeatures, tokenLayers, platformYaml, figmaAccounts, pluginTools } = choice;
  const conventions = readYamlRecord(platformYaml);
  const framework = conventionText(conventions, 'framework') ?? DEFAULT_FRAMEWORK;
  const ownTools = toolsForPlatform(framework, disabledFeatures, tokenLayers);
  const audits = usable('audit', auditTools(conventions), ownTools);
  const tools = [...ownTools, ...audits].filter(({ name }) => figmaAccounts || !figmaMcpToolNames.has(name));
  return {
    tools: [...tools, ...usable('plugin tool', pluginTools.map(pluginTool), tools)],
    exploring: ownTools.filter(({ name }) => EXPLORATION_TOOLS.has(name)),
    auditIds: new Set(audits.map(({ name }) => name)),
  };
}

function toolsForPlatform(
  framework: string,
  disabledFeatures: readonly string[],
  tokenLayers?: readonly string[],
): ToolDefinition[] {
  return componentAgentTools
    .filter(({ feature }) => !feature || !disabledFeatures.includes(feature))
    .filter(({ frameworks }) => !frameworks || frameworks.includes(framework))
    .map(({ definition }) => narrowTokenLayerEnum(definition, tokenLayers));
}

/** The project's own layers take the place of the usual ones. */
function narrowTokenLayerEnum(definition: ToolDefinition, layers: readonly string[] = []): ToolDefinition {
  const { properties } = definition.input_schema;
  const layer = isRecord(properties) ? properties.layer : undefined;
  if (!isRecord(layer) || !Array.isArray(layer.enum)) return definition;
  if (layers.length === 0 || layers.join('\n') === DEFAULT_LAYER_IDS.join('\n')) return definition;
  const choices = [...layers, ...(layer.enum.includes(ALL_LAYERS) ? [ALL_LAYERS] : [])];
  const narrowed = { ...(properties as object), layer: { ...layer, enum: choices } };
  return { ...definition, input_schema: { ...definition.input_schema, properties: narrowed } };
}

function auditTools(conventions: PlatformConventions): ToolDefinition[] {
  const componentName = optional(
    text("The component's name in PascalCase. Optional, but needed by audits that target one component."),
  );
  return effectiveAudits(conventions).map(({ id, description }) => ({
    name: id,
    ...(typeof description === 'string' && { description }),
    input_schema: objectSchema({ componentName }),
  }));
}

/** A plugin's tool with as much of its schema as every provider takes. */
function pluginTool({ name, description, input_schema }: ToolDefinition): ToolDefinition {
  const { properties = {}, required } = input_schema;
  return {
    name,
    description: description || name,
    input_schema: {
      type: 'object',
      properties,
      ...(required !== undefined && { required }),
      ...definitionsFor(properties, input_schema),
    },
  };
}

/** The schema's shared definitions, where something that is kept refers to them. */
function definitionsFor(properties: unknown, schema: Record<string, unknown>): Record<string, unknown> {
  const kept: Record<string, unknown> = {};
  for (const key of ['$defs', 'definitions', '$defs']) {
    const isReferredTo = JSON.stringify([properties, kept]).includes(`"$ref":"#/${key}/`);
    if (isReferredTo && schema[key] !== undefined) kept[key] = schema[key];
  }
  return kept;
}

const TOOL_NAME = /^[A-Za-z0-9_-]{1,64}$/;

/** Providers refuse a whole request for one tool with a name that they don't take, or that another one has. */
function usable(kind: string, tools: ToolDefinition[], present: ToolDefinition[]): ToolDefinition[] {
  const taken = new Set(present.map(({ name }) => name));
  return tools.filter(({ name }) => {
    const fault = !TOOL_NAME.test(name)
      ? 'a model takes only names of up to 64 letters, digits, "_" and "-"'
      : taken.has(name) && 'another tool has that name';
    if (fault) console.warn(`[tools] The ${kind} "${name}" is left out: ${fault}.`);
    taken.add(name);
    return !fault;
  });
}
