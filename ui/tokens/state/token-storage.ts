import { failureText } from '../../../common/text/failure-text.ts';
import type { FontConfig } from '../../../common/tokens/font-config.ts';
import type { TokenFiles } from '../../../common/tokens/token-files.ts';
import { tokenLayersOf } from '../../../common/tokens/token-layers.ts';
import type { TokenDocument } from '../../../common/tokens/token-tree.ts';
import { validateTokenLayers } from '../../../common/tokens/token-validation.ts';
import { mergeChange } from '../../../common/values/merge-change.ts';
import { isSameValue } from '../../../common/values/records.ts';
import { createBrand, deleteBrand, listBrands, switchBrand } from '../../bridge/brands.ts';
import { readTokenFiles, rebuildTokens, writeFontConfig, writeTokenLayer } from '../../bridge/tokens.ts';
import { createQueue } from '../../store/queue.ts';
import { createTurns } from '../../store/store.ts';
import { DEFAULT_TOKEN_CONFIG, type EditorStore, emptyFontConfig, type PendingChanges } from './editor-state.ts';
import { applyEdits, documentOf, type PendingEdits, type TokenDocuments } from './pending-edits.ts';

const SERVICE = {
  readTokenFiles,
  writeTokenLayer,
  writeFontConfig,
  rebuildTokens,
  listBrands,
  switchBrand,
  createBrand,
  deleteBrand,
};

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
    change({ isLoading: true, error: null });
    const [files] = await Promise.allSettled([readSavedFiles(), reloadBrands()]);
    if (!isNewest()) return;
    const told = files.status === 'fulfilled' ? show(files.value) : failureText(files.reason);
    // Something else may have failed meanwhile.
    change({ isLoading: false, error: told ?? get().error });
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

  /** Shows documents that were just read, with the pending edits on top. Answers what to tell of others' changes. */
  function show(files: TokenFiles): string | null {
    const { edits: pending, fontsChanged, fontConfig, fontsBefore, activeMode, activeLayer } = get();
    const { layout = DEFAULT_TOKEN_CONFIG, fonts = emptyFontConfig } = files;
    const { documents, edits, lost, clashes } = applyEdits(documentsOf(files), layout, pending);
    const mergeFonts = () => mergeChange(fontsBefore, fontConfig, fonts, () => clashes.push('the fonts')) as FontConfig;
    const layerIds = layout.layers.map(({ id }) => id);
    change({
      documents,
      layout,
      activeMode: layout.modes?.contexts.includes(activeMode) ? activeMode : (layout.modes?.default ?? ''),
      activeLayer: layerIds.includes(activeLayer) ? activeLayer : (layerIds[0] ?? activeLayer),
      fontConfig: fontsChanged ? mergeFonts() : fonts,
      fontsBefore: fonts,
      edits,
    });
    return tellOfOthers(lost, clashes);
  }

  /** Writes what is pending. What is edited while it runs stays pending. */
  function savePending(): Promise<void> {
    return oneAtATime(async () => {
      await requireSameBrand();
      const files = await service.readTokenFiles();
      const told = show(files);
      if (told) throw new Error(told);
      const { documents, edits, fontConfig, fontsChanged } = get();
      const read = documentsOf(files);
      // Trees of others have faults by these rules, which would keep every change from being saved.
      const known = new Set(validateTokenLayers(read.base).errors);
      const errors = validateTokenLayers(documents.base).errors.filter((error) => !known.has(error));
      if (errors.length > 0) throw new Error(errors.join('\n'));
      for (const { layer, mode } of editedDocuments(edits)) {
        const [content, base] = [documents, read].map((from) => documentOf(from, layer, mode)) as [
          TokenDocument,
          TokenDocument,
        ];
        await service.writeTokenLayer(layer, content, mode, base);
      }
      if (fontsChanged) await service.writeFontConfig(fontConfig);
      saves += 1;
      const now = get();
      change({
        edits: stillPending(now.edits, edits),
        ...(fontsChanged && { fontsBefore: fontConfig, fontsChanged: !isSameValue(now.fontConfig, fontConfig) }),
        isUnbuilt: true,
      });
    });
  }

  /** Another program, or another branch, can make another brand the active one, which a save would write to. */
  async function requireSameBrand(): Promise<void> {
    const { activeBrand: edited } = get();
    const list = await service.listBrands().catch(() => null);
    if (!list || list.active === edited) return;
    await refresh();
    throw new Error(
      `"${list.active}" is the active brand by now, so nothing was saved. Your changes come back with "${edited}".`,
    );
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
    change({ [flag]: true });
    const result = await attempt(work);
    change({ [flag]: false });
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
        const { warning = null } = await service.rebuildTokens();
        change({ isUnbuilt: false, buildWarning: warning });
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
          });
          return answer;
        });
        await refresh();
        if (buildError) change({ error: `Switched to "${name}", but the token build did not run: ${buildError}` });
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

/** The documents that hold the edits: the layers themselves first, then the overlays mode by mode. */
function editedDocuments(edits: PendingEdits): { layer: string; mode?: string }[] {
  const byMode = Map.groupBy(edits.values(), ({ mode }) => mode);
  const modes = [...byMode.keys()].filter((mode) => mode !== undefined);
  return [undefined, ...modes].flatMap((mode) =>
    [...new Set(byMode.get(mode)?.map(({ layer }) => layer))].map((layer) => ({ layer, mode })),
  );
}

function documentsOf(files: TokenFiles): TokenDocuments {
  return { base: tokenLayersOf(files), overlays: files.overlays ?? {} };
}

/** What was edited again while it was saved is a change of the saved token from then on. */
function stillPending(now: PendingEdits, saved: PendingEdits): PendingEdits {
  return new Map(
    [...now].flatMap(([key, edit]) => {
      const earlier = saved.get(key);
      // Reading the files again makes new edits of the pending ones.
      if (earlier?.kind === edit.kind && isSameValue(earlier.token, edit.token)) return [];
      return [[key, earlier ? { ...edit, before: earlier.kind === 'delete' ? undefined : earlier.token } : edit]];
    }),
  );
}

/** Once: the next save then goes through. */
function tellOfOthers(lost: readonly string[], clashes: readonly string[]): string | null {
  const sentences = [
    lost.length > 0 &&
      `The token files have changed and have no place for these unsaved changes any more: ${lost.join(', ')}.`,
    clashes.length > 0 &&
      `Others have changed the same: ${clashes.join(', ')}. Save again to put your changes in the place of theirs.`,
  ];
  return sentences.filter(Boolean).join(' ') || null;
}
