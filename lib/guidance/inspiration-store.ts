import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { ModelImage } from '../../common/agent/model-images.ts';
import type { PendingInspiration } from '../../common/project/project-scaffold.ts';
import { filledText } from '../../common/text/filled-text.ts';
import { parsedJson } from '../../common/text/json-text.ts';
import { isRecord } from '../../common/values/records.ts';
import { readSmallTextFile, writeFileAtomic } from '../files/atomic-file.ts';
import { rm } from '../files/held-files.ts';
import { requireReadable } from '../permissions/file-access.ts';

/** The design brief, in the project's root. */
const DESIGN_MD_FILENAME = 'DESIGN.md';
const DESIGN_MD_MAX_BYTES = 512 * 1024;
const MAX_IMAGES = 8;
const IMAGE_TYPES = ['image/png', 'image/jpeg', 'image/gif', 'image/webp'];

export async function writeDesignMd(projectRoot: string, text: string): Promise<void> {
  if (Buffer.byteLength(text) > DESIGN_MD_MAX_BYTES) throw new Error('DESIGN.md is too large.');
  await writeFileAtomic(join(projectRoot, DESIGN_MD_FILENAME), text);
}

/** Null also for one that is too large to be a brief. */
export async function readDesignMd(projectRoot: string): Promise<string | null> {
  const path = join(projectRoot, DESIGN_MD_FILENAME);
  // The agent gets it unasked, and a cloned one may be a link to a private file.
  const isOwn = await requireReadable(projectRoot, path, DESIGN_MD_FILENAME).then(
    () => true,
    () => false,
  );
  return isOwn ? readSmallTextFile(path, DESIGN_MD_MAX_BYTES) : null;
}

/** Null for what asks for no run of the agent. */
export function normalizePendingInspiration(value: unknown): PendingInspiration | null {
  const prompt = isRecord(value) && filledText(value.prompt);
  if (!prompt) return null;
  const images = Array.isArray(value.images) ? value.images.filter(isImage) : [];
  return {
    prompt,
    images: images.slice(0, MAX_IMAGES).map(({ media_type, data }) => ({ media_type, data })),
    ...(value.hasBegun === true && { hasBegun: true }),
  };
}

/** Hands the agent's first run over to the studio, which opens the project in a new page. */
export async function writePendingInspiration(projectRoot: string, inspiration: PendingInspiration): Promise<void> {
  await writeFileAtomic(pendingInspirationPath(projectRoot), JSON.stringify(inspiration));
}

/** The file stays until the run has succeeded, and says from here on that it has begun. A damaged one goes. */
export async function takePendingInspiration(projectRoot: string): Promise<PendingInspiration | null> {
  const text = await readFile(pendingInspirationPath(projectRoot), 'utf8').catch(() => null);
  if (text === null) return null;
  const inspiration = normalizePendingInspiration(parsedJson(text));
  if (!inspiration) {
    await dropPendingInspiration(projectRoot);
    return null;
  }
  await writePendingInspiration(projectRoot, { ...inspiration, hasBegun: true }).catch(() => {});
  return inspiration;
}

/** The run has succeeded, or the designer doesn't want it any more. */
export async function dropPendingInspiration(projectRoot: string): Promise<void> {
  await rm(pendingInspirationPath(projectRoot), { force: true }).catch(() => {});
}

function pendingInspirationPath(projectRoot: string): string {
  return join(projectRoot, '.corvalen', 'pending-inspiration.json');
}

function isImage(value: unknown): value is ModelImage {
  return isRecord(value) && IMAGE_TYPES.includes(value.media_type as string) && typeof value.data === 'string';
}
