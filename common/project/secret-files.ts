/**
 * Files that hold passwords and keys, wherever they lie in a project. They never leave this machine and nobody but the
 * designer writes them. Each entry is a line as `.gitignore` has it.
 */
export const SECRET_FILES = ['.env', '.env.*', '.npmrc', '.dev.vars'];

/** Whether a path, relative or absolute, with either separator, names such a file. */
export function isSecretFile(path: string): boolean {
  // Disks of macOS and Windows find `.env` under `.ENV` too.
  const name = path.split(/[\\/]/).at(-1)?.toLowerCase() ?? '';
  return SECRET_FILES.some((entry) => (entry.endsWith('*') ? name.startsWith(entry.slice(0, -1)) : name === entry));
}
