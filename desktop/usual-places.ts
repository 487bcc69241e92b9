import { execFile } from 'node:child_process';
import { mkdtemp, readFile, rm, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { promisify } from 'node:util';

export interface UsualPlace {
  label: string;
  path: string;
}

/** Where Windows notes the places of a user's folders, by the names it has for them. */
const SHELL_FOLDERS = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\User Shell Folders';
const NOTED_AS = { Desktop: 'Desktop', Documents: 'Personal', Downloads: '{374DE290-123F-4565-9164-39C4925E467B}' };
const PATIENCE_MS = 500;

/** A network drive that is away doesn't answer for minutes, and its question keeps a thread for as long: one is enough. */
const questions = new Map<string, Promise<boolean>>();

/** The folders in which people keep their work, and the drives of Windows, which lie in no common folder. */
export async function usualPlaces(home: string): Promise<UsualPlace[]> {
  const isWindows = process.platform === 'win32';
  const moved = isWindows ? await exportedFolders().catch(() => '') : '';
  const folders = Object.entries(NOTED_AS).map(([label, name]) => ({
    label,
    path: notedFolder(moved, name) ?? join(home, label),
  }));
  const drives = isWindows ? Array.from({ length: 26 }, (_, index) => `${String.fromCharCode(65 + index)}:`) : [];
  const places = [
    { label: 'Home', path: home },
    ...folders,
    ...drives.map((drive) => ({ label: drive, path: `${drive}\\` })),
  ];
  const answers = await Promise.all(places.map(({ path }) => isThere(path)));
  return places.filter((_, index) => answers[index]);
}

/** OneDrive moves these folders into its own. The path as it stands in what the registry exports. */
export function notedFolder(exported: string, name: string, env = process.env): string | null {
  const line = exported
    .replace(/\\\r?\n\s*/g, '')
    .split(/\r?\n/)
    .find((entry) => entry.startsWith(`"${name}"=hex(2):`));
  if (!line) return null;
  const bytes = Buffer.from(line.slice(line.indexOf(':') + 1).replaceAll(',', ''), 'hex');
  const path = bytes.toString('utf16le').replace(/\0.*$/s, '');
  return path.replace(/%([^%]+)%/g, (whole, variable) => env[variable] ?? whole);
}

/** To a file, since what the program prints loses letters that the console's old alphabet doesn't have. */
async function exportedFolders(): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), 'corvalen-places-'));
  try {
    const file = join(folder, 'folders.reg');
    await promisify(execFile)('reg', ['export', SHELL_FOLDERS, file, '/y'], { windowsHide: true, timeout: 3000 });
    return await readFile(file, 'utf16le');
  } finally {
    await rm(folder, { recursive: true, force: true }).catch(() => {});
  }
}

/** Whatever hasn't answered in time may still be there. */
function isThere(path: string): Promise<boolean> {
  const question =
    questions.get(path) ??
    stat(path)
      .then(
        () => true,
        () => false,
      )
      .finally(() => questions.delete(path));
  questions.set(path, question);
  return Promise.race([question, wait(PATIENCE_MS, true, { ref: false })]);
}
