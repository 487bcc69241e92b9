/*
 * Draws the Figma section: pairing with the plugin, the optional Figma account, and the source to
 * import from. All its facts come from the `figmaConnection` store, which is kept fresh while the
 * section is mounted. Clicks call the functions of `figma-connection.ts`; those write errors and
 * the newly read status to the store, and the section redraws from there. So the fields hold no
 * copy of the status, and the only local state is the short delay before a second program can be
 * allowed.
 */
import { Frame } from 'lucide-react';
import { useEffect, useId, useState } from 'react';
import type { FigmaAuthStatus, FigmaProvider } from '../../../common/extensions/figma.ts';
import { isDesktopShell } from '../../bridge/shell.ts';
import { Button, Card, Select } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { FailureLine, Field, type FieldState, Hint } from '../fields/field.tsx';
import {
  allowPairing,
  connectAccount,
  denyPairing,
  disconnectAccount,
  figmaConnection,
  followFigma,
  forgetPairing,
  preferSource,
} from './figma-connection.ts';
import type { SettingsSection } from './settings-section.ts';

export const figma: SettingsSection = {
  id: 'figma',
  label: 'Figma',
  description: 'Import variables and frames from Figma with the Corvalen plugin.',
  icon: Frame,
  Body: FigmaSection,
};

function FigmaSection() {
  const { status, error } = useStore(figmaConnection, (now) => now);
  // `followFigma` returns the function that ends it, which is what an effect expects back.
  // Listening and polling therefore stop when the user leaves the section.
  useEffect(followFigma, []);
  // A status not yet read counts as having no accounts, so the account field and the longer list
  // of sources appear only once they are known to apply.
  const hasAccounts = status?.mcp.available ?? false;
  return (
    <Card surface="inverted" padding="compact">
      <PluginField plugin={status?.plugin} />
      {isDesktopShell() && hasAccounts && <AccountField isConnected={status?.mcp.connected ?? false} />}
      <SourceField provider={status?.provider ?? 'auto'} hasAccounts={hasAccounts} />
      <FailureLine>{error}</FailureLine>
    </Card>
  );
}

type Plugin = FigmaAuthStatus['plugin'];

/** Without a plugin nobody knows yet. */
function PluginField({ plugin }: { plugin?: Plugin }) {
  // The question below is keyed by request id and asker. If asker 2 takes over the request
  // `first`, the key goes from "first undefined" to "first 2" and React mounts a new question
  // instead of updating the old one. A missing asker counts as the first.
  const request = plugin?.pendingRequest;
  return (
    <Field label="Corvalen Figma plugin" state={stateOf(plugin)}>
      {plugin && !plugin.running && (
        <Hint>
          The local bridge the plugin connects to is not running{plugin.error && ` (${plugin.error})`}. The plugin
          cannot pair until it is. Restart the app{!isDesktopShell() && ' or dev server'} to retry.
        </Hint>
      )}
      {request && (
        <PairingQuestion
          key={`${request.id} ${plugin.pendingAsker}`}
          name={request.name}
          isSecond={(plugin.pendingAsker ?? 1) > 1}
        />
      )}
      {!plugin?.connected && !request && (
        <Hint>
          The Corvalen plugin is in private beta and not yet on Figma Community. In the Figma desktop app, choose
          Plugins → Development → Import plugin from manifest… and select the plugin's manifest.json, then run it from
          Plugins → Development → Corvalen. It connects to this app automatically — no account authorization needed, on
          any Figma plan.
        </Hint>
      )}
      {plugin?.paired && (
        <div>
          <Button size="small" variant="secondary" onClick={forgetPairing}>
            Forget plugin pairing
          </Button>
        </div>
      )}
    </Field>
  );
}

/** A click that was meant for the question before falls into this time. */
const SETTLING_MS = 1000;

/**
 * Guards against a click on "Allow" landing on a program that has just taken the first one's
 * place. "Deny" works from the start, since refusing too early lets nobody in.
 */
function PairingQuestion({ name, isSecond }: { name: string; isSecond: boolean }) {
  // The initial value is read only on mount, so the delay relies on the parent's key to mount a
  // new question for each asker. A first request can be allowed at once.
  const [isSettled, setSettled] = useState(!isSecond);
  useEffect(() => {
    // Also runs for a first request, where setting true again changes nothing. The cleanup drops
    // the timer if the question goes away within the second.
    const timer = setTimeout(() => setSettled(true), SETTLING_MS);
    return () => clearTimeout(timer);
  }, []);
  return (
    <>
      <Hint>
        {isSecond
          ? `A second program has asked to connect, and took the place of the first. It says that it runs in “${name}”. Allow it only if you have just started the Corvalen plugin again.`
          : `A Figma plugin running in “${name}” wants to connect to Corvalen.`}
      </Hint>
      <div className="settings-page__actions">
        <Button size="small" disabled={!isSettled} onClick={allowPairing}>
          Allow
        </Button>
        <Button size="small" variant="secondary" onClick={denyPairing}>
          Deny
        </Button>
      </div>
    </>
  );
}

/**
 * The first match wins, so a connected plugin is shown as connected whatever else its status says.
 * A plugin that is paired but neither connected nor short of a bridge gives "Paired — plugin not
 * running".
 */
function stateOf(plugin?: Plugin): FieldState {
  if (plugin?.connected) {
    return { variant: 'success', text: `Connected${plugin.fileName ? ` — ${plugin.fileName}` : ''}` };
  }
  // The test for `plugin` keeps an unread status from looking like a failed bridge; it falls
  // through to "Not paired".
  if (plugin && !plugin.running) return { variant: 'error', text: 'Bridge not running' };
  return { variant: 'warning', text: plugin?.paired ? 'Paired — plugin not running' : 'Not paired' };
}

function AccountField({ isConnected }: { isConnected: boolean }) {
  // Kept in the store and not in this component, so a sign-in that waits in the browser is still
  // shown as waiting after a visit to another section. "Start again" calls the same
  // `connectAccount`, which lets the newer attempt replace the older one.
  const isConnecting = useStore(figmaConnection, (now) => now.isConnecting);
  return (
    <Field
      label="Figma account"
      state={isConnected ? { variant: 'success', text: 'Connected' } : { variant: 'warning', text: 'Not connected' }}
    >
      <div className="settings-page__actions">
        {isConnected ? (
          <Button size="small" variant="secondary" onClick={disconnectAccount}>
            Disconnect Figma
          </Button>
        ) : (
          <Button size="small" loading={isConnecting} disabled={isConnecting} onClick={connectAccount}>
            {isConnecting ? 'Connecting…' : 'Connect Figma'}
          </Button>
        )}
        {!isConnected && isConnecting && (
          <Button size="small" variant="secondary" onClick={connectAccount}>
            Start again
          </Button>
        )}
      </div>
      {!isConnected && isConnecting && <Hint>Allow access on the page that has opened in your browser.</Hint>}
      {!isConnected && !isConnecting && (
        <Hint>
          Opens Figma in your browser to authorize access. Enables URL-based extraction without having the file open in
          Figma.
        </Hint>
      )}
    </Field>
  );
}

/**
 * Pairs of the value that is saved and the words that are shown, in the order of the list.
 */
const SOURCES: [FigmaProvider, string][] = [
  ['auto', 'Automatic (prefer the plugin when connected)'],
  ['plugin', 'Corvalen plugin only'],
  ['mcp', 'Figma account only'],
  ['off', 'Off'],
];
/**
 * Without accounts there is nothing to prefer, so the choice shrinks to on or off, with `auto`
 * standing for on.
 */
const WITHOUT_ACCOUNTS: [FigmaProvider, string][] = [
  ['auto', 'On — import via the Corvalen plugin'],
  ['off', 'Off'],
];

function SourceField({ provider, hasAccounts }: { provider: FigmaProvider; hasAccounts: boolean }) {
  const id = useId();
  // Keeps the select on a value that its list contains. Without accounts, `mcp` and `plugin` are
  // shown as `auto`, while `off` stays `off`; with accounts the provider is shown as it is. This
  // affects only the display: the saved preference remains until the user picks something.
  const shown = hasAccounts || provider === 'off' ? provider : 'auto';
  return (
    <Field label={hasAccounts ? 'Preferred source' : 'Figma import'} controlId={id}>
      <Select
        id={id}
        size="small"
        value={shown}
        onChange={(event) => preferSource(event.currentTarget.value as FigmaProvider)}
      >
        {(hasAccounts ? SOURCES : WITHOUT_ACCOUNTS).map(([value, name]) => (
          <option key={value} value={value}>
            {name}
          </option>
        ))}
      </Select>
    </Field>
  );
}
