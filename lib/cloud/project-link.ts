/**
 * Which cloud project a folder belongs to. `corvalen.yml` names it by its id; a folder from before that is known by a
 * slug of its name, and gets the id as soon as someone learns it.
 */
import { basename, join, resolve } from 'node:path';
import { parse } from 'yaml';
import { projectSlug } from '../../common/project/cloud-projects.ts';
import { filledText } from '../../common/text/filled-text.ts';
import { isRecord } from '../../common/values/records.ts';
import { type ControlPlaneAccess, type HttpClient, requestControlPlane } from '../account/control-plane.ts';
import { readTextFile, updateFile } from '../files/atomic-file.ts';
import { setConfigValue } from '../layout/config-edit.ts';
import { CORVALEN_CONFIG_FILENAME } from '../layout/corvalen-config.ts';

export interface CloudProjectLink {
  /** What requests address. */
  key: string;
  /** Null while nobody knows it. */
  uuid: string | null;
  /** As the control plane lists it; null where it wasn't asked, or knows no such project. */
  slug: string | null;
}

/** So that a folder which isn't in the cloud doesn't ask for the team's projects again at every turn. */
const MISS_TTL_MS = 5 * 60_000;
const misses = new Map<string, { link: CloudProjectLink; storedAt: number }>();

/** Never fails: without an answer the folder's slug is the key. */
export async function resolveCloudProject(
  projectRoot: string,
  access: ControlPlaneAccess,
  http: HttpClient = globalThis,
  now = Date.now,
): Promise<CloudProjectLink> {
  const linked = await readCloudProjectLink(projectRoot);
  if (linked) return { key: linked, uuid: linked, slug: null };

  const cacheKey = `${access.controlPlaneUrl}\0${projectRoot}`;
  const miss = misses.get(cacheKey);
  if (miss && now() - miss.storedAt < MISS_TTL_MS) return miss.link;

  const ownSlug = projectSlug(basename(resolve(projectRoot)));
  const listed = await findListedProject(ownSlug, access, http);
  const uuid = projectUuid(listed?.uuid);
  if (uuid) {
    await declareCloudProjectLink(projectRoot, uuid);
    return { key: uuid, uuid, slug: ownSlug };
  }
  const link = { key: ownSlug, uuid: null, slug: listed ? ownSlug : null };
  misses.set(cacheKey, { link, storedAt: now() });
  return link;
}

export async function resolveCloudProjectKey(projectRoot: string, access: ControlPlaneAccess): Promise<string> {
  return (await resolveCloudProject(projectRoot, access)).key;
}

/** Writes the link if it can. A folder that can't be written to goes on being looked up. */
export async function declareCloudProjectLink(projectRoot: string, uuid: string): Promise<void> {
  if (!projectUuid(uuid)) return;
  const write = updateFile(join(projectRoot, CORVALEN_CONFIG_FILENAME), (text) => {
    const edited = applyCloudProjectLink(text ?? '', uuid);
    return edited === text ? null : edited;
  });
  await write.catch((error) => console.warn(`[cloud project] not linked: ${error.message}`));
  forgetCloudProjectLookup(projectRoot);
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

/** Without a folder, of all. */
export function forgetCloudProjectLookup(projectRoot?: string): void {
  for (const key of misses.keys()) {
    if (projectRoot === undefined || key.endsWith(`\0${projectRoot}`)) misses.delete(key);
  }
}

async function readCloudProjectLink(projectRoot: string): Promise<string | null> {
  const text = await readTextFile(join(projectRoot, CORVALEN_CONFIG_FILENAME)).catch(() => null);
  return text === null ? null : readCloudProjectFrom(text);
}

async function findListedProject(
  slug: string,
  access: ControlPlaneAccess,
  http: HttpClient,
): Promise<Record<string, unknown> | undefined> {
  const reply = await requestControlPlane(access, '/api/projects', {}, http).catch(() => null);
  const projects = reply?.ok ? reply.fields.projects : null;
  return Array.isArray(projects) ? projects.filter(isRecord).find((project) => project.slug === slug) : undefined;
}

/** In lower case; null for anything else. */
function projectUuid(value: unknown): string | null {
  const text = filledText(value)?.trim().toLowerCase() ?? '';
  return /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/.test(text) ? text : null;
}
