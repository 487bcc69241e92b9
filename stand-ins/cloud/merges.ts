import { TEXT_KINDS, type TextKind } from '../../common/sync/branches.ts';
import {
  addVersion,
  type CloudBranch,
  type CloudProject,
  isMadeFrom,
  type StoredTokenOp,
  type UnitVersion,
  unitOf,
} from './cloud-project.ts';

export interface UnitDifference {
  name: string;
  platform: string;
  from: UnitVersion;
  /** Null for a unit that only the one branch has. */
  to: UnitVersion | null;
  /** `to` has changes that `from` was not made from. */
  isConflict: boolean;
}

/** What one branch has and the other hasn't. */
export interface Difference {
  units: UnitDifference[];
  tokenOps: StoredTokenOp[];
  texts: TextKind[];
}

export function differenceOf(from: CloudBranch, to: CloudBranch): Difference {
  const units = [...from.units].flatMap(([platform, own]) =>
    [...own].flatMap(([name, { head }]): UnitDifference[] => {
      const other = unitOf(to, platform, name)?.head ?? null;
      if (!head || (other && isMadeFrom(other, head))) return [];
      return [{ name, platform, from: head, to: other, isConflict: other !== null && !isMadeFrom(head, other) }];
    }),
  );
  const known = new Set(to.tokenOps.map(identityOf));
  const tokenOps = from.tokenOps.filter((stored) => !known.has(identityOf(stored)));
  // Where both have changed a text, each keeps its own.
  const texts = TEXT_KINDS.filter(
    (kind) => from[kind].yaml !== to[kind].yaml && !isAsBefore(from, to, kind) && isAsBefore(to, from, kind),
  );
  return { units, tokenOps, texts };
}

/** Brings the other branch all but the conflicts, as changes of its own. */
export function bring(
  project: CloudProject,
  from: CloudBranch,
  to: CloudBranch,
  { units, tokenOps, texts }: Difference,
  summary: string,
): void {
  for (const { name, platform, from: version, isConflict } of units) {
    if (isConflict) continue;
    const { manifest, specSha, author, createdAt } = version;
    addVersion(to, platform, name, { manifest, specSha, author, createdAt, summary, mergedFrom: version });
  }
  to.tokenOps.push(...tokenOps.map(({ op }) => ({ number: ++project.tokenOpCount, op })));
  for (const kind of texts) to[kind] = { ...from[kind], version: to[kind].version + 1 };
  noteStep(from, to);
}

/** The texts that a branch had when it and its base were last brought in step. */
const steps = new WeakMap<CloudBranch, Map<CloudBranch, Pick<CloudBranch, TextKind>>>();

export function noteStep(one: CloudBranch, other: CloudBranch): void {
  for (const [branch, toOther] of [
    [one, other],
    [other, one],
  ] as const) {
    const { config, guidance } = branch;
    steps.set(branch, new Map([...(steps.get(branch) ?? []), [toOther, { config, guidance }]]));
  }
}

function isAsBefore(branch: CloudBranch, other: CloudBranch, kind: TextKind): boolean {
  return steps.get(branch)?.get(other)?.[kind] === branch[kind];
}

const identityOf = ({ op: { brand, layer, path, hlc } }: StoredTokenOp) => JSON.stringify([brand, layer, path, hlc]);
