import { componentNameKey } from '../../../common/components/component-names.ts';
import type { PlatformComponentListing } from '../../../common/components/components.ts';

/** By platform id. */
export type PlatformListings = Readonly<Record<string, PlatformComponentListing>>;

/** One component, however each platform spells it. */
export interface MatrixRow {
  /** Unique among the rows. */
  key: string;
  label: string;
  /** By platform id, in the order in which the platforms were met. */
  spellings: ReadonlyMap<string, string>;
}

/** Texts in sets that have no member in common. */
export class UnionFind {
  readonly #parents = new Map<string, string>();

  /** Answers the one member that stands for the whole set. A new text makes a set of its own. */
  find(member: string): string {
    const parent = this.#parents.get(member) ?? member;
    const root = parent === member ? member : this.find(parent);
    this.#parents.set(member, root);
    return root;
  }

  join(one: string, other: string): void {
    this.#parents.set(this.find(one), this.find(other));
  }
}

/** Names that share their words are one component, and so are those that were recorded under one id. */
export function groupComponentsAcrossPlatforms(
  listings: PlatformListings,
  platformIds: readonly string[],
): MatrixRow[] {
  const sets = new UnionFind();
  const entries = platformIds.flatMap((platformId) =>
    (listings[platformId]?.components ?? []).map((name) => {
      const nameKey = componentNameKey(name);
      const componentId = matrixComponentId(listings, platformId, name);
      if (componentId) sets.join(`name:${nameKey}`, `id:${componentId}`);
      return { platformId, name, nameKey };
    }),
  );
  const rows = new Map<string, MatrixRow & { spellings: Map<string, string> }>();
  for (const { platformId, name, nameKey } of entries) {
    let key = sets.find(`name:${nameKey}`);
    // A platform can hold several spellings of one component, "Card" beside "card".
    while (rows.get(key)?.spellings.has(platformId)) key += `#${nameKey}`;
    const row = rows.get(key) ?? { key, label: name, spellings: new Map() };
    row.spellings.set(platformId, name);
    rows.set(key, row);
  }
  const byLabel = (row: MatrixRow) => componentNameKey(row.label);
  return [...rows.values()].sort((one, other) => byLabel(one).localeCompare(byLabel(other)));
}

/** Empty for a component that has one name everywhere. */
export function namedPerPlatformNote({ spellings }: MatrixRow, listings: PlatformListings): string {
  if (new Set(spellings.values()).size < 2) return '';
  const names = [...spellings].map(([platformId, name]) => `${listings[platformId]?.name ?? platformId} — ${name}`);
  return `Named per platform: ${names.join(', ')}`;
}

export function matrixComponentId(listings: PlatformListings, platformId: string, name: string): string | undefined {
  return listings[platformId]?.componentStatus[name]?.componentId;
}

/** The platform that a component can be ported from: the first that can be built. */
export function portSource(
  { spellings }: MatrixRow,
  listings: PlatformListings,
  platformIds: readonly string[],
  targetId: string,
): string | undefined {
  return platformIds.find((id) => id !== targetId && listings[id]?.initialized && spellings.has(id));
}

/** The component on the first platform that follows the spec. */
export function upToDate({ spellings }: MatrixRow, listings: PlatformListings, platformIds: readonly string[]) {
  for (const platformId of platformIds) {
    const componentName = spellings.get(platformId);
    if (componentName === undefined) continue;
    const status = listings[platformId]?.componentStatus[componentName]?.status;
    if (status === 'synced' || status === 'deviated') return { platformId, componentName };
  }
  return undefined;
}
