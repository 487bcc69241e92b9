/** What is known of the tokens of one document. The latest operation on a token counts, in whatever order they come. */
import { compareHlc, isInitial } from '../../../common/sync/clock.ts';
import type { Hlc, TokenOp } from '../../../common/sync/token-operations.ts';
import { parentPaths, type TokenLeaf } from '../../../common/tokens/token-tree.ts';

export interface Register {
  hlc: Hlc;
  /** Null for a token that was deleted: an earlier operation must not bring it back. */
  value: TokenOp['value'];
  /** It came, or came back, after the document was first shared: every copy has it behind the others of its group. */
  isAdded: boolean;
}

export class TokenCrdt {
  /** By path. Those that were added stand in the order in which the cloud heard of them, the others as in the file. */
  registers: Map<string, Register>;
  #hasAdded: boolean;

  constructor(registers: Iterable<readonly [string, Register]> = []) {
    this.registers = new Map(registers);
    this.#hasAdded = [...this.registers.values()].some(({ isAdded }) => isAdded);
  }

  /** Answers whether anything changed. */
  applyOp({ path, value, hlc }: TokenOp): boolean {
    const known = this.registers.get(path);
    // What several copies held before they were shared has no order by time, and none by their names: the first counts.
    if (known && (isInitial(hlc) || compareHlc(hlc, known.hlc) <= 0)) return false;
    const isBack = known?.value === null && value !== null;
    if (isBack) this.registers.delete(path);
    const isAdded = isBack || (known?.isAdded ?? (this.#hasAdded || !isInitial(hlc)));
    this.registers.set(path, { hlc, value, isAdded });
    this.#hasAdded ||= isAdded;
    return true;
  }

  isLive(path: string): boolean {
    return (this.registers.get(path)?.value ?? null) !== null;
  }

  /** How many tokens each group has, those below its own groups included. */
  countByGroup(): Map<string, number> {
    const live = [...this.registers.keys()].filter((path) => this.isLive(path));
    return new Map(
      [...Map.groupBy(live.flatMap(parentPaths), (group) => group)].map(([group, { length }]) => [group, length]),
    );
  }

  /** As it will be once these are known, too. */
  with(ops: readonly TokenOp[]): TokenCrdt {
    const next = new TokenCrdt(this.registers);
    for (const op of ops) next.applyOp(op);
    return next;
  }

  /** Gives the tokens that were there from the first the order that they have in a file. Answers whether that is new. */
  arrange(paths: readonly string[]): boolean {
    const isArranged = (path: string) => this.registers.get(path)?.isAdded === false;
    const inFile = paths.filter(isArranged);
    const present = new Set(inFile);
    const order = [...this.registers.keys()].map((path) => (present.has(path) ? (inFile.shift() as string) : path));
    const isNew = [...this.registers.keys()].some((path, place) => path !== order[place]);
    if (isNew) this.registers = new Map(order.map((path) => [path, this.registers.get(path) as Register]));
    return isNew;
  }

  /** The tokens that a document can hold together: of one at "a" and one at "a.b", the later. */
  live(): Map<string, TokenLeaf> {
    const live = new Map([...this.registers].filter(([, { value }]) => value !== null));
    const clashing = new Set(
      [...live.keys()].flatMap((path) => {
        const above = parentPaths(path).filter((parent) => live.has(parent));
        return above.length > 0 ? [path, ...above] : [];
      }),
    );
    const clockOf = (path: string) => (this.registers.get(path) as Register).hlc;
    const kept = new Set<string>();
    const groups = new Set<string>();
    for (const path of [...clashing].sort((a, b) => compareHlc(clockOf(b), clockOf(a)))) {
      const above = parentPaths(path);
      if (groups.has(path) || above.some((parent) => kept.has(parent))) {
        live.delete(path);
        continue;
      }
      kept.add(path);
      for (const parent of above) groups.add(parent);
    }
    return new Map([...live].map(([path, { value }]) => [path, value as TokenLeaf]));
  }
}
