import type {
  PluginConfigValue,
  PluginInstallation,
  PluginMarketplace,
  PluginReplacement,
  PluginSummary,
} from '../../../common/extensions/plugins.ts';
import {
  installPluginDependencies,
  installPluginFromMarketplace,
  installPluginFromZip,
  listPluginMarketplaces,
  listPlugins,
  reloadPlugins,
  savePluginMarketplaceUrls,
  setPluginConfig,
  setPluginEnabled,
} from '../../bridge/plugins.ts';
import { createStore, createTurns } from '../../store/store.ts';
import { type Asked, installAgreed } from './agreement.ts';
import { during } from './during.ts';

type Answer = PluginInstallation | PluginReplacement | null;
type Drafts = Record<string, PluginConfigValue>;

interface PluginsState {
  /** Null until they were listed once. */
  plugins: PluginSummary[] | null;
  isLoading: boolean;
  isInstalling: boolean;
  success: string;
  error: string;
  /** Configuration values that aren't saved yet, by the id of their plugin. */
  drafts: Record<string, Drafts>;
  /** The plugin that is being switched or saved, and whether it will then be on. */
  changing: { id: string; enabled: boolean } | null;
  /** The plugin whose dependencies are being installed. */
  preparing: string | null;
  /** The built-in one first; the catalogues come in the same order. */
  urls: string[];
  marketplaces: PluginMarketplace[];
  isLoadingMarketplaces: boolean;
  /** As typed, to be added. */
  address: string;
  /** The catalogue's entry that is being installed. */
  arriving: { sourceUrl: string; id: string } | null;
  /** An install that waits for a yes. */
  question: Asked<PluginReplacement>;
}

/** What the plugins panel shows, from its opening until another section is opened. */
export function createPluginsPanel() {
  const state = createStore<PluginsState>({
    plugins: null,
    isLoading: true,
    isInstalling: false,
    success: '',
    error: '',
    drafts: {},
    changing: null,
    preparing: null,
    urls: [],
    marketplaces: [],
    isLoadingMarketplaces: true,
    address: '',
    arriving: null,
    question: null,
  });
  const listing = createTurns();
  const fetching = createTurns();

  /** Whatever else is on its way with an older list comes too late. */
  const show = (plugins: PluginSummary[]) => {
    listing();
    state.set({ plugins });
  };
  const install = async (request: (agreed?: PluginReplacement) => Promise<Answer>) => {
    const done = await installAgreed<PluginReplacement, PluginInstallation>(state, request);
    if (!done) return;
    show(done.plugins);
    state.set({ drafts: {}, success: `Installed ${done.installed.name}.` });
    void loadMarketplaces();
  };

  async function loadMarketplaces(): Promise<void> {
    const isNewest = fetching();
    state.set({ error: '' });
    await during(state, 'isLoadingMarketplaces', true, false, async () => {
      const answer = await listPluginMarketplaces();
      if (isNewest()) state.set(answer);
    });
  }

  const saveAddresses = (urls: string[], then: Partial<PluginsState> = {}) => {
    state.set({ error: '' });
    return during(state, 'isLoadingMarketplaces', true, false, async () => {
      await savePluginMarketplaceUrls(urls, state.get().urls);
      state.set(then);
      await loadMarketplaces();
    });
  };

  return {
    state,
    dismiss: () => state.set({ success: '', error: '' }),
    loadMarketplaces,

    load: () => {
      state.set({ error: '' });
      return during(state, 'isLoading', true, false, async () => show(await listPlugins()));
    },

    /** For servers that are still starting. */
    async follow(): Promise<void> {
      const isNewest = listing();
      const plugins = await listPlugins().catch(() => null);
      if (plugins && isNewest()) state.set({ plugins });
    },

    rescan: () => {
      state.set({ error: '' });
      return during(state, 'isLoading', true, false, async () => {
        show(await reloadPlugins());
        state.set({ drafts: {} });
        void loadMarketplaces();
      });
    },

    installArchive: () => {
      state.set({ success: '', error: '' });
      return during(state, 'isInstalling', true, false, () =>
        install((agreed) => installPluginFromZip(agreed?.path, agreed?.consent)),
      );
    },

    installEntry: (sourceUrl: string, id: string) => {
      state.set({ success: '', error: '' });
      return during(state, 'arriving', { sourceUrl, id }, null, () =>
        install((agreed) => installPluginFromMarketplace(sourceUrl, id, agreed?.consent)),
      );
    },

    installDependencies: ({ id, name }: PluginSummary) => {
      state.set({ success: '', error: '' });
      return during(state, 'preparing', id, null, async () => {
        show((await installPluginDependencies(id)).plugins);
        state.set({ success: `Installed npm dependencies for ${name}.` });
        void loadMarketplaces();
      });
    },

    setEnabled: (id: string, enabled: boolean) =>
      during(state, 'changing', { id, enabled }, null, async () => show(await setPluginEnabled(id, enabled))),

    draft: (id: string, key: string, value: PluginConfigValue) => {
      const { drafts } = state.get();
      state.set({ drafts: { ...drafts, [id]: { ...drafts[id], [key]: value } } });
    },

    saveConfig: ({ id, enabled }: PluginSummary) =>
      during(state, 'changing', { id, enabled }, null, async () => {
        const sent = state.get().drafts[id];
        // The saved values may be others than those that were listed when the panel opened.
        const saved = (await listPlugins()).find((plugin) => plugin.id === id)?.config;
        show(await setPluginConfig(id, { ...saved, ...sent }));
        const { [id]: drafts = {}, ...others } = state.get().drafts;
        // Typing went on while the plugin's server started again.
        const left = Object.entries(drafts).filter(([key, value]) => value !== sent?.[key]);
        state.set({ drafts: left.length > 0 ? { ...others, [id]: Object.fromEntries(left) } : others });
      }),

    type: (address: string) => state.set({ address }),

    async addAddress(): Promise<void> {
      const { urls, address } = state.get();
      if (address.trim()) await saveAddresses([...urls, address.trim()], { address: '' });
    },

    removeAddress: (url: string) => saveAddresses(state.get().urls.filter((other) => other !== url)),
  };
}

export type PluginsPanelModel = ReturnType<typeof createPluginsPanel>;
