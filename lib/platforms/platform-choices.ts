import { join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import { parse } from 'yaml';
import { isValidPlatformId } from '../../common/platforms/platform-ids.ts';
import type { PlatformSummary } from '../../common/platforms/platforms.ts';
import { fieldsOf } from '../../common/values/records.ts';
import { updateFile } from '../files/atomic-file.ts';
import { setConfigValue } from '../layout/config-edit.ts';
import { CORVALEN_CONFIG_FILENAME, readCorvalenConfig, requireReadableConfig } from '../layout/corvalen-config.ts';

/** The platforms that `corvalen.yml` turns on, or null when it doesn't say. */
export function readEnabledPlatforms(projectRoot: string): string[] | null {
  return enabledIn(readCorvalenConfig(projectRoot).config);
}

/** The platform that owns the project's component history from before it had several, or null. */
export function readDeclaredDefaultPlatform(projectRoot: string): string | null {
  return defaultIn(readCorvalenConfig(projectRoot).config);
}

/** The ids that are turned on, in the order in which platforms are offered; the active one always is. */
export function resolveEnabledPlatforms(
  declared: readonly string[] | null,
  active: string,
  summaries: readonly PlatformSummary[],
): string[] {
  const enabled = summaries
    .filter(
      ({ id, initialized, awaitingSetup }) =>
        id === active || (declared ? declared.includes(id) : initialized || awaitingSetup),
    )
    .map(({ id }) => id);
  return enabled.includes(active) ? enabled : [active, ...enabled];
}

export async function declareEnabledPlatforms(projectRoot: string, ids: readonly string[]): Promise<void> {
  const invalid = ids.find((id) => !isValidPlatformId(id));
  if (invalid !== undefined) throw new Error(`Invalid platform id "${invalid}"`);
  if (ids.length === 0) throw new Error('A design system needs at least one platform.');
  await declare(projectRoot, 'enabled', enabledIn, [...ids]);
}

/** Helps cloud sync to find old history; a project that can't be written goes on without. */
export async function declareDefaultPlatform(projectRoot: string, platformId: string): Promise<void> {
  await declare(projectRoot, 'default', defaultIn, platformId).catch(() => {});
}

/** Leaves a file alone that says so already, in whatever way. */
async function declare<Value extends string | string[]>(
  projectRoot: string,
  key: string,
  read: (config: unknown) => Value | null,
  value: Value,
): Promise<void> {
  await updateFile(join(projectRoot, CORVALEN_CONFIG_FILENAME), (current) => {
    requireReadableConfig(projectRoot);
    const text = current ?? '';
    const isDeclared = isDeepStrictEqual(read(parse(text, { logLevel: 'error' })), value);
    return isDeclared ? null : setConfigValue(text, 'platforms', key, value);
  });
}

function enabledIn(config: unknown): string[] | null {
  const listed = platformsBlock(config).enabled;
  if (!Array.isArray(listed)) return null;
  const ids = listed
    .filter((id) => typeof id === 'string')
    .map((id) => id.trim())
    .filter(isValidPlatformId);
  return ids.length > 0 ? [...new Set(ids)] : null;
}

function defaultIn(config: unknown): string | null {
  const id = platformsBlock(config).default;
  return typeof id === 'string' ? id.trim() || null : null;
}

function platformsBlock(config: unknown): Record<string, unknown> {
  return fieldsOf(fieldsOf(config).platforms);
}
