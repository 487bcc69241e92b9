import { failureText } from '../../../common/failure-text.ts';
import type { TokenFiles } from '../../../common/token-files.ts';
import { tokenLayersOf } from '../../../common/token-layers.ts';
import { validateTokenLayers } from '../../../common/token-validation.ts';
import { createBrand, deleteBrand, listBrands, switchBrand } from '../../bridge/brands.ts';
import { readTokenFiles, rebuildTokens, writeFontConfig, writeTokenLayer } from '../../bridge/tokens.ts';
import { createTurns } from '../../store/store.ts';
import { DEFAULT_TOKEN_CONFIG, type EditorStore, emptyFontConfig, type PendingChanges } from './editor-state.ts';
import {
  applyEdits,
  documentOf,
  type PendingEdits,
  type PendingTokenEdit,
  type TokenDocuments,
} from './pending-edits.ts';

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
  const oneAtATime = createQueue();
  let saves = 0;

  async function refresh(): Promise<void> {
    const isNewest = loadTurn();
    change({ isLoading: true, error: null });
    const [files] = await Promise.allSettled([readSavedFiles(), reloadBrands()]);
    if (!isNewest()) return;
    change({ isLoading: false, error: files.status === 'fulfilled' ? show(files.value) : failureText(files.reason) });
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

  /** Shows documents that were just read, with the pending edits on top. Answers what to tell about edits that no longer fit. */
  function show(files: TokenFiles): string | null {
    const { edits, fontsChanged, fontConfig, activeMode, activeLayer } = get();
    const { layout = DEFAULT_TOKEN_CONFIG, fonts = emptyFontConfig } = files;
    const { documents, lost } = applyEdits(documentsOf(files), layout, edits);
    const layerIds = layout.layers.map(({ id }) => id);
    change({
      documents,
      layout,
      activeMode: layout.modes?.contexts.includes(activeMode) ? activeMode : (layout.modes?.default ?? ''),
      activeLayer: layerIds.includes(activeLayer) ? activeLayer : (layerIds[0] ?? activeLayer),
      fontConfig: fontsChanged ? fontConfig : fonts,
      edits: without(edits, (key) => lost.has(key)),
    });
    if (lost.size === 0) return null;
    const paths = [...lost].map((key) => edits.get(key)?.path).join(', ');
    return `The token files have changed and have no place for these unsaved changes any more: ${paths}.`;
  }

  /** Writes what is pending now. What is edited while it runs stays pending. */
  function savePending(): Promise<void> {
    const { edits: asked, fontConfig, fontsChanged } = get();
    return oneAtATime(async () => {
      // Another save or a brand switch may have come first.
      const edits = without(asked, (key) => !get().edits.has(key));
      const files = await service.readTokenFiles();
      const complaint = show(files);
      if (complaint) throw new Error(complaint);
      const { documents } = applyEdits(documentsOf(files), get().layout, edits);
      const { valid, errors } = validateTokenLayers(documents.base);
      if (!valid) throw new Error(errors.join('\n'));
      for (const { layer, mode } of editedDocuments(edits)) {
        await service.writeTokenLayer(layer, documentOf(documents, layer, mode), mode);
      }
      const ownsFonts = fontsChanged && get().fontsChanged;
      if (ownsFonts) await service.writeFontConfig(fontConfig);
      saves += 1;
      const now = get();
      change({
        edits: without(now.edits, (key, edit) => edits.get(key) === edit),
        fontsChanged: now.fontsChanged && !(ownsFonts && now.fontConfig === fontConfig),
        isUnbuilt: true,
      });
    });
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
        await service.rebuildTokens();
        change({ isUnbuilt: false });
      }),
    async switchBrand(name: string): Promise<void> {
      await attempt(async () => {
        const { buildError } = await oneAtATime(async () => {
          const answer = await service.switchBrand(name);
          // They belong to the brand before, and a save may be waiting.
          change({ edits: new Map(), fontsChanged: false, isUnbuilt: answer.buildError !== undefined });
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

function without(edits: PendingEdits, isOut: (key: string, edit: PendingTokenEdit) => boolean): PendingEdits {
  return new Map([...edits].filter(([key, edit]) => !isOut(key, edit)));
}

/** Runs what it is given one after the other: what a save writes goes to whichever brand is active. */
function createQueue() {
  let last: Promise<unknown> = Promise.resolve();
  return <Result>(work: () => Promise<Result>): Promise<Result> => {
    const result = last.then(work, work);
    last = result;
    return result;
  };
}
