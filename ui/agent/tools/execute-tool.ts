import { formatAuditResult } from '../generated-code/audit-report.ts';
import { findTool } from './catalogue.ts';
import { pluginToolContent } from './plugin-content.ts';
import { type ToolServices, toolServices } from './services.ts';
import { failedOutcome, refused, type ToolOutcome } from './tool.ts';
import type { ToolCallbacks } from './tool-callbacks.ts';

/** No built-in tool has this in its name; every tool of a plugin does. */
const PLUGIN_SEPARATOR = '__';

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
  if (name.includes(PLUGIN_SEPARATOR)) return callPluginTool(name, input, services, callbacks.signal);
  if (callbacks.auditIds?.has(name)) return runAudit(name, input, services, callbacks.signal);
  return findTool(name)?.call(input, { services, callbacks }) ?? unknownTool(name);
}

const unknownTool = (name: string) => refused(`Unknown tool: ${name}`);

async function callPluginTool(
  name: string,
  input: Record<string, unknown>,
  services: ToolServices,
  signal?: AbortSignal,
) {
  try {
    const { content, isError } = await services.callPluginTool(name, input, signal);
    return { content: pluginToolContent(content), is_error: isError === true };
  } catch (reason) {
    return failedOutcome('Plugin tool error: ', reason);
  }
}

async function runAudit(
  id: string,
  input: Record<string, unknown>,
  services: ToolServices,
  signal?: AbortSignal,
): Promise<ToolOutcome> {
  const componentName = [input.componentName, input.name].find((value) => typeof value === 'string');
  try {
    const result = await services.runAudit(id, { componentName }, signal);
    return { content: formatAuditResult(id, result, componentName as string | undefined) };
  } catch (reason) {
    return failedOutcome(`Error running audit "${id}": `, reason);
  }
}
