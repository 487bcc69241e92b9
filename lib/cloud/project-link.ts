/** The id of a folder's cloud project, as its `corvalen.yml` names it. */
import { join } from 'node:path';
import { parse } from 'yaml';
import { filledText } from '../../common/text/filled-text.ts';
import { isRecord } from '../../common/values/records.ts';
import { readTextFile, updateFile } from '../files/atomic-file.ts';
import { setConfigValue } from '../layout/config-edit.ts';
import { CORVALEN_CONFIG_FILENAME } from '../layout/corvalen-config.ts';

/** Writes the link if it can; a key that is no id can't be one. */
export async function declareCloudProjectLink(projectRoot: string, uuid: string): Promise<void> {
  if (!projectUuid(uuid)) return;
  const write = updateFile(join(projectRoot, CORVALEN_CONFIG_FILENAME), (text) => {
    const edited = applyCloudProjectLink(text ?? '', uuid);
    return edited === text ? null : edited;
  });
  await write.catch((error) => console.warn(`[cloud project] not linked: ${error.message}`));
}

/** The text of a `corvalen.yml` with the link set, and every other byte kept. Fails on a text that doesn't parse. */
export function applyCloudProjectLink(rawYaml: string, uuid: string): string {
  return readCloudProjectFrom(rawYaml) === uuid.toLowerCase()
    ? rawYaml
    : setConfigValue(rawYaml, 'cloud', 'project', uuid);
}

/** The link in the text of a `corvalen.yml`; null without one, and for a text that doesn't parse. */
export function readCloudProjectFrom(rawYaml: string): string | null {
  try {
    const config: unknown = parse(rawYaml, { logLevel: 'error' });
    return isRecord(config) && isRecord(config.cloud) ? projectUuid(config.cloud.project) : null;
  } catch {
    return null;
  }
}

/** Null also for a file that can't be read. */
export async function readCloudProjectLink(projectRoot: string): Promise<string | null> {
  const text = await readTextFile(join(projectRoot, CORVALEN_CONFIG_FILENAME)).catch(() => null);
  return text === null ? null : readCloudProjectFrom(text);
}

/** In lower case; null for anything else. */
export function projectUuid(value: unknown): string | null {
  const text = filledText(value)?.trim().toLowerCase() ?? '';
  return /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/.test(text) ? text : null;
}
