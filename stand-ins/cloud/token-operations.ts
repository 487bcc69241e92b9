/*
 * Stores changes of single tokens per branch and hands them out in pages behind a cursor. Each
 * stored operation gets a number from a counter of the project, and a cursor is such a number in
 * text form, so a reader resumes exactly after the last operation it got. Sending the same
 * operation again is harmless.
 */
import { filled, listOf, nullable, oneOf, type Shape } from '../../common/contract/shapes.ts';
import { isTokenLeaf } from '../../common/tokens/token-tree.ts';
import type { CloudProject, SentTokenOp } from './cloud-project.ts';
import { type CloudServer, exactly, pushRefusal } from './cloud-server.ts';

/**
 * The fixed width matters because releases sort operations by comparing clocks as text, where `10`
 * would come before `9`.
 */
const clock: Shape<string> = (value, name) => {
  if (!/^\d{15}:\d{5}:./.test(String(value))) throw new Error(`${name} has to be a clock of fixed width.`);
};

const token: Shape<Record<string, unknown>> = (value, name) => {
  if (!isTokenLeaf(value)) throw new Error(`${name} has to be a whole token.`);
};

const operation: Shape<SentTokenOp> = (value, name) => {
  const sent = exactly<SentTokenOp>(value, {
    brand: filled,
    layer: filled,
    path: filled,
    op: oneOf('set', 'del'),
    value: nullable(token),
    hlc: clock,
  });
  // Refuses both mismatches: a `del` that carries a token and a `set` without one.
  if ((sent.op === 'del') !== (sent.value === null)) throw new Error(`${name} has to be a token or its deletion.`);
};

/** How many operations an answer holds at most. */
const PAGE = 1000;

/** The changes of single tokens. Who has sent some gets them back with everybody's. */
export function serveTokenOperations(cloud: CloudServer): void {
  cloud.onBranch('POST /token-ops', ({ project, branch, body, path }) => {
    requireBranch(path);
    const { ops } = exactly<{ ops: SentTokenOp[] }>(body, { ops: listOf(operation) });
    if (ops.length === 0) throw new Error('There is nothing to store.');
    const refused = pushRefusal(branch);
    if (refused) return refused;
    const known = new Set(branch.tokenOps.map(({ op }) => identityOf(op)));
    // `add` returns the set, which is truthy, so the filter records each operation as it lets it
    // pass. Repeats within one request are dropped too: A, A, B stores 2.
    const added = ops.filter((op) => !known.has(identityOf(op)) && known.add(identityOf(op)));
    // All branches draw on the same counter, so the numbers within a branch may have gaps but keep
    // rising, as the cursor needs.
    branch.tokenOps.push(...added.map((op) => ({ number: ++project.tokenOpCount, op })));
    return { status: 201, body: { stored: added.length, cursor: cursorOf(project.tokenOpCount) } };
  });

  cloud.onBranch(
    'GET /token-ops',
    ({ project, branch, query, path }) => {
      requireBranch(path);
      const since = numberOf(project, query.since);
      const later = branch.tokenOps.filter(({ number }) => number > since);
      // With 2500 operations waiting, three requests get 1000, 1000 and 500, and `has_more` is
      // false on the last. An empty page gives back the cursor it was asked with.
      const page = later.slice(0, PAGE);
      return {
        body: {
          project_id: project.id,
          ops: page.map(({ op }) => op),
          cursor: cursorOf(page.at(-1)?.number ?? since),
          has_more: page.length < later.length,
        },
      };
    },
    { query: ['since'], mayBeEmpty: true },
  );
}

const identityOf = ({ brand, layer, path, hlc }: SentTokenOp) => JSON.stringify([brand, layer, path, hlc]);

const cursorOf = (number: number) => (number === 0 ? '' : `after ${number}`);

function numberOf({ tokenOpCount }: CloudProject, cursor: string | undefined): number {
  if (cursor === '') return 0;
  const number = Number(/^after (\d+)$/.exec(cursor ?? '')?.[1]);
  // The comparison is negated so that NaN, which a missing or malformed cursor gives, is refused
  // along with numbers beyond the counter.
  if (!(number <= tokenOpCount)) throw new Error('"since" has to be a cursor that this project gave out.');
  return number;
}

function requireBranch(path: string): void {
  if (!path.includes('/branches/'))
    throw new Error('Token operations belong to a branch, which the address has to name.');
}
