import { createHash, randomUUID } from 'node:crypto';
import type { SnapshotManifest } from '../../common/sync/snapshots.ts';

/** What the cloud holds of one project. Tests read it, and may change it as a teammate would. */
export interface CloudProject {
  /** Another one when the project is created anew under the same key. */
  id: number;
  /** Null as on servers that give none. */
  uuid: string | null;
  slug: string;
  name: string;
  /** The slug of the team that it belongs to. */
  team: string;
  /** When its files were last published as a whole. */
  publishedAt: string | null;
  snapshot: SnapshotManifest | null;
  /** The platform that the history from before platforms had names belongs to; null until someone says so. */
  defaultPlatform: string | null;
  blobs: Map<string, Buffer>;
  branches: Map<string, CloudBranch>;
  /** How many token operations the branches have got together. */
  tokenOpCount: number;
  /** These and their like: the newest first. */
  releases: CloudRelease[];
  targets: CloudTarget[];
  distributions: CloudDistribution[];
  deployments: CloudDeployment[];
  changeRequests: CloudChangeRequest[];
}

export interface CloudChangeRequest {
  id: number;
  title: string;
  description: string;
  /** Tests approve one by setting it. */
  status: 'open' | 'approved' | 'changes_requested' | 'merged' | 'closed';
  source: string;
  target: string;
  author: string;
  created_at: string;
  merged_at: string | null;
}

export interface CloudBranch {
  name: string;
  /** The branch that it was cut from. */
  base: string | null;
  status: 'open' | 'merged' | 'closed';
  /** Takes changes only through a change request. */
  isProtected: boolean;
  /** Merging into it takes an approval. */
  requiresReview: boolean;
  createdAt: string;
  /** By platform, and there by name. Before platforms have names all lie under the empty one. */
  units: Map<string, Map<string, CloudUnit>>;
  /** In the order in which they came, those of the branch that it was cut from first. */
  tokenOps: StoredTokenOp[];
  config: CloudText;
  guidance: CloudText;
}

export interface StoredTokenOp {
  /** Counts all operations of the project, whichever their branch is. */
  number: number;
  op: SentTokenOp;
}

/** As it travels. */
export interface SentTokenOp {
  brand: string;
  layer: string;
  path: string;
  op: 'set' | 'del';
  value: Record<string, unknown> | null;
  hlc: string;
}

/** A document that is kept whole. */
export interface CloudText {
  yaml: string | null;
  version: number;
  /** What came with the text: the layout of its tokens, or its summary. */
  about: unknown;
}

export interface CloudUnit {
  /** Null once its platform was retired. */
  head: UnitVersion | null;
  /** The oldest first. */
  versions: UnitVersion[];
}

export interface UnitVersion {
  version: number;
  /** What it was made from: the head before it, and a version of another branch that was merged into it. */
  parents: UnitVersion[];
  manifest: Record<string, string>;
  specSha: string | null;
  summary: string | null;
  bump: string;
  author: string;
  createdAt: string;
}

/** All that a project's main branch held when the release was cut. */
export interface CloudRelease {
  version: string;
  name: string | null;
  branch: string;
  changelog: string | null;
  author: string;
  createdAt: string;
  units: Map<string, Map<string, UnitVersion>>;
  tokens: Record<string, Record<string, Record<string, unknown>>>;
}

export interface CloudTarget {
  id: number;
  kind: 'npm' | 'artifact_only';
  package_name: string | null;
  registry_url: string | null;
  platform: string;
}

export interface CloudDistribution {
  id: number;
  release: string;
  target: CloudTarget;
  platform: string | null;
  status: 'building' | 'published' | 'failed';
  artifact_blobs: Record<string, string>;
  published_version: string | null;
  published_package: string | null;
  log: string | null;
  created_at: string;
}

/** Nothing is built here: tests say how it goes. */
export interface CloudDeployment {
  id: number;
  release: string;
  status: 'queued' | 'running' | 'succeeded' | 'failed';
  storybook: boolean;
  builds: { target_id: number; log: string | null; failure_reason: string | null }[];
}

let lastId = 0;

export function newProject(given: Partial<CloudProject> & { slug: string }): CloudProject {
  return {
    id: ++lastId,
    uuid: randomUUID(),
    name: given.slug,
    team: 'northwind',
    publishedAt: null,
    snapshot: null,
    defaultPlatform: null,
    blobs: new Map(),
    branches: new Map([['main', newBranch('main')]]),
    tokenOpCount: 0,
    releases: [],
    targets: [],
    distributions: [],
    deployments: [],
    changeRequests: [],
    ...given,
  };
}

export function newBranch(name: string, base: string | null = null): CloudBranch {
  const none: CloudText = { yaml: null, version: 0, about: null };
  const texts = { config: none, guidance: none };
  const createdAt = new Date().toISOString();
  const own = { isProtected: false, requiresReview: false, createdAt };
  return { name, base, status: 'open', ...own, units: new Map(), tokenOps: [], ...texts };
}

/** A new branch with all that its base holds. */
export function cutBranch(project: CloudProject, name: string, base = 'main'): CloudBranch {
  const { units, tokenOps, config, guidance } = branchOf(project, base);
  const heads = [...units].map(([platform, own]) => {
    const cut = [...own].map(([unit, { head }]) => [unit, { head, versions: head ? [head] : [] }] as const);
    return [platform, new Map(cut)] as const;
  });
  const branch = { ...newBranch(name, base), units: new Map(heads), tokenOps: [...tokenOps], config, guidance };
  project.branches.set(name, branch);
  return branch;
}

/** Deletes a project's content and creates the project again under the same key. */
export function recreateProject(project: CloudProject): void {
  const { slug, uuid, name, team } = project;
  Object.assign(project, newProject({ slug, uuid, name, team }));
}

export function storeBlob({ blobs }: CloudProject, content: string | Uint8Array): string {
  const bytes = Buffer.from(content as string);
  const sha = createHash('sha256').update(bytes).digest('hex');
  blobs.set(sha, bytes);
  return sha;
}

export function unitOf(branch: CloudBranch, platform: string, name: string): CloudUnit | undefined {
  return branch.units.get(platform)?.get(name);
}

/** Puts a version on top of a unit's head. */
export function addVersion(
  branch: CloudBranch,
  platform: string,
  name: string,
  {
    mergedFrom,
    ...given
  }: Omit<UnitVersion, 'version' | 'parents' | 'bump'> & { mergedFrom?: UnitVersion | undefined },
): UnitVersion {
  const units = branch.units.get(platform) ?? new Map<string, CloudUnit>();
  const unit = units.get(name) ?? { head: null, versions: [] };
  const { head, versions } = unit;
  const added = {
    ...given,
    version: (versions.at(-1)?.version ?? 0) + 1,
    parents: [head, mergedFrom].filter((parent) => parent != null),
    bump: bumpOf(head?.manifest ?? {}, given.manifest),
  };
  branch.units.set(platform, units.set(name, { head: added, versions: [...versions, added] }));
  return added;
}

/** Whether a version was made from another one, on whatever way. A merge goes through only then. */
export function isMadeFrom(version: UnitVersion, origin: UnitVersion): boolean {
  return version === origin || version.parents.some((parent) => isMadeFrom(parent, origin));
}

function bumpOf(before: Record<string, string>, after: Record<string, string>): string {
  if (Object.keys(before).some((file) => !(file in after))) return 'major';
  return Object.keys(after).some((file) => !(file in before)) ? 'minor' : 'patch';
}

/** Writes a version as a teammate would whose studio isn't part of the test. */
export function writeUnit(
  project: CloudProject,
  name: string,
  files: Record<string, string | Uint8Array>,
  { branch = 'main', platform = project.defaultPlatform ?? '', spec, author = 'Noor Haddad' }: UnitPlace = {},
): UnitVersion {
  const manifest = Object.fromEntries(
    Object.entries(files).map(([file, content]) => [file, storeBlob(project, content)]),
  );
  const specSha = spec === undefined ? null : storeBlob(project, spec);
  const content = { manifest, specSha, summary: null, author, createdAt: new Date().toISOString() };
  return addVersion(branchOf(project, branch), platform, name, content);
}

interface UnitPlace {
  branch?: string;
  platform?: string;
  spec?: string;
  author?: string;
}

/** The texts of a unit's head by file; null where the cloud has none. */
export function readUnit(
  project: CloudProject,
  name: string,
  { branch = 'main', platform = project.defaultPlatform ?? '' }: UnitPlace = {},
): Record<string, string> | null {
  const head = unitOf(branchOf(project, branch), platform, name)?.head;
  if (!head) return null;
  return Object.fromEntries(Object.entries(head.manifest).map(([file, sha]) => [file, String(project.blobs.get(sha))]));
}

export function branchOf(project: CloudProject, name: string): CloudBranch {
  const branch = project.branches.get(name);
  if (!branch) throw new Error(`The cloud has no branch ${name}.`);
  return branch;
}
