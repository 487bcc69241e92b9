/**
 * What text studios pass over lies apart in the state. Among what they know, they would take groups' own tokens for
 * deleted, and units that they can't write for ones that are here.
 */
import type { ScopedTokenOp } from '../../../common/sync/token-operations.ts';
import { isPassedOver } from '../../../common/sync/unit-names.ts';
import { isGroupToken } from '../../../common/tokens/token-tree.ts';
import { fieldsOf, filterMembers, isRecord, mapMembers, ownMember } from '../../../common/values/records.ts';

type Renderings = Record<string, Record<string, unknown>>;

interface KnownSlice {
  cursor: string;
  ops: ScopedTokenOp[];
  outbox: ScopedTokenOp[];
  renderings: Renderings;
}

/** Of one branch. */
export interface PassedOver {
  /** What was heard up to there has no other such operations. */
  cursor: string;
  /** Each with its place among all that are known. */
  ops: (ScopedTokenOp & { place: number })[];
  outbox: ScopedTokenOp[];
  renderings: Renderings;
}

export function withPassedOver<Slice extends KnownSlice>(slice: Slice, apart: PassedOver | undefined): Slice {
  // Such a studio may have left its own idea of them among the others.
  const known = withoutPassedOver(slice).slice;
  // Where it has read on since, that has to be heard once more.
  const { cursor, ops, outbox, renderings } = { cursor: '', ops: [], outbox: [], renderings: {}, ...apart };
  const all = [...known.ops];
  for (const { place, ...op } of ops) all.splice(place, 0, op);
  const platforms = new Set([...Object.keys(known.renderings), ...Object.keys(renderings)]);
  const bases = [...platforms].map((platform) => {
    return [platform, { ...known.renderings[platform], ...renderings[platform] }] as const;
  });
  return {
    ...known,
    cursor,
    ops: all,
    outbox: [...known.outbox, ...outbox],
    renderings: Object.fromEntries(bases),
  };
}

export function withoutPassedOver<Slice extends KnownSlice>(slice: Slice): { slice: Slice; apart: PassedOver } {
  const isApart = ({ op }: ScopedTokenOp) => isGroupToken(op.path);
  const { cursor, ops, outbox, renderings } = slice;
  const unitsThat = (areApart: boolean): Renderings => {
    const own = mapMembers(renderings, (bases) => filterMembers(bases, (_, name) => isPassedOver(name) === areApart));
    return filterMembers(own, (bases) => !areApart || Object.keys(bases).length > 0);
  };
  return {
    slice: {
      ...slice,
      ops: ops.filter((op) => !isApart(op)),
      outbox: outbox.filter((op) => !isApart(op)),
      renderings: unitsThat(false),
    },
    apart: {
      cursor,
      ops: ops.flatMap((op, place) => (isApart(op) ? [{ ...op, place }] : [])),
      outbox: outbox.filter(isApart),
      renderings: unitsThat(true),
    },
  };
}

/** Where such a studio has been at work since, the documents may lack groups' own tokens that nobody has deleted. */
export function notesWithPassedOver(
  notes: Record<string, unknown>,
  slices: Record<string, unknown>,
  apart: Record<string, PassedOver>,
): Record<string, unknown> {
  return mapMembers(notes, (note, name) => {
    const { tokenDocuments, ...others } = fieldsOf(note);
    const { cursor } = fieldsOf(ownMember(slices, name));
    if (!isRecord(tokenDocuments) || cursor === ownMember(apart, name)?.cursor) return note;
    const documents = mapMembers(tokenDocuments, (taken) => ({ ...fieldsOf(taken), hasGroupTokens: false }));
    return { ...others, tokenDocuments: documents };
  });
}
