import { isSameValue } from '../../../common/values/records.ts';
import { pullTokenOps } from '../../cloud/token-operations.ts';
import { portableRelative } from '../../files/portable-path.ts';
import type { CommittedTexts } from '../../git/exchange.ts';
import type { Copy } from '../copy.ts';
import { sharedTokens, unsharedWords } from './document-changes.ts';
import { documentIn } from './edited-tokens.ts';
import { SharedDocuments } from './shared-documents.ts';
import { findTokenPlaces } from './token-scopes.ts';

export interface OvertakenTokens {
  overtaken: string[];
  /** The other token documents among the committed texts. */
  others: string[];
}

/**
 * The token documents in step with the cloud to which a commit has nothing to add: each change that it makes is here too,
 * or has given way to a later one in the cloud.
 */
export async function findOvertakenTokens(copy: Copy, committed: CommittedTexts): Promise<OvertakenTokens> {
  const found: OvertakenTokens = { overtaken: [], others: [] };
  const documents = new SharedDocuments(copy);
  let pulled: ReturnType<typeof pullTokenOps> | undefined;
  for (const place of (await findTokenPlaces(copy.projectRoot)).listed) {
    const path = portableRelative(copy.projectRoot, place.path);
    const commit = committed.get(path);
    if (!commit) continue;
    const shared = documents.of(place);
    shared.place = place;
    await shared.read();
    const [before, after, here] = [documentIn(commit.before), documentIn(commit.text), shared.document];
    const isInStep = shared.placeholders !== undefined && shared.edits().length === 0;
    if (!isInStep || !before || !after || !here) {
      found.others.push(path);
      continue;
    }
    pulled ??= pullTokenOps(copy.config, '');
    const history = (await pulled).ops.filter(({ brand, layer }) => brand === place.brand && layer === place.layer);
    const hasGivenWay = (change: Change) => {
      // An older one doesn't count: the commit may have gone back to it.
      const said = [before, after].map((document) => sharedTokens(document).get(change.path) ?? null);
      const last = history.findLast(
        ({ op }) => op.path === change.path && said.some((value) => isSameValue(value, op.value)),
      );
      return last !== undefined && isSameValue(last.op.value, change.after);
    };
    const isOvertaken =
      changesMissing(unsharedWords(before), unsharedWords(after), unsharedWords(here)).length === 0 &&
      changesMissing(sharedTokens(before), sharedTokens(after), sharedTokens(here)).every(hasGivenWay);
    found[isOvertaken ? 'overtaken' : 'others'].push(path);
  }
  return found;
}

interface Change {
  path: string;
  /** Null for what was removed. */
  after: unknown;
}

/** What was changed between two states and isn't so here. */
function changesMissing(...states: [before: State, after: State, here: State]): Change[] {
  const paths = new Set(states.slice(0, 2).flatMap((state) => [...state.keys()]));
  return [...paths].flatMap((path) => {
    const [before, after, here] = states.map((state) => state.get(path) ?? null);
    return isSameValue(before, after) || isSameValue(after, here) ? [] : [{ path, after }];
  });
}

type State = ReadonlyMap<string, unknown>;
