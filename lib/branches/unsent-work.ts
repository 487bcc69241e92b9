/** What a flush has left on this disk, in the sentences that refuse to put other files in its place. */
import { unitLabel } from '../../common/sync/unit-names.ts';
import { listedNames } from '../../common/text/listed-names.ts';
import type { FlushEnd } from '../sync/flush.ts';

export interface Refusals {
  conflicts: string;
  /** For a branch that takes no changes from here. */
  heldBack: string;
  /** What the user is kept from, as in "before …". */
  action: string;
}

/** Null where everything is in the cloud. */
export function refusalFor({ unsent, skipped }: FlushEnd, { conflicts, heldBack, action }: Refusals): string | null {
  const isAny = (kind: string) => unsent.some((unit) => unit.kind === kind);
  const unsound = unsent.flatMap(({ name, message }) => (message ? [`${name}: ${message}`] : []));
  const sentences = [
    ...(isAny('held-back') ? [heldBack] : []),
    ...(isAny('conflict') ? [conflicts] : []),
    ...(skipped ? [skippedReason(skipped, action)] : []),
    ...(unsound.length > 0 ? [`Put this right before ${action}, since the cloud doesn’t have it:`, ...unsound] : []),
  ];
  return sentences.length > 0 ? sentences.join('\n') : null;
}

export function skippedReason({ platform, indexedPlatform }: NonNullable<FlushEnd['skipped']>, action: string): string {
  return `This project syncs the "${indexedPlatform}" platform, but "${platform}" is active. Switch back before ${action}.`;
}

/** For a branch that is only looked at. */
export function unsentText(names: readonly string[], branch: string): string {
  return `You changed something here that “${branch}” doesn’t have: ${listedNames(names.map(unitLabel), 5)}.`;
}
