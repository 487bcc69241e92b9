import type { ImageBlock, TextBlock } from '../../../common/agent/model-messages.ts';
import { isRecord } from '../../../common/values/records.ts';
import { formatAuditResult } from '../generated-code/audit-report.ts';
import { findTool } from './catalogue.ts';
import { type ToolServices, toolServices } from './services.ts';
import { failedOutcome, imageBlock, refused, type ToolContent, type ToolOutcome, textBlock } from './tool.ts';
import type { ToolCallbacks } from './tool-callbacks.ts';

/** No built-in tool has this in its name; every tool of a plugin does. */
export const PLUGIN_SEPARATOR = '__';

/**
 * Carries out one call of the model. What goes wrong is part of the outcome, but for the few tools that leave the
 * sentence to the caller.
 */
export async function executeTool(
  name: string,
  input: Record<string, unknown>,
  callbacks: ToolCallbacks = {},
  services: ToolServices = toolServices,
): Promise<ToolOutcome> {
  if (callbacks.offeredTools?.has(name) === false) return unknownTool(name);
  if (name.includes(PLUGIN_SEPARATOR)) return callPluginTool(name, input, services);
  if (callbacks.auditIds?.has(name)) return runAudit(name, input, services);
  return findTool(name)?.call(input, { services, callbacks }) ?? unknownTool(name);
}

const unknownTool = (name: string) => refused(`Unknown tool: ${name}`);

async function callPluginTool(name: string, input: Record<string, unknown>, services: ToolServices) {
  try {
    const { content, isError } = await services.callPluginTool(name, input);
    return { content: pluginToolContent(content), is_error: isError === true };
  } catch (reason) {
    return failedOutcome('Plugin tool error: ', reason);
  }
}

/** A plugin may answer anything. Its texts and images are what a model can take. */
export function pluginToolContent(content: unknown): ToolContent {
  if (typeof content === 'string') return content;
  if (!Array.isArray(content)) return JSON.stringify(content) ?? '';
  const blocks = content.filter(isRecord).flatMap(({ type, text, data, mimeType }): (TextBlock | ImageBlock)[] => {
    if (type === 'text' && typeof text === 'string' && text) return [textBlock(text)];
    if (type === 'image' && typeof data === 'string' && data) {
      return [imageBlock(data, typeof mimeType === 'string' ? mimeType : undefined)];
    }
    return [];
  });
  const hasImage = blocks.some(({ type }) => type === 'image');
  return hasImage ? blocks : blocks.map((block) => ('text' in block ? block.text : '')).join('\n');
}

async function runAudit(id: string, input: Record<string, unknown>, services: ToolServices): Promise<ToolOutcome> {
  const componentName = [input.componentName, input.name].find((value) => typeof value === 'string');
  try {
    return { content: formatAuditResult(id, await services.runAudit(id, { componentName })) };
  } catch (reason) {
    return failedOutcome(`Error running audit "${id}": `, reason);
  }
}
