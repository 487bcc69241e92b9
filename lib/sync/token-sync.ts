/**
 * Brings `corvalen.yml`, the system guidance and the tokens of a branch in step with the cloud, in this order: the
 * first says which token documents there are.
 */
import { randomUUID } from 'node:crypto';
import type { TokenSyncReply } from '../../common/sync/token-operations.ts';
import { type HttpClient, TransportError, UnansweredError } from '../account/control-plane.ts';
import { projectUuid, readCloudProjectLink } from '../cloud/project-link.ts';
import { isPushRefusal, type TransportConfig } from '../cloud/project-requests.ts';
import { TEXT_NAMES } from '../cloud/texts.ts';
import { makeTokenTransport } from '../cloud/token-operations.ts';
import { resolveInsideThroughLinks } from '../files/resolve-inside.ts';
import { CORVALEN_CONFIG_FILENAME, requireReadableConfig } from '../layout/corvalen-config.ts';
import { resolveTokenLayout } from '../layout/token-layout.ts';
import { areApproved } from '../permissions/approved-commands.ts';
import { tokenBuildCommands } from '../permissions/project-commands.ts';
import { rebuildTokensAllPlatforms } from '../tokens/token-build.ts';
import { requireOwnFiles } from './restored-files.ts';
import { makeProjectGuard, retryOnProjectChange } from './state/project-guard.ts';
import { ReplacedCopies } from './state/replaced-copies.ts';
import { openSyncIndex } from './sync-state.ts';
import { configText, guidanceText } from './texts/project-texts.ts';
import { fetchText, type SharedText, syncText, type TextPassEnd, type TextPassOptions } from './texts/shared-text.ts';
import { fetchTokens, runTokenSync, type TokenPassEnd, type TokenPassOptions } from './tokens/token-pass.ts';

export interface TokenSyncOptions {
  http?: HttpClient | undefined;
  now?: (() => number) | undefined;
  /** Where an undertaking that also replaces other files keeps its copies. */
  copies?: ReplacedCopies | undefined;
}

/**
 * A pass over the configured branch, or the one that the files belong to. Only the tokens' own failure fails it, and
 * that one only before anything was written.
 */
export async function syncTokens(
  projectRoot: string,
  config: TransportConfig,
  options?: TokenSyncOptions,
): Promise<TokenSyncReply> {
  const { scope, ends, failures } = await syncTexts(projectRoot, config, options, (name, error) => {
    // These come again with every pass, and would fill the log.
    if (!(error instanceof UnansweredError || isPushRefusal(error)))
      console.warn(`[token-sync] ${name} sync failed:`, error);
  });
  const texts = [...ends].flatMap(([file, end]) => (isPulled(end) ? [file] : []));
  let areStylesheetsOld = texts.includes(CORVALEN_CONFIG_FILENAME);
  // An editor builds nothing, and no later pass sees what it has changed, though this one may not reach the cloud.
  const onEdits = () => {
    areStylesheetsOld = true;
  };
  let end: TokenPassEnd;
  try {
    end = await withTokens({ ...scope, onEdits }, runTokenSync);
    areStylesheetsOld ||= end.written.length > 0;
  } catch (error) {
    // Whoever shows the files has to hear of those that were written all the same.
    if (texts.length === 0) throw error;
    end = { pushed: 0, pulled: 0, written: [], unrepresentable: [], unsent: error as Error };
  } finally {
    if (areStylesheetsOld) await rebuildStylesheets(projectRoot);
  }
  const { unsent, ...result } = end;
  if (unsent) failures.push(unsent);
  tellUndeclared(result.unrepresentable);
  const { folder } = scope.replaced;
  return {
    ...result,
    texts,
    ...(failures.length > 0 && { failures: [...new Set(failures.map(({ message }) => message))] }),
    ...(failures.some(isPushRefusal) && { isHeldBack: true }),
    ...(folder !== null && { replacedIn: folder }),
  };
}

/** What a pass and a flush both begin with: the settings and the guidance, before the tokens that they rule. */
async function syncTexts(
  projectRoot: string,
  config: TransportConfig,
  options: TokenSyncOptions | undefined,
  onFailure: (name: string, error: Error) => void = () => {},
) {
  await requireOwnFiles(projectRoot);
  const scope = await openScope(projectRoot, config, options);
  const failures: Error[] = [];
  const ends = await withEachText(
    scope,
    (text) => syncText(text, scope),
    (name, error) => {
      onFailure(name, error);
      if (!isMissing(error)) failures.push(error);
    },
  );
  return { scope, ends, failures };
}

function tellUndeclared(layers: TokenSyncReply['unrepresentable']): void {
  if (layers.length === 0) return;
  const counts = layers.map(({ layer, ops }) => `${layer} (${ops} ops)`).join(', ');
  console.warn(
    `[token-sync] ignored ops for layers this project does not declare: ${counts}. A teammate's corvalen.yml likely differs from this one.`,
  );
}

export interface TokensEnd {
  tokensWritten: number;
  /** The stylesheets may be out of date, though no token was written. */
  layoutChanged: boolean;
}

/**
 * For what goes on from the branch in the cloud: also answers why not all that was changed here is there. Its caller
 * rebuilds the stylesheets, once for everything.
 */
export async function flushTokens(
  projectRoot: string,
  config: TransportConfig,
  options?: TokenSyncOptions,
): Promise<TokensEnd & { unsent: Error | null }> {
  const { scope, ends, failures } = await syncTexts(projectRoot, config, options);
  let layoutChanged = isPulled(ends.get(CORVALEN_CONFIG_FILENAME));
  const onEdits = () => {
    layoutChanged = true;
  };
  const { unsent, written } = await withTokens({ ...scope, onEdits }, runTokenSync).catch((error: Error) => {
    if (!layoutChanged) throw error;
    return { unsent: error, written: [] };
  });
  return { tokensWritten: written.length, layoutChanged, unsent: failures[0] ?? unsent };
}

/**
 * What a branch holds of all this. What it answers puts that into the folder and sends nothing. It belongs behind the
 * project's closed gate, once everything that was changed here has been flushed.
 */
export async function fetchTokenCheckout(
  projectRoot: string,
  config: TransportConfig,
  options?: TokenSyncOptions,
): Promise<() => Promise<TokensEnd>> {
  const scope = await openScope(projectRoot, config, options);
  const texts = await withEachText(scope, (text) => fetchText(text, scope), passOverMissing);
  const writeTokens = await withTokens(scope, fetchTokens);
  return async () => {
    const ends = new Map<string, TextPassEnd>();
    for (const [file, write] of texts) ends.set(file, await write());
    const written = await writeTokens();
    return { tokensWritten: written.length, layoutChanged: isPulled(ends.get(CORVALEN_CONFIG_FILENAME)) };
  };
}

/** After a pull. A failed build is told in the log alone: the next pass writes nothing, and so doesn't try again. */
export async function rebuildStylesheets(projectRoot: string): Promise<void> {
  const rebuild = () =>
    rebuildTokensAllPlatforms(projectRoot).catch((error) => console.warn('[token-sync] token rebuild failed:', error));
  const layout = resolveTokenLayout(projectRoot);
  // A build also writes beside the tokens, and a teammate's settings may place them anywhere.
  if ((await resolveInsideThroughLinks(layout.baseDir, projectRoot)) === null) return;
  // A teammate's build waits until the user has seen it, and nobody waits for that.
  if (await areApproved(projectRoot, tokenBuildCommands(layout))) await rebuild();
  else void rebuild();
}

type Scope = TextPassOptions & Pick<TokenPassOptions, 'now' | 'onEdits'>;

async function openScope(
  projectRoot: string,
  config: TransportConfig,
  { http, now, copies }: TokenSyncOptions = {},
): Promise<Scope> {
  // Broken, it declares nothing: the tokens of its own layers would look deleted.
  requireReadableConfig(projectRoot);
  const opened = await openSyncIndex(projectRoot);
  const branch = config.branch ?? opened.currentBranch();
  const index = opened.scopedTo({ branch });
  // There has to be a file in which can be noted which project answers.
  if (!index.readFile()) index.save(index.load(randomUUID));
  const onProject = makeProjectGuard(index);
  const replaced = copies ?? new ReplacedCopies(projectRoot, now);
  return { projectRoot, config: { ...config, branch }, index, onProject, replaced, http, now };
}

/** Both in their order. Answers by file how they ended, leaving out what failed. */
async function withEachText<End>(
  { projectRoot, config }: Scope,
  work: (text: SharedText) => Promise<End>,
  onFailure: (name: string, error: Error) => void,
): Promise<Map<string, End>> {
  const link = projectUuid(config.projectKey) ?? (await readCloudProjectLink(projectRoot));
  const ends = new Map<string, End>();
  for (const text of [configText(link), guidanceText]) {
    try {
      ends.set(text.file, await retryOnProjectChange(() => work(text)));
    } catch (error) {
      onFailure(TEXT_NAMES[text.kind], error as Error);
    }
  }
  return ends;
}

function withTokens<End>(
  { projectRoot, config, index, onProject, replaced, http, now, onEdits }: Scope,
  work: (options: TokenPassOptions) => Promise<End>,
): Promise<End> {
  const transport = makeTokenTransport(config, onProject, http);
  return retryOnProjectChange(() => work({ projectRoot, index, transport, replaced, now, onEdits }));
}

const isPulled = (end: TextPassEnd | undefined) => end?.action === 'pulled';

function passOverMissing(_: string, error: Error): void {
  if (!isMissing(error)) throw error;
}

/** Older control planes keep no such documents, or none for branches. */
const isMissing = (error: Error) => error instanceof TransportError && error.status === 404;
