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
  await ignoreIn(path, ['.corvalen/', ...(isOwnFolder ? [`${staging}/`] : [])]);
}

/** For a project that is made here, or becomes a repository here: others decide that for themselves. */
export async function ignoreOutputAndSecrets(folder: string): Promise<void> {
  await ignoreIn(join(folder, '.gitignore'), NEVER_COMMITTED);
}

/** Adds the lines that an ignore file lacks at its end. */
export async function ignoreIn(path: string, lines: readonly string[]): Promise<void> {
  const plain = (line: string) => line.trim().replace(/\/$/, '');
  await updateFile(path, (text) => {
    const present = (text ?? '').split('\n').map(plain);
    const missing = lines.filter((line) => !present.includes(plain(line)));
    if (missing.length === 0) return null;
    const gap = !text || text.endsWith('\n') ? '' : '\n';
    return `${text ?? ''}${gap}${missing.join('\n')}\n`;
  });
}
