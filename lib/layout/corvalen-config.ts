import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { parse } from 'yaml';
import { filledText } from '../../common/text/filled-text.ts';
import { yamlMistake } from '../../common/text/yaml-mistake.ts';
import { isRecord } from '../../common/values/records.ts';

export const CORVALEN_CONFIG_FILENAME = 'corvalen.yml';

/** There once anything was synced. */
const SYNC_STATE = '.corvalen/sync.json';

export interface CorvalenConfig {
  /** The file's top-level blocks; empty when there is no readable file. */
  config: Record<string, unknown>;
  /** The file that was read, or null. */
  path: string | null;
  /** Why a file that exists could not be read, as one sentence that names it; null when it is missing or fine. */
  fault: string | null;
}

/** Never fails: for display, a broken file declares nothing. Whoever writes calls `requireReadableConfig` first. */
export function readCorvalenConfig(projectRoot: string): CorvalenConfig {
  const path = join(projectRoot, CORVALEN_CONFIG_FILENAME);
  const broken = (reason: string) => ({
    config: {},
    path: null,
    fault: `${path} cannot be read: ${reason} Fix it first; until then this project's own settings are unknown.`,
  });
  let text: string;
  try {
    text = readFileSync(path, 'utf8');
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException;
    return code === 'ENOENT' || code === 'ENOTDIR' ? { config: {}, path: null, fault: null } : broken(`${message}.`);
  }
  try {
    const parsed: unknown = parse(text, { logLevel: 'error' });
    if (parsed === null) return { config: {}, path: null, fault: null };
    return isRecord(parsed) ? { config: parsed, path, fault: null } : broken('its top level is no mapping.');
  } catch (error) {
    return broken(`it has ${yamlMistake(text, error)}`);
  }
}

/** Whether teammates have the project too. */
export function isInCloud(projectRoot: string, { cloud } = readCorvalenConfig(projectRoot).config): boolean {
  return (isRecord(cloud) && filledText(cloud.project) !== null) || existsSync(join(projectRoot, SYNC_STATE));
}

export class UnreadableConfigError extends Error {
  override readonly name = 'UnreadableConfigError';
}

/**
 * Refuses to go on while `corvalen.yml` exists but does not parse. The layout is then the built-in one, and a write
 * would create, replace or remove files that have nothing to do with the project's tokens.
 */
export function requireReadableConfig(projectRoot: string): void {
  const { fault } = readCorvalenConfig(projectRoot);
  if (fault) throw new UnreadableConfigError(fault);
}
