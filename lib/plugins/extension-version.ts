import { coerce, gt } from 'semver';

/** Authors may call their versions anything; of those that can't be compared, the offered one counts as newer. */
export function isNewer(offered: string | null | undefined, installed: string | undefined): boolean {
  if (!offered || !installed || offered === installed) return false;
  const [there, here] = [offered, installed].map((version) => coerce(version, { includePrerelease: true }));
  return !there || !here || gt(there, here);
}
