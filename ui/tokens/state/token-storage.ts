import { failureText } from '../../../common/text/failure-text.ts';
import type { FontConfig } from '../../../common/tokens/font-config.ts';
import type { TokenDocuments } from '../../../common/tokens/token-changes.ts';
import type { TokenFiles, TokenLayoutSummary } from '../../../common/tokens/token-files.ts';
import { tokenLayersOf } from '../../../common/tokens/token-layers.ts';
import { shownPath, type TokenLeaf } from '../../../common/tokens/token-tree.ts';
import { mergeChange } from '../../../common/values/merge-change.ts';
import { isSameValue } from '../../../common/values/records.ts';
import { createBrand, deleteBrand, listBrands, switchBrand } from '../../bridge/brands.ts';
import { readTokenFiles, rebuildTokens, saveTokens, writeFontConfig } from '../../bridge/tokens.ts';
import { createQueue } from '../../store/queue.ts';
import { createTurns } from '../../store/store.ts';
import { DEFAULT_TOKEN_CONFIG, type EditorStore, emptyFontConfig, type PendingChanges } from './editor-state.ts';
import { applyEdits, changesOf, type PendingEdits, type PendingTokenEdit } from './pending-edits.ts';

const SERVICE = {
  readTokenFiles,
  saveTokens,
  writeFontConfig,
  rebuildTokens,
  listBrands,
  switchBrand,
  createBrand,
  deleteBrand,
};

/** Begins the refusal of a save; the page asks for the decision by itself. */
export const UNDECIDED = 'Nothing was saved, since others have changed the same';

export type TokenService = typeof SERVICE;
export type SaveResult = { ok: true } | { ok: false; error: string };

/** What reads and writes the project's files. Nothing here rejects: a failure leaves its message in `error`. */
export function tokenStorage({ get, change }: EditorStore, service: TokenService = SERVICE) {
  const loadTurn = createTurns();
  const brandsTurn = createTurns();
  // What a save writes goes to whichever brand is active.
  const oneAtATime = createQueue();
  let saves = 0;

  async function refresh(): Promise<void> {
    const isNewest = loadTurn();
    change({ isLoading: true });
    const [files] = await Promise.allSettled([readSavedFiles(), reloadBrands()]);
    if (!isNewest()) return;
    const unreadable = files.status === 'fulfilled' ? null : failureText(files.reason);
    const told = files.status === 'fulfilled' ? show(files.value) : null;
    change({ isLoading: false, unreadable, error: told ?? get().error });
  }

  /** Reads again when a save ended meanwhile: the answer may be older than what it wrote. */
  async function readSavedFiles(): Promise<TokenFiles> {
    const before = saves;
    const files = await service.readTokenFiles();
    return before === saves ? files : readSavedFiles();
  }

  async function reloadBrands(): Promise<void> {
    const isNewest = brandsTurn();
    const list = await service.listBrands().catch(() => null);
    if (list && isNewest()) change({ activeBrand: list.active, brands: list.brands });
  }

  /** Shows what was just read, with the pending changes on top. Answers what to tell of others' changes. */
  function show(files: TokenFiles): string | null {
    const { edits: pending, fontsChanged, fontConfig, fontsBefore, fontsContested, activeMode, activeLayer } = get();
    const { layout = DEFAULT_TOKEN_CONFIG, fonts = emptyFontConfig } = files;
    const { documents, edits, lost } = applyEdits(documentsOf(files, layout), layout, pending);
    let contested = isSameValue(fontsContested, fonts) ? null : fontsContested;
    const onClash = () => {
      if (!isSameValue(fontsContested, fonts)) contested ??= fontsBefore;
    };
    const mergeFonts = () => mergeChange(fontsBefore, fontConfig, fonts, onClash) as FontConfig;
    const layerIds = layout.layers.map(({ id }) => id);
    change({
      documents,
      layout,
      activeMode: layout.modes?.contexts.includes(activeMode) ? activeMode : (layout.modes?.default ?? ''),
      activeLayer: layerIds.includes(activeLayer) ? activeLayer : (layerIds[0] ?? activeLayer),
      fontConfig: fontsChanged ? mergeFonts() : fonts,
      fontsBefore: fonts,
      fontsContested: contested,
      edits,
    });
    return tellOfLost(lost);
  }

  /** Writes what is pending. What is edited while it runs stays pending. */
  function savePending(): Promise<void> {
    return oneAtATime(async () => {
      requireDecisions();
      const { fontsChanged } = get();
      await saveEdits();
      if (fontsChanged) await saveFonts();
    });
  }

  function requireDecisions(): void {
    const { edits, fontsContested } = get();
    const contested = [...edits.values()].filter((edit) => edit.contested).map(({ path }) => shownPath(path));
    if (fontsContested) contested.push('the fonts');
    if (contested.length === 0) return;
    throw new Error(`${UNDECIDED}: ${contested.join(', ')}. Choose what stays.`);
  }

  /** Runs even without edits: the service refuses to save for another brand than the active one. */
  async function saveEdits(): Promise<void> {
    const { edits: sent, activeBrand } = get();
    const saved = await service.saveTokens({ changes: changesOf(sent), brand: activeBrand }).catch(async (reason) => {
      // The brand, or the layers, may be others by now.
      await refresh();
      throw new Error([failureText(reason), get().error].filter(Boolean).join('\n'));
    });
    if (!saved.ok) {
      const told = show(await readSavedFiles());
      if (told) throw new Error(told);
      requireDecisions();
      throw new Error(`The token files have changed meanwhile: ${saved.clashes.join(', ')}. Save again.`);
    }
    saves += 1;
    const { edits: now, layout, error, isUnbuilt } = get();
    const { documents, edits, lost } = applyEdits(documentsOf(saved.now, layout), layout, stillPending(now, sent));
    change({
      documents,
      edits,
      error: tellOfLost(lost) ?? error,
      isUnbuilt: isUnbuilt || sent.size > 0,
    });
  }

  /** The file holds the fonts whole, so what others have changed in them joins first. */
  async function saveFonts(): Promise<void> {
    const told = show(await readSavedFiles());
    if (told) throw new Error(told);
    requireDecisions();
    const { fontConfig } = get();
    await service.writeFontConfig(fontConfig);
    saves += 1;
    change({ fontsBefore: fontConfig, fontsChanged: !isSameValue(get().fontConfig, fontConfig), isUnbuilt: true });
  }

  async function attempt(work: () => Promise<unknown>): Promise<SaveResult> {
    change({ error: null });
    try {
      await work();
      return { ok: true };
    } catch (reason) {
      const error = failureText(reason);
      change({ error });
      return { ok: false, error };
    }
  }

  async function attemptWhile(flag: 'isSaving' | 'isBuilding', work: () => Promise<unknown>): Promise<SaveResult> {
    change({ [flag]: true, done: null });
    const result = await attempt(work);
    const done = result.ok ? ({ what: flag === 'isSaving' ? 'Saved' : 'Built' } as const) : null;
    change({ [flag]: false, done });
    return result;
  }

  return {
    refresh,
    replacePending(changes: Partial<PendingChanges>): Promise<void> {
      change(changes);
      return refresh();
    },
    save: () => attemptWhile('isSaving', savePending),
    build: () =>
      attemptWhile('isBuilding', async () => {
        if (get().isDirty) await savePending();
        change({ buildWarning: null, unloadedFonts: [] });
        const { warning = null, unloadedFonts = [] } = await service.rebuildTokens().finally(refresh);
        change({ isUnbuilt: false, buildWarning: warning, unloadedFonts });
      }),
    async switchBrand(name: string): Promise<void> {
      await attempt(async () => {
        const { buildError } = await oneAtATime(async () => {
          const answer = await service.switchBrand(name);
          // They belong to the brand before, and a save may be waiting.
          change({
            edits: new Map(),
            fontsChanged: false,
            isUnbuilt: answer.buildError !== undefined,
            buildWarning: null,
            unloadedFonts: [],
          });
          return answer;
        });
        await refresh();
        if (buildError)
          change({ error: `Switched to "${name}", but not all of its tokens could be built: ${buildError}` });
      });
    },
    async createBrand(name: string, source?: string): Promise<boolean> {
      const { ok } = await attempt(async () => {
        await oneAtATime(() => service.createBrand(name, source));
        await reloadBrands();
      });
      return ok;
    },
    async deleteBrand(name: string): Promise<void> {
      await attempt(async () => {
        await oneAtATime(() => service.deleteBrand(name));
        await reloadBrands();
      });
    },
  };
}

function documentsOf(files: Partial<TokenFiles>, layout: TokenLayoutSummary): TokenDocuments {
  return { base: tokenLayersOf({ ...files, layout }), overlays: files.overlays ?? {} };
}

/** What was edited again while it was saved is a change of the saved token from then on. */
function stillPending(now: PendingEdits, saved: PendingEdits): PendingEdits {
  return new Map(
    [...now].flatMap(([key, edit]) => {
      const earlier = saved.get(key);
      // Reading the files again makes new edits of the pending ones.
      if (earlier?.kind === edit.kind && isSameValue(earlier.token, edit.token)) return [];
      return [[key, earlier ? { ...edit, before: savedToken(earlier, edit.before) } : edit]];
    }),
  );
}

/** What an edit has made of the token, with what others have added to that by now. */
function savedToken({ kind, before, token }: PendingTokenEdit, now: TokenLeaf | undefined): TokenLeaf | undefined {
  return kind === 'delete' ? undefined : (mergeChange(before, token, now) as TokenLeaf);
}

/** Once: the changes are gone. */
function tellOfLost(lost: readonly string[]): string | null {
  if (lost.length === 0) return null;
  return `The token files have changed and have no place for these unsaved changes any more: ${lost.map(shownPath).join(', ')}.`;
}
