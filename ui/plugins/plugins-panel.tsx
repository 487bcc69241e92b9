/*
 * Shows the plugins section from a single model that lives as long as the component. Opening it
 * starts two separate requests, for the installed plugins and for the catalogues, so a slow
 * catalogue doesn't hold up the list. As long as a listed plugin is still starting, the list is
 * also asked for at a fixed interval.
 */
import { Blocks } from 'lucide-react';
import { useEffect, useState } from 'react';
import { EmptyState } from '../kit/kit.ts';
import { useStore } from '../store/store.ts';
import { PluginCard } from './installed/plugin-card.tsx';
import { Marketplaces } from './marketplace/marketplaces.tsx';
import { ReplacementQuestion } from './marketplace/replacement-question.tsx';
import { PanelHead, PanelMessages } from './panel/panel-head.tsx';
import { createPluginsPanel, type PluginsPanelModel } from './panel/plugins-state.ts';

const FOLLOW_MS = 1000;

/** The plugins section of the settings page. */
export function PluginsPanel() {
  // The factory is passed, not called, so later renders keep the same model. A new one would lose
  // the drafts and run the effects again.
  const [panel] = useState(createPluginsPanel);
  const { plugins, isLoading, isInstalling, success, error, question } = useStore(panel.state, (now) => now);
  useEffect(() => {
    void panel.load();
    void panel.loadMarketplaces();
  }, [panel]);
  useStartingPlugins(panel);
  return (
    <div className="plugins-panel settings-page__section">
      <PanelHead
        isInstalling={isInstalling}
        installingText="Installing…"
        onInstall={panel.installArchive}
        isLoading={isLoading}
        rescanHint="Rescan plugins directory"
        onRescan={panel.rescan}
      >
        <p className="settings-page__hint">
          Install a plugin from a <code>.zip</code> archive containing a <code>plugin.json</code>, or drop one into{' '}
          <code>~/.loom-desk/plugins/</code> and rescan.
        </p>
        <p className="settings-page__hint panel-head__warning">
          Enabling too many plugin tools can increase model costs and slow agent responses.
        </p>
      </PanelHead>
      <PanelMessages success={success} error={error} onClose={panel.dismiss} />
      <Marketplaces panel={panel} />
      {!isLoading && plugins?.length === 0 && <EmptyState size="small" icon={Blocks} title="No plugins installed." />}
      {plugins?.map((plugin) => (
        <PluginCard key={plugin.id} plugin={plugin} panel={panel} />
      ))}
      {question && <ReplacementQuestion {...question} />}
    </div>
  );
}

/** The studio starts the servers one after another, while the panel may already be open. */
function useStartingPlugins(panel: PluginsPanelModel) {
  // Reduced to a boolean, so that a poll which brings a new list doesn't restart the timer. It is
  // false while the list is still null.
  const isAnyStarting = useStore(panel.state, (now) => now.plugins?.some(({ starting }) => starting) ?? false);
  useEffect(() => {
    if (!isAnyStarting) return;
    // The interval doesn't wait for an answer; `follow` drops one that a newer listing has
    // overtaken.
    const timer = setInterval(panel.follow, FOLLOW_MS);
    return () => clearInterval(timer);
  }, [isAnyStarting, panel]);
}
