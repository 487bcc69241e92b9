import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { BUILTIN_PLATFORM_IDS, DEFAULT_PLATFORM_ID } from '../../common/platforms/platform-ids.ts';
import { isRecord } from '../../common/values/records.ts';
import { readJson, updateJson, writeJson } from '../files/json-file.ts';
import { CORVALEN_CONFIG_FILENAME } from './corvalen-config.ts';
import { platformsFolder } from './project-paths.ts';
import { resolveTokenLayout } from './token-layout.ts';

/** `platforms/platforms.json`. Other keys that it holds are kept. */
export interface PlatformsManifest {
  /** The platform that reads and writes of components mean. */
  active: string;
  /** The platforms that the project offers. */
  platforms: string[];
}

const USUAL: PlatformsManifest = { active: DEFAULT_PLATFORM_ID, platforms: [...BUILTIN_PLATFORM_IDS] };

/**
 * Creates a missing file, but nothing in a folder that someone only looks into. One that is broken fails the read and
 * stays as it is.
 */
export async function readPlatformsManifest(projectRoot: string): Promise<PlatformsManifest> {
  const path = platformsManifestPath(projectRoot);
  const stored = await readJson(path);
  if (stored !== undefined) return requireManifest(path, stored);
  if (!isProject(projectRoot)) return USUAL;
  return updatePlatformsManifest(projectRoot, (manifest) => manifest);
}

export function platformsManifestPath(projectRoot: string): string {
  return join(platformsFolder(projectRoot), 'platforms.json');
}

function isProject(folder: string): boolean {
  const parts = [CORVALEN_CONFIG_FILENAME, 'platforms', 'specs'].map((name) => join(folder, name));
  return [...parts, resolveTokenLayout(folder).baseDir].some((path) => existsSync(path));
}

export function writePlatformsManifest(projectRoot: string, manifest: PlatformsManifest): Promise<void> {
  return writeJson(platformsManifestPath(projectRoot), manifest);
}

/** For a change that depends on what is stored. */
export function updatePlatformsManifest(
  projectRoot: string,
  change: (manifest: PlatformsManifest) => PlatformsManifest,
): Promise<PlatformsManifest> {
  const path = platformsManifestPath(projectRoot);
  return updateJson(path, (stored) => change(stored === undefined ? USUAL : requireManifest(path, stored)));
}

function requireManifest(path: string, stored: unknown): PlatformsManifest {
  if (isRecord(stored) && typeof stored.active === 'string' && isListOfTexts(stored.platforms)) {
    return { ...stored, active: stored.active || DEFAULT_PLATFORM_ID, platforms: stored.platforms };
  }
  throw new Error(
    `${path} is missing an "active" platform id or a "platforms" list. Fix or delete it to let Corvalen recreate it.`,
  );
}

function isListOfTexts(value: unknown): value is string[] {
  return Array.isArray(value) && value.every((entry) => typeof entry === 'string');
}
