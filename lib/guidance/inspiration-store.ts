import { readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { ModelImage } from '../../common/agent/model-images.ts';
import type { PendingInspiration } from '../../common/project/project-scaffold.ts';
import { filledText } from '../../common/text/filled-text.ts';
import { parsedJson } from '../../common/text/json-text.ts';
import { isRecord } from '../../common/values/records.ts';
import { readSmallTextFile, writeFileAtomic } from '../files/atomic-file.ts';

/** The design brief, in the project's root. */
export const DESIGN_MD_FILENAME = 'DESIGN.md';
const DESIGN_MD_MAX_BYTES = 512 * 1024;
const MAX_IMAGES = 8;
const IMAGE_TYPES = ['image/png', 'image/jpeg', 'image/gif', 'image/webp'];

export async function writeDesignMd(projectRoot: string, text: string): Promise<void> {
  if (Buffer.byteLength(text) > DESIGN_MD_MAX_BYTES) throw new Error('DESIGN.md is too large.');
  await writeFileAtomic(join(projectRoot, DESIGN_MD_FILENAME), text);
}

/** Null also for one that is too large to be a brief. */
export function readDesignMd(projectRoot: string): Promise<string | null> {
  return readSmallTextFile(join(projectRoot, DESIGN_MD_FILENAME), DESIGN_MD_MAX_BYTES);
}

/** Null for what asks for no run of the agent. */
export function normalizePendingInspiration(value: unknown): PendingInspiration | null {
  const prompt = isRecord(value) && filledText(value.prompt);
  if (!prompt) return null;
  const images = Array.isArray(value.images) ? value.images.filter(isImage) : [];
  return { prompt, images: images.slice(0, MAX_IMAGES).map(({ media_type, data }) => ({ media_type, data })) };
}

/** Hands the agent's first run over to the studio, which opens the project in a new page. */
export async function writePendingInspiration(projectRoot: string, inspiration: PendingInspiration): Promise<void> {
  await writeFileAtomic(pendingInspirationPath(projectRoot), JSON.stringify(inspiration));
}

/** The file goes before anybody looks at what it holds: the first run happens once at most. */
export async function takePendingInspiration(projectRoot: string): Promise<PendingInspiration | null> {
  const path = pendingInspirationPath(projectRoot);
  const text = await readFile(path, 'utf8').catch(() => null);
  if (text === null) return null;
  await rm(path, { force: true }).catch(() => {});
  return normalizePendingInspiration(parsedJson(text));
}

function pendingInspirationPath(projectRoot: string): string {
  return join(projectRoot, '.corvalen', 'pending-inspiration.json');
}

function isImage(value: unknown): value is ModelImage {
  return isRecord(value) && IMAGE_TYPES.includes(value.media_type as string) && typeof value.data === 'string';
}
