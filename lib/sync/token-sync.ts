/**
 * Brings `corvalen.yml`, the system guidance and the tokens of a branch in step with the cloud, in this order: the
 * first says which token documents there are.
 */

import { TEXT_KINDS, type TextKind } from '../../common/sync/branches.ts';
import type { Reason } from '../../common/sync/reasons.ts';
import type { TokenSyncReply } from '../../common/sync/token-operations.ts';
import { isMissing, UnansweredError } from '../account/control-plane.ts';
import { isPushRefusal } from '../cloud/project-requests.ts';
import { TEXT_NAMES } from '../cloud/texts.ts';
import { refreshConsumerGuidanceIfEnabled } from '../guidance/consumer-guidance.ts';
import { requireReadableConfig } from '../layout/corvalen-config.ts';
import { TEXT_FILES } from '../layout/root-files.ts';
import { brokenReferences } from '../tokens/broken-references.ts';
import type { Copy } from './copy.ts';
import { besideGit, requireOwnFiles, SyncPausedError } from './restored-files.ts';
import { retryOnProjectChange } from './state/project-guard.ts';
import { fetchText, syncText } from './texts/shared-text.ts';
import { fetchTokens, runTokenSync, type TokenPassEnd } from './tokens/token-pass.ts';
import { undertake } from './undertaking.ts';

/** A pass over the copy's branch. Only the tokens' own failure fails it, and that one only before anything was written. */
export async function syncTokens(copy: Copy): Promise<TokenSyncReply> {
  const pass = async () => {
    const { pulled, failures } = await syncTexts(copy);
    const { unsent, ...result } = await retryOnProjectChange(() => runTokenSync(copy)).catch((error): TokenPassEnd => {
      // Whoever shows the files has to hear of those that were written all the same.
      if (pulled.length === 0) throw error;
      return { pushed: 0, pulled: 0, written: [], unrepresentable: [], unsent: error };
    });
    // Its first one is named in the files that this machine writes for the users of the packages.
    if (pulled.includes('guidance')) await refreshConsumerGuidanceIfEnabled(copy.projectRoot);
    if (unsent) failures.push(unsent);
    tellUndeclared(result.unrepresentable);
    return {
      ...result,
      texts: pulled.map((kind) => TEXT_FILES[kind]),
      ...(failures.length > 0 && { reasons: reasonsFor(failures) }),
    };
  };
  const reply = await undertake(copy, () => besideGit(copy, pass));
  // The stylesheets were built meanwhile, if they had to be.
  const broken = brokenReferences(copy.projectRoot);
  return { ...reply, ...(broken !== null && { brokenReferences: broken }) };
}

/**
 * What a pass and a flush both begin with: the settings and the guidance, before the tokens that they rule. Answers which
 * were written here.
 */
async function syncTexts(copy: Copy): Promise<{ pulled: TextKind[]; failures: Error[] }> {
  prepare(copy);
  const failures: Error[] = [];
  const areWritten = await withEachText(
    (kind) => syncText(kind, copy, () => requireOwnFiles(copy)),
    (name, error) => {
      // These come again with every pass, and would fill the log.
      if (!(error instanceof UnansweredError || isPushRefusal(error)))
        console.warn(`[token-sync] ${name} sync failed:`, error);
      if (!isMissing(error)) failures.push(error);
    },
  );
  return { pulled: TEXT_KINDS.filter((kind) => areWritten.get(kind)), failures };
}

/** The settings and the tokens often fail for the same cause. */
function reasonsFor(failures: Error[]): Reason[] {
  const causes = new Map(failures.map((error) => [error.message, error]));
  const kindOf = (error: Error) => {
    if (error instanceof SyncPausedError) return 'paused';
    return isPushRefusal(error) ? 'held-back' : 'not-sent';
  };
  return [...causes].map(([message, error]) => ({ kind: kindOf(error), message }));
}

function tellUndeclared(layers: TokenSyncReply['unrepresentable']): void {
  if (layers.length === 0) return;
  const counts = layers.map(({ layer, ops }) => `${layer} (${ops} ops)`).join(', ');
  console.warn(
    `[token-sync] ignored ops for layers this project does not declare: ${counts}. A teammate's corvalen.yml likely differs from this one.`,
  );
}

/** For what goes on from the branch in the cloud: also answers why not all that was changed here is there. */
export function flushTokens(copy: Copy): Promise<{ tokensWritten: number; unsent: Error | null }> {
  return besideGit(copy, async () => {
    const { failures } = await syncTexts(copy);
    const { unsent, written } = await retryOnProjectChange(() => runTokenSync(copy));
    return { tokensWritten: written.length, unsent: failures[0] ?? unsent };
  });
}

/**
 * What the copy's branch holds of all this. What it answers puts that into the folder and sends nothing. It belongs behind
 * the project's closed gate, once everything that was changed here has been flushed.
 */
export async function fetchTokenCheckout(copy: Copy): Promise<() => Promise<void>> {
  prepare(copy);
  const texts = await withEachText((kind) => fetchText(kind, copy), passOverMissing);
  const writeTokens = await retryOnProjectChange(() => fetchTokens(copy));
  return async () => {
    for (const write of texts.values()) await write();
    await writeTokens();
  };
}

function prepare({ projectRoot, index }: Copy): void {
  // Broken, it declares nothing: the tokens of its own layers would look deleted.
  requireReadableConfig(projectRoot);
  index.ensureFile();
}

/** One after the other. Answers how they ended, leaving out what failed. */
async function withEachText<End>(
  work: (kind: TextKind) => Promise<End>,
  onFailure: (name: string, error: Error) => void,
): Promise<Map<TextKind, End>> {
  const ends = new Map<TextKind, End>();
  for (const kind of TEXT_KINDS) {
    try {
      ends.set(kind, await retryOnProjectChange(() => work(kind)));
    } catch (error) {
      if (error instanceof SyncPausedError) throw error;
      onFailure(TEXT_NAMES[kind], error as Error);
    }
  }
  return ends;
}

function passOverMissing(_: string, error: Error): void {
  if (!isMissing(error)) throw error;
}
