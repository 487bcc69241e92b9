/** How the page calls the cloud's branches, which are copies to a designer, and what lies on them. */
import { type BranchRecord, DEFAULT_BRANCH } from '../../../common/sync/branches.ts';

export { unitLabel } from '../../../common/sync/unit-names.ts';

export function branchTitle(branch: string): string {
  const words = branch.replace(/[-_/]+/g, ' ').trim();
  return words ? words.charAt(0).toUpperCase() + words.slice(1) : branch;
}

/** "main" is everybody's also as long as it takes changes from everybody. */
export const isShared = (branch: Pick<BranchRecord, 'name' | 'protected'>): boolean =>
  branch.protected || branch.name === DEFAULT_BRANCH;

/** For the middle of a sentence. */
export function branchReference(branch: string | null | undefined, all: readonly BranchRecord[] | null): string {
  const isOfAll = !branch || branch === DEFAULT_BRANCH || all?.some(({ name, protected: is }) => name === branch && is);
  return isOfAll ? 'the shared copy' : `“${branchTitle(branch)}”`;
}

export function timeAgo(then: number, now = Date.now()): string {
  const seconds = Math.round((now - then) / 1000);
  if (seconds < 5) return 'just now';
  if (seconds < 60) return `${seconds}s ago`;
  const minutes = Math.round(seconds / 60);
  if (minutes < 60) return `${minutes}m ago`;
  const hours = Math.round(minutes / 60);
  return hours < 48 ? `${hours}h ago` : `${Math.round(hours / 24)}d ago`;
}

/** Empty when nobody can say. */
export function timeAgoFromIso(date: string | null | undefined): string {
  const then = Date.parse(date ?? '');
  return Number.isNaN(then) ? '' : timeAgo(then);
}
