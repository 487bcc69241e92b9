/*
 * Shows one installed plugin: its switch and state, its error, its config form, and the providers
 * and tools it brings. The card keeps no state of its own. It reads from the panel's store whether
 * this plugin is being switched or prepared, and passes clicks on to the panel, whose changes to
 * the store draw the card anew.
 */
import './plugin-card.css';
import { PackageOpen } from 'lucide-react';
import type { PluginSummary } from '../../../common/extensions/plugins.ts';
import { Button, Icon } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { ExtensionCard } from '../panel/extension-card.tsx';
import type { PluginsPanelModel } from '../panel/plugins-state.ts';
import { ConfigForm } from './config-form.tsx';

/** Longer lists wait to be opened. */
const SHORT_LIST = 6;

export interface PluginCardProps {
  plugin: PluginSummary;
  panel: PluginsPanelModel;
}

export function PluginCard({ plugin, panel }: PluginCardProps) {
  const { id, name, version, description, error, tools, aiProviders, hasPackageJson, dependenciesInstalled } = plugin;
  // The store holds one change at a time for the whole panel, so the id decides whether it
  // concerns this card. Other cards get null and stay usable.
  const changing = useStore(panel.state, (now) => (now.changing?.id === id ? now.changing : null));
  const isPreparing = useStore(panel.state, (now) => now.preparing === id);
  // Moves at once, since a server may take a while to start.
  const isOn = changing?.enabled ?? plugin.enabled;
  return (
    <ExtensionCard
      name={name}
      version={version}
      state={stateOf(plugin, isOn, changing !== null)}
      isOn={isOn}
      isBusy={changing !== null || isPreparing}
      onSwitch={(enabled) => panel.setEnabled(id, enabled)}
      description={description}
      actions={
        hasPackageJson && (
          <Button
            variant="secondary"
            size="small"
            title="Run npm install in this plugin directory"
            leadingIcon={<Icon icon={PackageOpen} />}
            loading={isPreparing}
            onClick={() => panel.installDependencies(plugin)}
          >
            {isPreparing ? 'Installing…' : dependenciesInstalled ? 'Reinstall deps' : 'Install deps'}
          </Button>
        )
      }
    >
      {error && <p className="settings-page__error plugin-card__error">{error}</p>}
      <ConfigForm plugin={plugin} panel={panel} isBusy={changing !== null} />
      <Lines
        label="AI providers"
        lines={aiProviders.map((provider) => [provider.id, `${provider.name} (${provider.type})`])}
      />
      <Lines label="Tools" lines={tools.map((tool) => [`${id}__${tool.name}`, tool.description])} />
    </ExtensionCard>
  );
}

/**
 * The order of the checks matters. A plugin that is being switched off loses its badge at once,
 * even if still connected. One being switched on has isOn true and connected false, so it reads
 * "Starting…" until it connects.
 */
function stateOf({ connected, starting }: PluginSummary, isOn: boolean, isChanging: boolean) {
  if (!isOn) return null;
  if (connected) return { variant: 'success', text: 'Connected' } as const;
  if (starting || isChanging) return { variant: 'neutral', text: 'Starting…' } as const;
  // What is left is switched on, not connected and not on its way there.
  return { variant: 'warning', text: 'Error' } as const;
}

/**
 * Draws pairs of a code and its description, or nothing for an empty list. Six lines start
 * unfolded, seven start folded. The code serves as the React key, so it must be unique within the
 * list.
 */
function Lines({ label, lines }: { label: string; lines: [code: string, words: string | undefined][] }) {
  if (lines.length === 0) return null;
  return (
    <details className="plugin-card__lines" open={lines.length <= SHORT_LIST}>
      <summary>
        {label} ({lines.length})
      </summary>
      <ul>
        {lines.map(([code, words]) => (
          <li key={code} title={words}>
            <code>{code}</code>
            {words && ` — ${words}`}
          </li>
        ))}
      </ul>
    </details>
  );
}
