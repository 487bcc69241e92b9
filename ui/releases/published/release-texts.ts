import type { ComponentChange, DistributionTarget, Release, ReleaseDiff } from '../../../common/releases/releases.ts';
import { counted } from '../../../common/text/counted.ts';

/** What happened to the components and to what they share, and how many tokens have changed. */
export function releaseDiffSummary({ components, shared = [], tokens }: ReleaseDiff): string[] {
  const kinds = { added: 'new', changed: 'changed', removed: 'removed' };
  const parts = Object.entries(kinds).flatMap(([kind, word]) => {
    const count = components.filter((component) => component.kind === kind).length;
    return count > 0 ? [`${count} ${word}`] : [];
  });
  return [
    ...(parts.length > 0 ? [`components: ${parts.join(', ')}`] : []),
    ...(shared.length > 0 ? ['shared files changed'] : []),
    ...(tokens.length > 0 ? [`${counted(tokens.length, 'token')} changed`] : []),
  ];
}

export function changeText({ kind, from, to }: ComponentChange): string {
  if (kind === 'added') return to === undefined ? 'new' : `new — v${to}`;
  return kind === 'removed' || to === undefined ? kind : `v${from} → v${to}`;
}

/** Nothing where nobody has counted. */
export const componentCount = ({ components }: Release) => components !== null && counted(components, 'component');

/** Empty when nobody can say. */
export function releaseDate({ createdAt }: Pick<Release, 'createdAt'>): string {
  const date = new Date(createdAt);
  return Number.isNaN(date.getTime()) ? '' : date.toLocaleDateString();
}

export function distributionTargetLabel({ packageName, kind }: DistributionTarget): string {
  return packageName ?? (kind === 'npm' ? 'npm' : 'Artifacts');
}

/** Without the colours that a terminal would show. */
export function stripAnsi(log: string): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: every colour begins with one
  return log.replace(/\u001b\[[\d;]*m/g, '');
}

/** Stands behind a version whose packages could be in another one. */
export const inBrand = (brand: string | null): string => (brand === null ? '' : ` in the brand ${brand}`);
