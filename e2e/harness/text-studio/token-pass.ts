/** Each token is the last writer's. What begins with "$" is no token to this studio, only a note about its group. */
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Cloud } from './cloud-requests.ts';
import { type Clock, loadState, replaceFile, saveSlice, saveState, sliceOf, type TokenOp } from './sync-file.ts';

type Tree = { [name: string]: unknown };
/**
 * The latest operation for each path. Deletions stay as operations with a null value, so that an
 * older write arriving later can't bring the token back.
 */
type Registers = Map<string, TokenOp['op']>;

interface SentOp {
  brand: string;
  layer: string;
  path: string;
  op: 'set' | 'del';
  value: object | null;
  hlc: string;
}

const LAYERS = ['primitive', 'semantic', 'component'];
const OPS = '/branches/main/token-ops';

/**
 * Local edits are found first, by holding the files against the operations known from the last
 * pass. They are then pushed, the cloud's are pulled and merged in, and files and state are
 * written last. Were the pull merged before the files are read, tokens new in the cloud would look
 * deleted here.
 */
export async function syncTokens(root: string, cloud: Cloud, now: () => number): Promise<void> {
  const state = loadState(root);
  const { ops, outbox, cursor } = sliceOf(state);
  const documents = new Map<string, Registers>();
  const registersOf = (brand: string, layer: string) => {
    const key = `${brand}/${layer}`;
    if (!documents.has(key)) documents.set(key, new Map());
    return documents.get(key) as Registers;
  };
  // Primitives are shared by all brands and count only under "default": another brand's primitive
  // layer is neither read, sent nor written.
  const isShared = ({ brand, layer }: { brand: string; layer: string }) =>
    LAYERS.includes(layer) && (layer !== 'primitive' || brand === 'default');
  for (const { brand, layer, op } of ops.filter(isShared)) apply(registersOf(brand, layer), op);
  // A clock of another node isn't carried on. It starts from zero under this node's own id.
  let clock = state.hlc.node === state.nodeId ? state.hlc : { millis: 0, counter: 0, node: state.nodeId };

  // Begins with what an earlier pass couldn't send. Those operations keep their old clocks.
  const outgoing = outbox.filter(isShared);
  for (const { brand, layer } of documentsOf(root).filter(isShared)) {
    const registers = registersOf(brand, layer);
    const edit = (path: string, value: object | null) => {
      clock = tick(clock, now());
      const op = { path, value, hlc: clock };
      apply(registers, op);
      outgoing.push({ brand, layer, op });
    };
    const here = new Map(leavesOf(readTokens(root, brand, layer)));
    for (const [path, leaf] of here) {
      // Compared as JSON text, so a changed order of keys within a token counts as an edit. A path
      // that is unknown or deleted compares as null, so a token put back is sent again.
      if (JSON.stringify(leaf) !== JSON.stringify(registers.get(path)?.value ?? null)) edit(path, leaf);
    }
    const known = [...registers.values()].filter(({ value }) => value !== null).map(({ path }) => path);
    // A token that is known but no longer in the file was deleted here. Known deletions were
    // filtered out above, so they aren't sent twice.
    for (const path of known.sort()) if (!here.has(path)) edit(path, null);
  }

  const isSent = outgoing.length === 0 || (await push(cloud, outgoing));
  const pulled = await pull(cloud, cursor);
  for (const { brand, layer, op } of pulled.ops.filter(isShared)) {
    // The local edits are already in the registers, so a pulled operation replaces one only if its
    // clock is later.
    apply(registersOf(brand, layer), op);
    // Moves the clock past each pulled operation, so that the next edit here outranks what has
    // been seen, even if this machine's time runs behind.
    clock = tick(clock, now(), op.hlc);
  }

  // Includes documents that only the pull has named, whose files are created here.
  for (const [document, registers] of documents) {
    const [brand = '', layer = ''] = document.split('/');
    const merged: Tree = {};
    for (const { path, value } of registers.values()) if (value !== null) setIn(merged, path, value);
    const isThere = JSON.stringify(merged) === JSON.stringify(readTokens(root, brand, layer));
    if (!isThere) writeTokens(root, brand, layer, merged);
  }
  saveState(root, { nodeId: state.nodeId, hlc: clock, projectId: pulled.projectId });
  saveSlice(root, {
    cursor: pulled.cursor || cursor,
    outbox: isSent ? [] : outgoing,
    ops: [...documents].flatMap(([document, registers]) => {
      const [brand = '', layer = ''] = document.split('/');
      return [...registers.values()].map((op) => ({ brand, layer, op }));
    }),
  });
}

function apply(registers: Registers, op: TokenOp['op']): void {
  const known = registers.get(op.path);
  if (!known || compare(op.hlc, known.hlc) > 0) registers.set(op.path, op);
}

function compare(one: Clock, other: Clock): number {
  // Compared in their sent form: time first, then counter, then node id, which settles a tie the
  // same way on every machine.
  const [a, b] = [encode(one), encode(other)];
  return a === b ? 0 : a < b ? -1 : 1;
}

function tick(local: Clock, now: number, remote?: Clock): Clock {
  // Takes the latest of the times and counts on from the clocks that stand at it. From 100/4 at
  // time 90 comes 100/5, at time 120 comes 120/0, and with a remote 120/7 at time 110 comes 120/8.
  // A counter that would reach 65536 moves the time on by one and starts at 0.
  const millis = Math.max(local.millis, now, remote?.millis ?? 0);
  const counters = [local, ...(remote ? [remote] : [])].filter((clock) => clock.millis === millis);
  const counter = Math.max(-1, ...counters.map((clock) => clock.counter)) + 1;
  return { ...(counter > 0xffff ? { millis: millis + 1, counter: 0 } : { millis, counter }), node: local.node };
}

/**
 * Padded with zeros so that text sorts as the numbers do: without them "10" would come before "9".
 * Five digits hold the highest counter, 65535.
 */
const encode = ({ millis, counter, node }: Clock) =>
  `${String(millis).padStart(15, '0')}:${String(counter).padStart(5, '0')}:${node}`;

function decode(text: string): Clock {
  const [millis, counter, ...node] = text.split(':');
  // Colons within the node id are put back, since only the first two separate fields.
  return { millis: Number(millis), counter: Number(counter), node: node.join(':') };
}

async function push(cloud: Cloud, ops: TokenOp[]): Promise<boolean> {
  const sent = ops.map(({ brand, layer, op: { path, value, hlc } }): SentOp => {
    return { brand, layer, path, op: value === null ? 'del' : 'set', value, hlc: encode(hlc) };
  });
  const push = cloud.json('POST', OPS, { ops: sent });
  return push.then(
    () => true,
    () => false,
  );
}

async function pull(cloud: Cloud, since: string): Promise<{ ops: TokenOp[]; cursor: string; projectId: string }> {
  const page = await cloud.json<{ ops: SentOp[]; cursor: string; has_more: boolean; project_id: number }>(
    'GET',
    `${OPS}?since=${encodeURIComponent(since)}`,
  );
  const ops = page.ops.map(({ brand, layer, path, op, value, hlc }) => {
    return { brand, layer, op: { path, value: op === 'del' ? null : value, hlc: decode(hlc) } };
  });
  if (!page.has_more) return { ops, cursor: page.cursor, projectId: String(page.project_id) };
  // Asks on from the page's cursor until there are no more. The cursor and project of the last
  // page are returned, with the operations in the order of the pages.
  const more = await pull(cloud, page.cursor);
  return { ...more, ops: [...ops, ...more.ops] };
}

function documentsOf(root: string): { brand: string; layer: string }[] {
  const path = join(root, 'tokens/brands.json');
  const { brands = ['default'] } = existsSync(path) ? JSON.parse(readFileSync(path, 'utf8')) : {};
  return (brands as string[]).flatMap((brand) => LAYERS.map((layer) => ({ brand, layer })));
}

const fileOf = (root: string, brand: string, layer: string) => join(root, `tokens/${brand}/${layer}.tokens.json`);

function contentOf(path: string): Tree {
  return existsSync(path) ? JSON.parse(readFileSync(path, 'utf8')) : {};
}

/** The tokens alone. */
function readTokens(root: string, brand: string, layer: string): Tree {
  // Built from the leaves alone, so that notes and empty groups make no difference when it is
  // compared with the merged tree.
  const tree: Tree = {};
  for (const [path, leaf] of leavesOf(contentOf(fileOf(root, brand, layer)))) setIn(tree, path, leaf);
  return tree;
}

function writeTokens(root: string, brand: string, layer: string, tree: Tree): void {
  const path = fileOf(root, brand, layer);
  // The tree holds no notes, so those at the top of the file are read back and put ahead of it.
  const notes = Object.entries(contentOf(path)).filter(([name]) => name.startsWith('$'));
  replaceFile(path, `${JSON.stringify({ ...Object.fromEntries(notes), ...tree }, null, 2)}\n`);
}

function leavesOf(tree: object, above = ''): [string, object][] {
  return Object.entries(tree).flatMap(([name, value]): [string, object][] => {
    if (name.startsWith('$') || typeof value !== 'object' || value === null) return [];
    const path = above + name;
    // What has a "$value" is a token, and the search goes no deeper into it. {color: {red:
    // {$value: 1}}} gives one leaf with the path "color.red".
    return '$value' in value ? [[path, value]] : leavesOf(value, `${path}.`);
  });
}

function setIn(tree: Tree, path: string, value: object): void {
  const groups = path.split('.');
  const last = groups.pop() as string;
  let group = tree;
  for (const name of groups) {
    if (typeof group[name] !== 'object' || group[name] === null) group[name] = {};
    group = group[name] as Tree;
  }
  group[last] = value;
}
