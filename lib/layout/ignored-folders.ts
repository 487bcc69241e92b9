import { join } from 'node:path';
import { readTextFile, updateFile } from '../files/atomic-file.ts';
import { portableRelative } from '../files/portable-path.ts';
import { resolveTokenLayout } from './token-layout.ts';

const NEVER_COMMITTED = ['node_modules/', 'dist/', 'storybook-static/', '.env*'];

/** Keeps what belongs to this machine only out of version control. */
export async function ensureCorvalenIgnored(projectRoot: string): Promise<void> {
  const path = join(projectRoot, '.gitignore');
  const isReadable = await readTextFile(path).then(
    () => true,
    () => false,
  );
  if (!isReadable) return;
  const staging = portableRelative(projectRoot, resolveTokenLayout(projectRoot).stagingDir);
  const isOwnFolder = !staging.startsWith('..') && !staging.startsWith('.corvalen/');
  await updateFile(path, (text) => {
    const present = (text ?? '').split('\n').map((line) => line.trim().replace(/\/$/, ''));
    const missing = ['.corvalen', ...(isOwnFolder ? [staging] : [])].filter((folder) => !present.includes(folder));
    return withLines(
      text,
      missing.map((folder) => `${folder}/`),
    );
  });
}

/** For a project that is made here, or becomes a repository here: others decide that for themselves. */
export async function ignoreOutputAndSecrets(folder: string): Promise<void> {
  await updateFile(join(folder, '.gitignore'), (text) => {
    const present = (text ?? '').split('\n').map((line) => line.trim());
    return withLines(
      text,
      NEVER_COMMITTED.filter((line) => !present.includes(line)),
    );
  });
}

/** The text of an ignore file with these lines at its end; null when there are none to add. */
export function withLines(text: string | null, missing: string[]): string | null {
  if (missing.length === 0) return null;
  const gap = !text || text.endsWith('\n') ? '' : '\n';
  return `${text ?? ''}${gap}${missing.join('\n')}\n`;
}
