const notAllowed = (path: string) =>
  `Corvalen may not use ${path}. Change the permissions of it or of its folder, and try again.`;

const folderInstead = (path: string) => `A folder lies where ${path} belongs. Rename or remove it, and try again.`;

/** What the system refuses, by its own code, with what the user can do about it. */
const REFUSALS: Record<string, (path: string) => string> = {
  EACCES: notAllowed,
  EPERM: notAllowed,
  EBUSY: (path) =>
    `${path} is open in another program, or Corvalen may not change it. Close it there, or change its permissions, and try again.`,
  EROFS: (path) =>
    `${path} can't be changed: its disk only allows reading. Move the folder, or make the disk writable.`,
  ENOSPC: (path) => `There is no room left on the disk for ${path}. Free some and try again.`,
  EDQUOT: (path) => `Your share of the disk is used up, so ${path} can't be written. Free some room and try again.`,
  ENOTDIR: (path) => `A file lies where the folder of ${path} belongs. Rename or remove it, and try again.`,
  EISDIR: folderInstead,
  ENOTEMPTY: folderInstead,
  ELOOP: (path) => `${path} is a link that leads nowhere. Remove it, and try again.`,
  EMFILE: () => 'Too many files are open at once. Close other programs and try again.',
};

/** What a caught value says. Anything can be thrown. */
export function failureText(reason: unknown): string {
  if (!(reason instanceof Error)) return String(reason);
  const { code = '', syscall, path = 'this' } = reason as Error & { code?: string; syscall?: string; path?: string };
  if (!syscall) return reason.message;
  // When a folder is made with those above it, the system tells no more than that one of them is missing.
  const refusal = REFUSALS[syscall === 'mkdir' && code === 'ENOENT' ? 'EROFS' : code];
  return refusal?.(path) ?? reason.message;
}
