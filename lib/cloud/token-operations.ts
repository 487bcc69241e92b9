/** The operations on single tokens that the cloud keeps of each branch, in the order in which they came. */
import { decodeHlc, encodeHlc } from '../../common/sync/clock.ts';
import { canBeHeld, DELETED_GROUP_TOKEN, type Hlc, type ScopedTokenOp } from '../../common/sync/token-operations.ts';
import { filledText } from '../../common/text/filled-text.ts';
import { isGroupToken, isTokenLeaf } from '../../common/tokens/token-tree.ts';
import { isRecord, isSameValue } from '../../common/values/records.ts';
import { listIn } from './answers.ts';
import { askProject, branchPath, projectIdOf, type TransportConfig } from './project-requests.ts';

export interface PulledTokenOps {
  ops: ScopedTokenOp[];
  /** Deletions of groups' own tokens, by text studios. */
  unmeant: ScopedTokenOp[];
  /** Where the next pull begins; empty when the cloud named none. */
  cursor: string;
  /** The project that answered; older servers name none. */
  projectId: string | undefined;
  /** What can't be meant as an operation, in words for the log. */
  unreadable: string[];
}

/** Answers how many were news to the cloud, which stores an operation once, however often it is sent. */
export async function pushTokenOps(config: TransportConfig, ops: readonly ScopedTokenOp[]): Promise<number> {
  if (ops.length === 0) return 0;
  const body = { ops: ops.map(toWire) };
  const { stored } = await askProject(config, opsPath(config), { body, failure: 'Pushing token ops failed' });
  return Number(stored ?? 0);
}

/** Everything that has come since the cursor; from the start for an empty one. */
export async function pullTokenOps(config: TransportConfig, since: string): Promise<PulledTokenOps> {
  const failure = 'Pulling token ops failed';
  const pulled: PulledTokenOps = { ops: [], unmeant: [], cursor: since, projectId: undefined, unreadable: [] };
  for (let hasMore = true; hasMore; ) {
    const path = `${opsPath(config)}?since=${encodeURIComponent(pulled.cursor)}`;
    const fields = await askProject(config, path, { failure, hidesReason: true });
    for (const sent of listIn(fields.ops, failure)) {
      const op = fromWire(sent);
      if (op) (isMeant(sent) ? pulled.ops : pulled.unmeant).push(op);
      else pulled.unreadable.push(wordsFor(sent));
    }
    const cursor = filledText(fields.cursor) ?? '';
    hasMore = fields.has_more === true;
    if (hasMore && cursor === pulled.cursor) throw new Error(`${failure}: the cloud sends the same again and again.`);
    pulled.cursor = cursor;
    pulled.projectId = projectIdOf(fields) ?? pulled.projectId;
  }
  return pulled;
}

const opsPath = (config: TransportConfig) => branchPath(config, 'token-ops');

function toWire({ brand, layer, op: { path, value, hlc } }: ScopedTokenOp) {
  const sent = value ?? (isGroupToken(path) ? DELETED_GROUP_TOKEN : null);
  return { brand, layer, path, op: sent === null ? 'del' : 'set', value: sent, hlc: encodeHlc(hlc) };
}

const isMeant = (sent: unknown) => !(isRecord(sent) && sent.op === 'del' && isGroupToken(String(sent.path)));

/** Null for what no studio can have meant: taken over, it would fail this pass and every later one. */
function fromWire(sent: unknown): ScopedTokenOp | null {
  if (!isRecord(sent)) return null;
  const brand = filledText(sent.brand);
  const layer = filledText(sent.layer);
  const path = filledText(sent.path);
  const hlc = clockOf(sent.hlc);
  if (brand === null || layer === null || path === null || hlc === null) return null;
  // A brand may have any name that a folder can have.
  if (/[/\\]|^\.\.?$/.test(brand)) return null;
  const isDeleted = sent.op === 'del' || isSameValue(sent.value, DELETED_GROUP_TOKEN);
  const value = isDeleted ? null : isTokenLeaf(sent.value) && sent.value;
  return value !== false && canBeHeld({ path, value }) ? { brand, layer, op: { path, value, hlc } } : null;
}

function wordsFor(sent: unknown): string {
  try {
    return JSON.stringify(sent).slice(0, 200);
  } catch {
    return 'one that is nested without end';
  }
}

/** A clock that ran away would take all others with it. */
const LATEST = Date.UTC(5000, 0);

function clockOf(text: unknown): Hlc | null {
  try {
    const clock = decodeHlc(String(text));
    return clock.millis < LATEST ? clock : null;
  } catch {
    return null;
  }
}
