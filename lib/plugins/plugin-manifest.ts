import { join, resolve } from 'node:path';
import type { PluginConfig, PluginConfigField } from '../../common/extensions/plugins.ts';
import { filledText } from '../../common/text/filled-text.ts';
import { fieldsOf, isRecord } from '../../common/values/records.ts';
import { readTextFile } from '../files/atomic-file.ts';
import { parseJson } from '../files/json-file.ts';
import { getBundledEnv, getNodeBin, getNpxBin } from '../process/node-paths.ts';

/** A program of a plugin, run for its tools or for one of its AI providers. */
export interface PluginProcess {
  /** Missing in a manifest that is valid for its providers alone. */
  command?: string;
  args: string[];
  env: Record<string, string>;
  /** The plugin's folder when left out, and what a relative one begins at. */
  cwd?: string;
}

export interface AIProviderDeclaration {
  id: string;
  name: string;
  /** "command" for a program of the plugin, "openai", or anything else for Anthropic's format over HTTP. */
  type: string;
  description?: string;
  defaultModel?: string;
  models?: string[];
  baseUrl?: string;
  headers: Record<string, string>;
  request?: PluginProcess;
}

export interface PluginManifest {
  id: string;
  name: string;
  version?: string;
  description?: string;
  server?: PluginProcess;
  aiProviders: AIProviderDeclaration[];
  config: PluginConfigField[];
}

/** The plugin of a folder, or null when it holds none; a broken manifest is logged. */
export async function readManifest(folder: string): Promise<PluginManifest | null> {
  const path = join(folder, 'plugin.json');
  try {
    const text = await readTextFile(path);
    return text === null ? null : manifestOf(parseJson(text), path);
  } catch (error) {
    console.warn(`[plugins] failed to read manifest at ${path}:`, (error as Error).message);
    return null;
  }
}

function manifestOf(stored: unknown, path: string): PluginManifest | null {
  const given = fieldsOf(stored);
  const [id, name] = [filledText(given.id), filledText(given.name)];
  const server = isRecord(given.server) ? processOf(given.server) : undefined;
  if (!id || !name || !(server?.command || Array.isArray(given.aiProviders))) {
    console.warn(`[plugins] manifest at ${path} missing required fields (id, name, and server.command or aiProviders)`);
    return null;
  }
  return {
    id,
    name,
    version: textOf(given.version),
    description: textOf(given.description),
    server,
    aiProviders: listOf(given.aiProviders).flatMap((declared) => providerOf(declared, path) ?? []),
    config: listOf(given.config) as PluginConfigField[],
  };
}

function providerOf(declared: unknown, path: string): AIProviderDeclaration | null {
  const given = fieldsOf(declared);
  const [id, name, type] = [given.id, given.name, given.type].map(filledText);
  if (!id || !name || !type) {
    console.warn(`[plugins] ignoring invalid aiProvider in ${path}: missing id, name, or type`);
    return null;
  }
  const request = isRecord(given.request) ? processOf(given.request) : undefined;
  if (type === 'command' && !request?.command) {
    console.warn(`[plugins] ignoring command aiProvider "${id}" in ${path}: missing request.command`);
    return null;
  }
  return {
    id,
    name,
    type,
    description: textOf(given.description),
    defaultModel: textOf(given.defaultModel),
    models: Array.isArray(given.models) ? given.models.map(String) : undefined,
    baseUrl: textOf(given.baseUrl),
    headers: textMap(given.headers),
    request,
  };
}

function processOf(given: Record<string, unknown>): PluginProcess {
  return {
    command: textOf(given.command) || undefined,
    args: listOf(given.args).map(String),
    env: textMap(given.env),
    cwd: textOf(given.cwd) || undefined,
  };
}

const textOf = (value: unknown) => (typeof value === 'string' ? value : undefined);
const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

/** A port or a flag is often written without quotes. */
function textMap(value: unknown): Record<string, string> {
  return Object.fromEntries(Object.entries(fieldsOf(value)).map(([key, entry]) => [key, String(entry)]));
}

/** How a program of the plugin in this folder is started, with the plugin's values filled in. */
export function launchOf(program: PluginProcess, folder: string, config: PluginConfig) {
  const [command, args] = resolveProcessCommand(program);
  const env = { ...getBundledEnv(), ...substituteEnv(program.env, config) };
  return { command, args, cwd: resolve(folder, program.cwd ?? ''), env };
}

/** "node" and "npx" are the application's own, so that a plugin needs nothing installed. */
function resolveProcessCommand({ command, args }: PluginProcess): [command: string, args: string[]] {
  if (!command) throw new Error('plugin.json names no command for the server. Add "command" to its "server".');
  if (command === 'node') return [getNodeBin(), args];
  if (command === 'npx') {
    const [npx, ...leading] = getNpxBin();
    return [npx, [...leading, ...args]];
  }
  return [command, args];
}

/** Puts the plugin's values in the place of "${config.<key>}"; one that there isn't leaves nothing. */
export function substituteConfigValue(text: string, config: PluginConfig): string {
  return text.replace(/\$\{config\.(\w+)\}/g, (_, key: string) =>
    Object.hasOwn(config, key) ? String(config[key]) : '',
  );
}

function substituteEnv(env: Record<string, string>, config: PluginConfig): Record<string, string> {
  return Object.fromEntries(Object.entries(env).map(([name, text]) => [name, substituteConfigValue(text, config)]));
}

/** Named in lower case; one without a value is left out. */
export function substituteHeaders(headers: Record<string, string>, config: PluginConfig): Record<string, string> {
  return Object.fromEntries(
    Object.entries(substituteEnv(headers, config)).flatMap(([name, text]) =>
      text ? [[name.toLowerCase(), text]] : [],
    ),
  );
}
