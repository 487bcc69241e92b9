/*
 * Shows one plugin that a catalogue offers, with its facts and a button that installs it through
 * the panel. The entry reads from the panel's store whether it is the one being installed at the
 * moment.
 */
import type { MarketplacePlugin } from '../../../common/extensions/plugins.ts';
import { Badge, Button } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { Version } from '../panel/extension-card.tsx';
import type { PluginsPanelModel } from '../panel/plugins-state.ts';

export interface EntryProps {
  plugin: MarketplacePlugin;
  /** The address of the catalogue that offers it. */
  sourceUrl: string;
  panel: PluginsPanelModel;
}

export function Entry({ plugin, sourceUrl, panel }: EntryProps) {
  const { id, name, version, description, archetype, agents, configKeys, repoUrl, installed, isUpdate } = plugin;
  // False when the installed version equals the offered one, so the badge says just "Installed".
  // With 1.0.0 installed and 1.2.0 offered it says "v1.0.0 installed", unless isUpdate is set,
  // which goes first and gives "Update".
  const installedVersion = plugin.installedVersion !== version && plugin.installedVersion;
  // Two catalogues may offer the same id, so the address is compared too; otherwise both entries
  // would show the spinner.
  const isArriving = useStore(panel.state, ({ arriving }) => arriving?.id === id && arriving.sourceUrl === sourceUrl);
  return (
    <li className="marketplace-entry">
      <div className="marketplace-entry__words">
        <div className="extension-card__title">
          <span className="extension-card__name">{name}</span>
          <Version>{version}</Version>
          {archetype && <Badge size="extra-small">{archetype}</Badge>}
          {installed && (
            <Badge size="extra-small" variant={isUpdate ? 'warning' : 'success'}>
              {isUpdate ? 'Update' : installedVersion ? `v${installedVersion} installed` : 'Installed'}
            </Badge>
          )}
        </div>
        {description && <p className="settings-page__hint">{description}</p>}
        <p className="marketplace-entry__facts">
          {agents && <span>{agents.join(', ')}</span>}
          {configKeys && <span>Config: {configKeys.map(({ key, label }) => label ?? key).join(', ')}</span>}
          {repoUrl && isWebAddress(repoUrl) && (
            <a href={repoUrl} target="_blank" rel="noreferrer">
              Source
            </a>
          )}
        </p>
      </div>
      <Button variant="secondary" size="small" loading={isArriving} onClick={() => panel.installEntry(sourceUrl, id)}>
        {isArriving ? 'Installing…' : installed ? 'Reinstall' : 'Install'}
      </Button>
    </li>
  );
}

/** A catalogue may write anything there. */
function isWebAddress(text: string): boolean {
  // The parse check comes first because new URL throws on text it can't read, such as "/repo". The
  // protocol includes its colon: "javascript:void(0)" parses, but fails the pattern and gets no
  // link.
  return URL.canParse(text) && /^https?:$/.test(new URL(text).protocol);
}
