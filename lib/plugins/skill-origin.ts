import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { readTextFile } from '../files/atomic-file.ts';
import { blobSha } from '../files/content.ts';
import { rm } from '../files/held-files.ts';
import { filesIn } from './plugin-origin.ts';

/** Lies in the folder of a skill that came in an archive, and names what the archive held. */
const NOTE = '.installed';

/** An archive's own note would speak for itself. */
export async function noteContents(folder: string): Promise<void> {
  await rm(join(folder, NOTE), { recursive: true, force: true });
  await writeFile(join(folder, NOTE), await contentsOf(folder));
}

/** Whether the folder holds what an archive brought, and nothing of the user's. */
export async function isAsInstalled(folder: string): Promise<boolean> {
  const noted = await readTextFile(join(folder, NOTE)).catch(() => null);
  return noted !== null && noted === (await contentsOf(folder));
}

/** One name for all of it. Hidden files are the system's. */
export async function contentsOf(folder: string): Promise<string> {
  const files = (await filesIn(folder)).filter((file) => !/(^|\/)\./.test(file)).sort();
  const contents = files.map(async (file) => [file, blobSha(await readFile(join(folder, file)).catch(() => 'a link'))]);
  return blobSha(JSON.stringify(await Promise.all(contents)));
}
