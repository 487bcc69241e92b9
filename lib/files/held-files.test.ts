import { mkdtemp, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { onceFree } from './held-files.ts';

/** A rename beside a reader that lets go of the file after so many attempts. */
async function heldFor(attempts: number, platform: NodeJS.Platform, code = 'EPERM') {
  const folder = await mkdtemp(join(tmpdir(), 'corvalen-held-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  await writeFile(join(folder, 'new'), 'new text');
  let left = attempts;
  const work = async () => {
    if (left-- > 0) throw Object.assign(new Error(code), { code });
    await rename(join(folder, 'new'), join(folder, 'file'));
  };
  await onceFree(work, platform);
  return readFile(join(folder, 'file'), 'utf8');
}

test('on Windows a file is replaced once nobody reads it any more', async () => {
  for (const code of ['EPERM', 'EACCES', 'EBUSY']) expect(await heldFor(2, 'win32', code)).toBe('new text');
  await expect(heldFor(1000, 'win32')).rejects.toMatchObject({ code: 'EBUSY' });
  await expect(heldFor(1, 'win32', 'ENOSPC')).rejects.toMatchObject({ code: 'ENOSPC' });
  // Where a reader is in nobody's way, a refusal stays one.
  await expect(heldFor(1, 'linux')).rejects.toMatchObject({ code: 'EPERM' });
});
