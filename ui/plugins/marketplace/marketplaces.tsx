/*
 * Lists the plugin catalogues with their entries, and lets the user refresh them, add one by its
 * address or remove one. Everything shown comes from the panel's store, the half-typed address
 * included. Actions go to the panel, and their results come back through that store.
 */
import './marketplaces.css';
import { RefreshCw, X } from 'lucide-react';
import type { PluginMarketplace } from '../../../common/extensions/plugins.ts';
import { Button, Card, Icon, TextInput } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import type { PluginsPanelModel } from '../panel/plugins-state.ts';
import { Entry } from './entry.tsx';

/** The catalogues from which plugins can be installed. */
export function Marketplaces({ panel }: { panel: PluginsPanelModel }) {
  // The names in marketplaces and the addresses in urls belong together by index, so the two lists
  // must keep the same order. The first catalogue is drawn without its address and without a
  // remove button. The address also serves as the section's key, so it must not occur twice.
  const { urls, marketplaces, isLoadingMarketplaces: isLoading, address } = useStore(panel.state, (now) => now);
  return (
    <Card className="marketplaces" surface="inverted" padding="compact">
      <div className="marketplaces__head">
        <div>
          <h2 className="settings-page__label">Marketplace</h2>
          <p className="settings-page__hint">Change this to your own custom marketplace url.</p>
        </div>
        <Button
          variant="secondary"
          size="small"
          title="Refresh marketplaces"
          leadingIcon={<Icon icon={RefreshCw} />}
          loading={isLoading}
          onClick={panel.loadMarketplaces}
        >
          Refresh
        </Button>
      </div>
      <form
        className="settings-page__row"
        onSubmit={(event) => {
          // Keeps the browser from submitting the form and leaving the page, also when Enter is
          // pressed in the field.
          event.preventDefault();
          // Needs no argument: each keystroke has already put the address into the store through
          // panel.type.
          void panel.addAddress();
        }}
      >
        <TextInput
          size="small"
          // Not "url", whose own check would refuse an address before the services can say why.
          inputMode="url"
          spellCheck={false}
          aria-label="Marketplace address"
          placeholder="https://example.com/marketplace/plugins.json"
          value={address}
          onChange={(event) => panel.type(event.currentTarget.value)}
        />
        <Button type="submit" disabled={!address.trim() || isLoading}>
          Add
        </Button>
      </form>
      {marketplaces.map((marketplace, index) => (
        <section key={urls[index]} className="marketplaces__catalogue" aria-label={marketplace.name}>
          <div className="marketplaces__catalogue-head">
            <h3 className="marketplaces__name">{marketplace.name}</h3>
            {index > 0 && (
              <>
                <span className="marketplaces__address">{urls[index]}</span>
                <Button
                  variant="ghost"
                  size="small"
                  title="Remove marketplace"
                  aria-label={`Remove marketplace ${marketplace.name}`}
                  disabled={isLoading}
                  onClick={() => panel.removeAddress(urls[index] ?? '')}
                >
                  <Icon icon={X} size="small" />
                </Button>
              </>
            )}
          </div>
          <Entries marketplace={marketplace} panel={panel} />
        </section>
      ))}
    </Card>
  );
}

function Entries({ marketplace, panel }: { marketplace: PluginMarketplace; panel: PluginsPanelModel }) {
  // The sourceUrl goes along to each entry, since a plugin's id alone doesn't tell which catalogue
  // it is to be installed from.
  const { error, plugins, sourceUrl } = marketplace;
  // Comes before the check for an empty list, so that a catalogue with an error shows its reason
  // and not the claim that it has no plugins.
  if (error) return <p className="settings-page__error">{error}</p>;
  if (plugins.length === 0) return <p className="settings-page__hint">No plugins in this marketplace.</p>;
  return (
    <ul className="marketplaces__entries">
      {plugins.map((plugin) => (
        <Entry key={plugin.id} plugin={plugin} sourceUrl={sourceUrl} panel={panel} />
      ))}
    </ul>
  );
}
