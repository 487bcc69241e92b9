/*
 * Keeps the studio's sync state in one JSON file under the project root. Savers read the file
 * again, lay their changes over it and replace it whole, so a state loaded earlier doesn't show
 * what was saved since. What belongs to the main branch lies in a slice of its own within that
 * file.
 */
import { randomUUID } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

export interface Clock {
  millis: number;
  counter: number;
  node: string;
}

export interface TokenOp {
  brand: string;
  layer: string;
  op: { path: string; value: object | null; hlc: Clock };
}

export interface UnitBase {
  baseVersion: number;
  files: Record<string, string>;
  specSha?: string | null;
}

interface Slice {
  cursor: string;
  ops: TokenOp[];
  outbox: TokenOp[];
  renderings: Record<string, Record<string, UnitBase>>;
  platform?: string;
}

interface SyncFile {
  schemaVersion: 3;
  nodeId: string;
  hlc: Clock;
  projectId?: string;
  configVersion?: number;
  guidanceVersion?: number;
  branch: string;
  branches: { [branch: string]: Slice | undefined };
}

const pathOf = (root: string) => join(root, '.corvalen/sync.json');

export function loadState(root: string): SyncFile {
  if (existsSync(pathOf(root))) return JSON.parse(readFileSync(pathOf(root), 'utf8'));
  // Nothing is written here: until a state is saved, each load of a missing file makes up another
  // node id.
  const nodeId = randomUUID();
  return { schemaVersion: 3, nodeId, hlc: { millis: 0, counter: 0, node: nodeId }, branch: 'main', branches: {} };
}

/** Fields that it doesn't know stay. */
export function saveState(root: string, changed: Partial<SyncFile>): void {
  replaceFile(pathOf(root), JSON.stringify({ ...loadState(root), ...changed }));
}

export function sliceOf({ branches }: SyncFile): Slice {
  return branches.main ?? { cursor: '', ops: [], outbox: [], renderings: {} };
}

/** Of its own copy it knows only these fields: others are gone afterwards. */
export function saveSlice(root: string, changed: Partial<Slice>): void {
  const file = loadState(root);
  const { cursor, ops, outbox, renderings, platform } = { ...sliceOf(file), ...changed };
  const main = { cursor, ops, outbox, renderings, ...(platform !== undefined && { platform }) };
  // Slices of other branches are carried over as they are. Only main is built anew.
  saveState(root, { ...file, branches: { ...file.branches, main } });
}

export function replaceFile(path: string, text: string): void {
  mkdirSync(dirname(path), { recursive: true });
  // Written beside the target and then renamed over it, so a reader finds the old text or the new
  // one, never half of it.
  writeFileSync(`${path}.tmp`, text);
  renameSync(`${path}.tmp`, path);
}
